import { expect, test } from 'vitest'
import { TXT_RULES } from '../rules'
import type { TxtRuleVersion } from '../ruleVersion'
import { decodeBookText, parseTxtBook } from '../txtChapters'

// In a browser, since Node's Windows-1252 decoder leaves 0x80 to 0x9F unmapped.

/** Each character is a byte of the file: an English book with the quotation marks of Big5. */
const BOOK = `Licence
*** START OF THE PROJECT GUTENBERG EBOOK X ***
Contents

Chapter One

Chapter Two

Chapter One

\xa1\xa7Where is the _old_ lantern?\xa1\xa8 he asked the keeper of the light
house, who had not slept since the storm took the stairs[1] away.

-----

[Illustration: a lantern]\xa1\xa7Nobody knows.\xa1\xa8

Chapter Two: A Calm
The sea lay still.
The gulls slept.
*** END OF THE PROJECT GUTENBERG EBOOK X ***`

const FRONT = ['Book', 'Contents', 'Chapter One', 'Chapter Two']
const ASKED =
  'he asked the keeper of the light house, who had not slept since the storm took the stairs away.'
const CALM = ['Chapter Two: A Calm', 'The sea lay still.', 'The gulls slept.']

/** Title and paragraphs of each chapter. Marks in the books of a version count them: never change one. */
const CHAPTERS: Record<TxtRuleVersion, string[][]> = {
  'txt-rules-1': [
    [
      ...FRONT,
      'Chapter One',
      `¡§Where is the old lantern?¡¨ ${ASKED}`,
      '¡§Nobody knows.¡¨',
      ...CALM,
    ],
  ],
  'txt-rules-2': [
    FRONT,
    ['Chapter One', `¨Where is the old lantern?〃 ${ASKED}`, '¨Nobody knows.〃'],
    CALM,
  ],
  'txt-rules-3': [
    FRONT,
    ['Chapter One', `“Where is the old lantern?” ${ASKED}`, '“Nobody knows.”'],
    CALM,
  ],
}

test.each(Object.keys(TXT_RULES) as TxtRuleVersion[])(
  '%s makes the letters and chapters that it always made',
  (ruleVersion) => {
    const bytes = Uint8Array.from(BOOK, (letter) => letter.charCodeAt(0))
    const { text } = decodeBookText(bytes, ruleVersion)
    const { chapters } = parseTxtBook(text, { fallbackTitle: 'Book', ruleVersion })
    expect(chapters.map(({ title, paragraphs }) => [title, ...paragraphs])).toEqual(
      CHAPTERS[ruleVersion],
    )
  },
)
