/*
 * Merges the records around reading and vocabulary: saved words with their links and notes, the
 * chosen wordbook and the log of known words. The tests export one state, change or wipe the
 * device and restore, often in both directions or several times, because a merge must give the
 * same result in each case. Words are looked up again by their text after a restore, since their
 * ids may have changed.
 */
import { beforeEach, expect, test } from 'vitest'
import { exportFile, restoreFile, wipeDatabase } from '../../../../tests/fixtures/backup'
import { makeCard } from '../../../../tests/fixtures/card'
import { makeStagedWord } from '../../../../tests/fixtures/stagedWord'
import {
  addStagedWord,
  addWordLink,
  DICTIONARY_BOOK_ID,
  db,
  deleteStagedWord,
  getActiveWordbookId,
  getWordLinks,
  setActiveWordbookId,
  setHighlightInReaderForWord,
  setSetting,
} from '../../../db/database'

beforeEach(wipeDatabase)

const wordOf = (text: string) => db.stagedWords.get({ word: text })

test('a sentence saved by itself and its first word both come back, also with other marks', async () => {
  const word = makeStagedWord({ word: 'gatsby', definition: '', bookId: DICTIONARY_BOOK_ID })
  // The same word is saved twice, first with the mark set to false and then without one. This
  // gives two rows, listed in the order of their ids as false and undefined.
  await addStagedWord({ ...word, highlightInReader: false })
  const sentenceAlone = await exportFile()
  await addStagedWord(word)
  const both = await exportFile()
  const savedMarks = async () =>
    (await db.stagedWords.toArray()).map(({ highlightInReader }) => highlightInReader)
  await wipeDatabase()
  await restoreFile(both)
  expect(await savedMarks()).toEqual([false, undefined])

  // Only the sentence is left, now with the mark true where both files say false. The first
  // restore brings the word back, the device's mark stays, and the other two restores add no row.
  await db.stagedWords.filter(({ highlightInReader }) => highlightInReader === undefined).delete()
  await setHighlightInReaderForWord(DICTIONARY_BOOK_ID, 'gatsby', true)
  for (const file of [both, sentenceAlone, both]) {
    await restoreFile(file)
    expect(await savedMarks()).toEqual([true, undefined])
  }
})

test('a link to a word that was deleted on one device shows once on both', async () => {
  const [sea, ocean] = await Promise.all(
    ['sea', 'ocean'].map((word) => addStagedWord(makeStagedWord({ word, bookId: -1 }))),
  )
  await addWordLink(sea!, 'ocean', 'synonym', ocean)
  const linked = await exportFile()
  for (const deleted of ['sea', 'ocean']) {
    // Here, the device that deleted the word takes in the older file; there, a device that still
    // has both words takes in the file written after the deletion. The link must show once from
    // either end and point to the current id of the word.
    for (const order of ['here', 'there']) {
      await wipeDatabase()
      await restoreFile(linked)
      await deleteStagedWord((await wordOf(deleted))!.id)
      const file = await exportFile()
      if (order === 'there') {
        await wipeDatabase()
        await restoreFile(linked)
      }
      await restoreFile(order === 'there' ? file : linked)
      const links = await Promise.all(
        ['sea', 'ocean'].map(async (word) => getWordLinks((await wordOf(word))!.id)),
      )
      expect(links, `${deleted} deleted ${order}`).toEqual([
        { synonym: [{ word: 'ocean', toId: (await wordOf('ocean'))!.id }] },
        { synonym: [{ word: 'sea', toId: (await wordOf('sea'))!.id }] },
      ])
    }
  }
})

test('only an empty device takes over which wordbook is studied', async () => {
  const wordbook = { description: '', createdAt: 1, source: 'custom' } as const
  const theirs = await db.decks.add({ ...wordbook, name: 'Theirs' })
  await db.cards.add(makeCard({ id: 1, deckId: theirs }))
  await setActiveWordbookId(theirs)
  const file = await exportFile()
  const restoredChoice = async () => {
    await restoreFile(file)
    const chosen = await getActiveWordbookId()
    return chosen === null ? 'all books' : (await db.decks.get(chosen))!.name
  }
  await wipeDatabase()
  expect(await restoredChoice()).toBe('Theirs')

  // With all books nothing is chosen on a device that has cards. That counts as a choice too, so
  // the wordbook from the file must not replace it.
  for (const choice of ['all books', 'Ours']) {
    await wipeDatabase()
    const ours = await db.decks.add({ ...wordbook, name: 'Ours', createdAt: 2 })
    await db.cards.add(makeCard({ id: 1, deckId: ours, front: 'own', createdAt: 5 }))
    if (choice === 'Ours') await setActiveWordbookId(ours)
    expect(await restoredChoice()).toBe(choice)
  }
})

test('a clock that ran ahead wins neither for ever nor over later records', async () => {
  // About 104 days ahead, as 9e9 milliseconds divided by 86,400,000 are 104.2.
  const note = { stagedWordId: 1, updatedAt: Date.now() + 9e9 }
  await db.stagedWords.add({ ...makeStagedWord({ bookId: -1 }), id: 1, createdAt: 1 })
  await db.wordNoteItems.add({ ...note, content: 'own' })
  const testOf = (testedAt: number) => JSON.stringify({ testedAt })
  await setSetting('vocab_test_latest', testOf(note.updatedAt))
  // The device takes in its own export without a wipe. Both dates must still be lowered, or each
  // change of the next 104 days would count as older than these records.
  await restoreFile(await exportFile())
  const [stored] = await db.wordNoteItems.toArray()
  const test = JSON.parse((await db.settings.get('vocab_test_latest'))!.value)
  for (const time of [stored!.updatedAt, test.testedAt]) expect(time).toBeLessThan(note.updatedAt)
})

test('changes to the known words that lack numbers leave the later totals whole', async () => {
  const change = { source: 'review', changeType: 'again', direction: 1 } as const
  const counted = { ...change, lemmas: ['wind'], count: 1, netChange: 1 }
  // The second change has neither a count nor a total, and the cast lets it past the types.
  await db.vocabChangeLog.bulkAdd([
    { ...counted, timestamp: 1, totalAfter: 100 },
    { ...change, timestamp: 2 } as never,
    { ...counted, timestamp: 4, totalAfter: 102 },
  ])
  const file = await exportFile()
  await wipeDatabase()
  await db.vocabChangeLog.add({ ...counted, lemmas: ['sea'], timestamp: 3, totalAfter: 9 })
  await restoreFile(file)
  const log = await db.vocabChangeLog.toArray()
  // In order of time: the change without numbers counts 0 and repeats 100, the device's own one
  // makes it 101 instead of its former 9, and the file's last total of 102 rises by that one to
  // 103.
  expect(log.map(({ netChange, totalAfter }) => [netChange, totalAfter])).toEqual([
    [1, 100],
    [0, 100],
    [1, 101],
    [1, 103],
  ])
})
