/*
 * Runs `sanitizeHtml` on real markup in a browser: the first table shows what has to go and what
 * must survive around it, the second what has to pass unchanged.
 */
import { expect, test } from 'vitest'
import { sanitizeHtml } from '../sanitizeHtml'

test.each([
  ['scripts', '<b>a</b><script>alert(1)</script>', '<b>a</b>'],
  ['handlers', '<img src="a.png" onerror="alert(1)">', '<img src="a.png">'],
  ['handlers without blanks', '<svg/onload=alert(1)>', '<svg></svg>'],
  ['script URLs', '<a href="java&#10;script:alert(1)">a</a>', '<a>a</a>'],
  ['pages in data URLs', '<a href="data:text/html,x">a</a>', '<a>a</a>'],
  ['frames', 'a<iframe srcdoc="<script>1</script>"></iframe>', 'a'],
  ['forms, but not what they hold', '<form action="/x"><b>a</b></form>', '<b>a</b>'],
  [
    'ways to cover the app',
    '<button command="show-modal" commandfor="x">a</button><p popover id="x">b</p>',
    '<button>a</button><p id="x">b</p>',
  ],
  ['names that hide those of the page', '<img name="title" id="body">', '<img>'],
  ['styles for the whole page', '<style>button{display:none}</style>a', 'a'],
  ['style elements in a drawing', '<svg><style>*{color:red}</style></svg>', '<svg></svg>'],
])('removes %s', (_, dirty, clean) => {
  // Compares the whole string, so losing harmless content fails too: a form goes, but its `<b>`
  // stays.
  expect(sanitizeHtml(dirty)).toBe(clean)
})

// In the first row "once =" and "only =" look like handlers but are plain text. A data URL stays
// on a picture, though the table above drops one from a link.
test.each([
  '<div class="card" id="ext_1" style="color: red" data-vocab="x">once = 一次, only = just</div>',
  '<a href="blob:http://x/1">a</a><a href="sound.mp3">b</a><a href="https://x.example/?a=1">c</a>',
  '<img src="data:image/png;base64,AAAA">',
  '<button class="vesk-play-btn" data-sound="a.mp3"></button>',
])('keeps %s', (html) => {
  expect(sanitizeHtml(html)).toBe(html)
})
