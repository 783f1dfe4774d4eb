import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { loadNodeSqlite } from '../../../scripts/nodeSqlite'
import { DICTIONARY_FOLDER } from '../../../scripts/prepare.mjs'
import { wordMeaning } from '../wordMeaning'
import { lookupEntries } from '../worker/lookup'
import { type DictionaryQueries, prepareQueries } from '../worker/queries'

let queries: DictionaryQueries

beforeAll(async () => {
  const file = readFileSync(join(DICTIONARY_FOLDER, 'dict.sqlite'))
  queries = prepareQueries((await loadNodeSqlite()).openBytes(file))
})

// In each line of posInSentence.txt, a sentence of the project's own books or of the dictionary's
// examples, somebody judged the part of speech of its *word* before seeing the app's answer. Many were
// chosen because a word list of posInSentence.ts decides there. ✗ marks what the app gets wrong;
// whoever mends such a line takes the mark away.
test('words open with the part of speech that their sentence gives them, as often as before', () => {
  const lines = readFileSync(join(import.meta.dirname, 'posInSentence.txt'), 'utf8').trim()
  const sentences = lines.split('\n').map((line) => {
    const [, pos, mark, before, word, after] = /^(\S+) +(✗?) *(.*)\*(.+)\*(.*)$/.exec(line)!
    const { groups } = wordMeaning(word!, lookupEntries(queries, word!), before! + word! + after!)!
    const { pos: shown, definitions } = groups[0]!
    return {
      isRight: shown.replace(/^(?:v[it]|aux)\./, 'v.') === pos,
      wasRight: !mark,
      text: `${pos} ${before}*${word}* (${shown} ${definitions[0]})${after}`,
    }
  })
  const shareOf = (right: 'isRight' | 'wasRight') =>
    `${sentences.filter((sentence) => sentence[right]).length} of ${sentences.length}`
  const changed = sentences.filter(({ isRight, wasRight }) => isRight !== wasRight)
  expect({
    right: shareOf('isRight'),
    wrongNow: changed.flatMap((s) => (s.isRight ? [] : s.text)),
    rightNow: changed.flatMap((s) => (s.isRight ? s.text : [])),
  }).toEqual({
    right: shareOf('wasRight'),
    wrongNow: [],
    rightNow: [],
  })
})
