/*
 * Checks which file names the collectors read from the HTML of cards: decoded, without repeats,
 * and in order of first appearance.
 */
import { expect, test } from 'vitest'
import { collectImageRefs, collectSoundRefs } from '../mediaNames'

test('sounds are listed once, in the order of the cards', () => {
  const cards = [
    { front: '[sound:b.mp3]run', back: '[SOUND:no.mp3][sound:a.mp3]' },
    { front: '', back: '[sound:b.mp3][sound:rock &amp; roll.mp3][sound:]' },
  ]
  expect(collectSoundRefs(cards)).toEqual(['b.mp3', 'a.mp3', 'rock & roll.mp3'])
})

test.each([
  ['<img src="a.png"><IMG class=x src=\'b.png\'><img src=c.png>', ['a.png', 'b.png', 'c.png']],
  ['<img src="my%20cat.png"><img src="50%.png"><img src="">', ['my cat.png', '50%.png']],
  ['<img src="HTTPS://x/a.png"><img src="data:,"><img src="blob:x"><image src="a.png">', []],
  ['<img data-src="late.png" src="early.png"><img alt="a.png">', ['late.png']],
])('the stored pictures of %s', (front, names) => {
  // The same HTML on both sides would list each name twice if repeats were kept; the row of
  // outside URLs yields none.
  expect(collectImageRefs([{ front, back: front }])).toEqual(names)
})
