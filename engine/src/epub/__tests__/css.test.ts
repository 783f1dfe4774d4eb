/*
 * Checks the rewriting of style sheets and srcset attributes as text. References go through a
 * loader, sizes in pixels become rem, and epub prefixes are dropped.
 */
import { expect, test } from 'vitest'
import { parseSrcset, rewriteSrcset } from '../../shared/markup/srcset'
import { replaceCSS } from '../css'

/**
 * References with a scheme come back unchanged and others get a visible prefix, so the expected
 * text shows what was passed to the loader.
 */
const load = async (reference: string) =>
  reference.includes(':') ? reference : `blob:${reference}`

test.each([
  ["a { src: url( 'img/b (1).png' ) }", 'a { src: url("blob:img/b (1).png") }'],
  [
    '@import "a.css" screen; @import url(b.css);',
    '@import "blob:a.css" screen; @import url("blob:b.css");',
  ],
  // Embedded files hold such text by chance.
  [
    'a { src: url(data:font/woff;base64,AA3px7vh+/==); top: 8px }',
    'a { src: url("data:font/woff;base64,AA3px7vh+/=="); top: 0.5rem }',
  ],
  [
    `a { background: url('data:image/svg+xml,<svg width="16px"/>') }`,
    'a { background: url("data:image/svg+xml,<svg width=%2216px%22/>") }',
  ],
  ['-epub-hyphens: auto; -EPUB-ruby-position: over', 'hyphens: auto; ruby-position: over'],
  [
    'font-size : X-Large !important; font-size: smaller; font-size: large',
    'font-size: 1.5rem!important; font-size: smaller; font-size: large',
  ],
  ['margin: -.5px 12px', 'margin: -0.03125rem 0.75rem'],
])('turns %s into %s', async (css, expected) => {
  // Sizes are divided by 16: 8px gives 0.5rem and -.5px gives -0.03125rem. The relative keyword
  // smaller stays.
  expect(await replaceCSS(css, load)).toBe(expected)
})

test('leaves the sizes of fixed pages alone', async () => {
  const css = 'p { left: 80px; font: 40px serif; width: 50vw; -epub-hyphens: none }'
  expect(await replaceCSS(css, load, { keepSizes: true })).toBe(css.replace('-epub-', ''))
})

test.each([
  ['digits', '7'.repeat(5000)],
  ['blanks', `a { src: url(${' '.repeat(5000)}`],
])('a style sheet with thousands of %s takes no time', async (_, css) => {
  // Such long runs make a backtracking pattern slow enough to hit the test's time limit.
  expect(await replaceCSS(css, load)).toBe(css)
})

test('reads the candidates of a srcset and replaces their URLs', async () => {
  // Commas inside the data URL and the parentheses separate nothing, while the one after 2x does
  // without a blank.
  const srcset = ' a.png, data:image/png;base64,AA== 2x,b.png 480w calc(1, 2), c.png,'
  expect(parseSrcset(srcset)).toEqual([
    { url: 'a.png', descriptor: '' },
    { url: 'data:image/png;base64,AA==', descriptor: '2x' },
    { url: 'b.png', descriptor: '480w calc(1, 2)' },
    { url: 'c.png', descriptor: '' },
  ])
  expect(await rewriteSrcset(srcset, load)).toBe(
    'blob:a.png, data:image/png;base64,AA== 2x, blob:b.png 480w calc(1, 2), blob:c.png',
  )
})
