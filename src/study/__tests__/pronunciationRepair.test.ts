/*
 * Tests the repair of a card's sound and phonetic: the message for a result, the renaming of sound
 * files on both sides of a card, and the filling in of a missing phonetic. Most tests pass plain
 * values through pure functions. The last one runs `lookupPhonetic` against a mocked dictionary
 * client whose answers it changes step by step, so the order of its lines matters.
 */
import { expect, test, vi } from 'vitest'
import { makeCard } from '../../../tests/fixtures/card'
import { buildSummaryHtml } from '../../db/database'
import * as dictionary from '../../dictionary/dictionaryClient'
import { cleanPhonetic } from '../../dictionary/glossLines'
import {
  backfillCardPhonetic,
  lookupPhonetic,
  needsPhoneticBackfill,
  type PronunciationRepair,
  phoneticToBackfill,
  repairResultText,
  rewriteSoundTag,
  withRenamedSound,
} from '../pronunciationRepair'

// Each row overrides a successful, unchanged result. The first two rows also set `changed`, which
// shows that a failure and the upstream synthetic voice take precedence over the message about an
// update.
test.each<[Partial<PronunciationRepair>, boolean, string]>([
  [{ ok: false, changed: true }, true, '修复失败，请稍后重试'],
  [{ source: 'upstream-synth', changed: true }, true, '合成服务暂不可用，仍是机器音，稍后再试'],
  [{ changed: true }, true, '发音已更新，并补上音标'],
  [{ changed: true }, false, '发音已更新'],
  [{ source: 'dict' }, true, '已补上音标'],
  [{ source: 'dict' }, false, '当前已是真人录音'],
  [{ source: 'synth' }, false, '发音已是最新'],
])('the result %j, phonetic %s, reads "%s"', (fields, filled, text) => {
  expect(repairResultText({ ok: true, filename: 'a.mp3', changed: false, ...fields }, filled)).toBe(
    text,
  )
})

test('every sound tag of exactly one file is renamed', () => {
  // The parentheses in the name must be matched literally, not as a regular expression group, and
  // `$&` in the new name must not be expanded to the matched text as `String.replace` would do.
  const front = '[sound:a(1).mp3]run[sound:a(1).mp3][sound:a11.mp3]'
  expect(rewriteSoundTag(front, 'a(1).mp3', '$&.mp3')).toBe(
    '[sound:$&.mp3]run[sound:$&.mp3][sound:a11.mp3]',
  )
  // Without a new name the text stays as it is.
  expect(rewriteSoundTag(front, 'a(1).mp3')).toBe(front)
})

test('the button on the back of a card follows the new name of its sound', () => {
  const summary = (soundFilename: string) => buildSummaryHtml({ word: 'R&B', soundFilename })
  // The back is HTML, where an ampersand may be written differently than in the plain front;
  // comparing with a freshly built back covers both spellings.
  const card = makeCard({ id: 1, front: '[sound:r&b_1.mp3]R&B', back: summary('r&b_1.mp3') })
  expect(withRenamedSound(card, 'r&b_1.mp3', 'r&b.mp3')).toEqual({
    ...card,
    front: '[sound:r&b.mp3]R&B',
    back: summary('r&b.mp3'),
  })
})

test('a missing phonetic is filled in on cards of the app only', () => {
  expect(['/rʌn/', '//', ' rʌn ', undefined].map(cleanPhonetic)).toEqual(['rʌn', '', 'rʌn', ''])
  // Bare slashes count as no phonetic, because nothing is left once they are removed.
  expect(needsPhoneticBackfill({ phonetic: '//' })).toBe(true)
  expect(needsPhoneticBackfill({ phonetic: '/rʌn/' })).toBe(false)
  // Having a `guid` at all, even an empty one, rules a card out.
  expect(needsPhoneticBackfill({ guid: '' })).toBe(false)
  expect(needsPhoneticBackfill(null)).toBe(false)
  // The card's own phonetic comes first: if it has one, there is nothing to fill in; otherwise the
  // found one is returned without its slashes.
  expect(phoneticToBackfill('/rʌn/', 'ran')).toBe('')
  expect(phoneticToBackfill('//', '/ræn/')).toBe('ræn')
})

test('the back of a card keeps its word when it gets its phonetic', () => {
  const card = makeCard({
    id: 1,
    front: '[sound:run.mp3]run',
    definitions: '[{"pos":"v.","text":"跑"}]',
  })
  const back = buildSummaryHtml({
    word: 'run',
    phonetic: 'rʌn',
    soundFilename: 'run.mp3',
    definitions: [{ pos: 'v.', text: '跑' }],
  })
  expect(backfillCardPhonetic(card, '/rʌn/')).toEqual({ phonetic: 'rʌn', back })
  // The stored definitions have no text here, so the meaning has to be taken from the existing
  // back for the rebuilt one to equal it.
  const onlyBack = { ...card, definitions: '[{"pos":"v.","text":""}]', back }
  expect(backfillCardPhonetic(onlyBack, 'rʌn')?.back).toBe(back)
  const without = { phonetic: 'rʌn', backSkipped: 'no-definitions' }
  // With neither source of definitions the phonetic is still returned, along with the reason why
  // the back was left out.
  expect(backfillCardPhonetic({ ...onlyBack, back: '' }, 'rʌn')).toEqual(without)
  expect(backfillCardPhonetic({ ...card, phonetic: 'ran' }, 'rʌn')).toBeNull()
  // A back in this other markup is not rebuilt, although the card has definitions; they do not
  // contain the example sentence.
  const former = '<div class="definition-content">跑</div><div class="ex-content">I run.</div>'
  expect(backfillCardPhonetic({ ...card, back: former }, 'rʌn')).toEqual({ phonetic: 'rʌn' })
})

// Vitest hoists this call above the imports, so the mock holds for the whole file. Its functions
// return undefined until a test gives them an implementation.
vi.mock('../../dictionary/dictionaryClient')

test('the dictionary gives the phonetic of the word itself, not of its base', async () => {
  const { ensureDictReady, isDictReady, lookupWord } = vi.mocked(dictionary)
  expect(await lookupPhonetic('run')).toBe('')
  // The dictionary reports itself ready only after `ensureDictReady` has been called, so the
  // lookup has to call it first.
  ensureDictReady.mockImplementation(async () => {
    isDictReady.mockReturnValue(true)
    return true
  })
  // Without a prototype, looking up "constructor" finds nothing instead of the function that every
  // plain object inherits.
  const pronByHeadword = Object.assign(Object.create(null), { ran: '/ræn/' })
  const primary = { p: 'rʌn' }
  const allEntries = [{ headword: 'run', entry: primary }]
  lookupWord.mockResolvedValue({ primary, allEntries, pronByHeadword })
  expect(await lookupPhonetic(' Run ')).toBe('rʌn')
  expect(lookupWord).toHaveBeenCalledWith('run')
  // The entry returned is that of "run", so its phonetic is not used for "ran"; the table by
  // headword supplies the right one.
  expect(await lookupPhonetic('ran')).toBe('ræn')
  expect(await lookupPhonetic('constructor')).toBe('')
  lookupWord.mockRejectedValue(new Error('worker gone'))
  expect(await lookupPhonetic('run')).toBe('')
})
