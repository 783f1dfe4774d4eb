// Makes the dictionary and vocabulary files from npm packages, into the folder given as argument.
// The same input gives the same bytes. `prepareDictionaries` in ../prepare.mjs runs this.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { loadNodeSqlite } from '../nodeSqlite.ts'
import { createChineseIndexer } from './chineseIndex.ts'
import { writeDatabase } from './database.ts'
import { readEcdict } from './ecdict.ts'
import { buildEntries, buildPronunciations } from './entries.ts'
import { readEverydayTerms } from './everydayTerms.ts'
import { buildExamTags } from './examTags.ts'
import { buildRanks, frequencyTableJson } from './frequencyTable.ts'
import { findInflections } from './inflections.ts'
import { readLexicon } from './lexicon.ts'
import { PHONETICS } from './lists.ts'
import { buildNotices } from './notices.ts'
import { createTranscriber } from './phonetics.ts'
import { buildPhrases } from './phrases.ts'
import { loadPlainness } from './plainness.ts'
import { buildRealWords } from './realWords.ts'
import { readWordnet } from './wordnet.ts'

const folder = process.argv[2]
if (!folder) throw new Error('Name the folder to write into.')

/**
 * The size is counted in UTF-8 bytes, not characters, in units of 1000 and rounded up, so 1001
 * bytes show as 2 kB.
 */
const save = (name: string, content: string | Uint8Array) => {
  writeFileSync(join(folder, name), content)
  console.log(`  ${name} (${Math.ceil(Buffer.byteLength(content) / 1000)} kB)`)
}

save('NOTICES.txt', buildNotices())

/**
 * These two sources come first because the ranks are built from both, and the exam tags need the
 * ranks in turn.
 */
const ecdict = readEcdict()
const wordnet = readWordnet()
const ranks = buildRanks(ecdict, wordnet)
save('coca-frequency.json', frequencyTableJson(ranks))

const examTags = buildExamTags(ecdict, ranks)
/**
 * Drops a word only when its whole value is `base`; a value that holds more than that stays.
 */
const testTags = examTags.filter(([, tags]) => tags !== 'base')
save('exam-tags.json', JSON.stringify(Object.fromEntries(examTags)))
save('exam-tags-vocab-test.json', JSON.stringify(Object.fromEntries(testTags)))
save('realwords.json', JSON.stringify(buildRealWords(ecdict)))

const plainness = await loadPlainness()
const lexicon = readLexicon()
const everydayTerms = readEverydayTerms(lexicon)
const inflections = findInflections(ecdict)
/**
 * Both functions share one record of the corrections that were asked for. Whatever needs a sound
 * must therefore use this `transcribe`, or its correction would count as unused.
 */
const { transcribe, refuseUnusedCorrections } = createTranscriber(ecdict, inflections, PHONETICS)
const sources = {
  ecdict,
  wordnet,
  ranks,
  plainness,
  lexicon,
  everydayTerms,
  inflections,
  transcribe,
}
const entries = buildEntries(sources)
save('phrases.bin', gzipSync(JSON.stringify({ entries: buildPhrases(entries, sources) })))

const chineseTermsOf = createChineseIndexer(sources)
const database = writeDatabase(await loadNodeSqlite(), {
  entries: entries.map((entry) => ({
    ...entry,
    chineseTerms: chineseTermsOf(entry),
  })),
  pronunciations: buildPronunciations(entries, sources),
})
// This throws if a correction was never looked up or changes nothing, so it must wait until the
// entries and pronunciations above are built. It stands before the last `save`: a stale correction
// stops the run without writing `dict.sqlite`, though the other files are already in the folder.
refuseUnusedCorrections()
save('dict.sqlite', database)
