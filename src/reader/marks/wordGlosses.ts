import type { GlossEntry } from '../../../engine/src/protocol'
import { idle } from '../../../engine/src/shared/idle'
import { ensureDictReady, isDictReady, lookupWord } from '../../dictionary/dictionaryClient'
import { stripLeadingTags } from '../../dictionary/glossLines'
import { wordMeaning } from '../../dictionary/wordMeaning'
import { capitalize } from '../../utils/text/capitalize'

const MAX_WORDS = 200
const MAX_GLOSS_CHARS = 8
/** Asked about at once; a word that the user taps has to wait for no more than these. */
const PORTION = 20

/** An empty gloss is a final miss; failures are not kept. */
const glosses = new Map<string, string>()

/** Never fails: a word that cannot be looked up now is answered with `retry`. */
export async function fetchWordGlosses(requested: string[]): Promise<GlossEntry[]> {
  const distinct = new Set(requested.map((word) => word.trim().toLowerCase()).filter(Boolean))
  const words = [...distinct].slice(0, MAX_WORDS)
  if (words.length && !isDictReady()) await ensureDictReady()
  const entries: GlossEntry[] = []
  for (let start = 0; start < words.length; start += PORTION) {
    if (start) await idle()
    entries.push(...(await Promise.all(words.slice(start, start + PORTION).map(entryFor))))
  }
  return entries
}

function entryFor(word: string): Promise<GlossEntry> {
  return glossForWord(word).then(
    (gloss) => ({ word, gloss }),
    () => ({ word, gloss: '', retry: true }),
  )
}

async function glossForWord(word: string): Promise<string> {
  const known = glosses.get(word)
  if (known !== undefined) return known
  const gloss = await mainGlossOf(word)
  // The page asks once for "Polish" and "polish", and 擦亮 above a Polish guest misleads.
  const isToldByCapital = gloss !== '' && gloss !== (await mainGlossOf(capitalize(word)))
  const shown = isToldByCapital ? '' : gloss
  glosses.set(word, shown)
  return shown
}

async function mainGlossOf(written: string): Promise<string> {
  const found = await lookupWord(written)
  if (found.failed) throw new Error('The dictionary did not answer')
  return shortGlossOf(wordMeaning(written, found)?.groups[0]?.definitions[0] ?? '')
}

/** The first sense of a gloss text, short enough to stand above its word. */
export function shortGlossOf(text: string): string {
  const line = text.trim().split('\n', 1)[0]!
  const senses = stripLeadingTags(line.replace(/^[a-z]{1,6}\.\s*/i, '').replace(/^[①②③]/, ''))
  const sense = senses.split('；', 1)[0]!.trim()
  // A remark before the sense would fill the whole gloss.
  const isLong = sense.length > MAX_GLOSS_CHARS
  const short = (isLong ? sense.replace(/^（[^）]*）/, '') : sense).slice(0, MAX_GLOSS_CHARS)
  return short.replace(/[（(][^）)]*$/, '').trim()
}
