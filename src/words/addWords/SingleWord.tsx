/*
 * Adds one word at a time: the typed text brings up suggestions, picking one looks it up, and its
 * candidates open the editor, whose confirmed senses become a card. The picked state drives what
 * is shown: null shows suggestions, a word without candidates shows the wait, and a word with
 * candidates shows the editor. Lookups and saves may finish after the user has moved on, so their
 * results are applied only if the picked object is still the same one.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { getWordbookWords } from '../../db/database'
import type { LookedUpWord } from '../../dictionary/senseCandidates'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { SearchField } from '../../ui/controls/TextField'
import { CardifyEditor } from '../editor/CardifyEditor'
import { CardPreviewSheet } from '../editor/CardPreviewSheet'
import { type ChosenSense, deleteCardifyDraft } from '../editor/cardifyDrafts'
import { PosPickerSheet } from '../editor/PosPickerSheet'
import type { PosSheetPayload } from '../editor/posChoices'
import type { WordbookChoice } from '../wordbook/NewWordbookForm'
import { useAddWords } from './useAddWords'
import { DictionaryWait, WordSuggestions } from './WordSuggestions'
import { lookUpWord } from './wordList'

/** It has no senses yet while the dictionary is asked. */
type PickedWord = Pick<LookedUpWord, 'word'> & Partial<LookedUpWord>

/** One word from the dictionary's suggestions, edited sense by sense. */
export function SingleWord({ wordbook }: { wordbook: WordbookChoice }) {
  const [input, setInput] = useState('')
  const [picked, setPicked] = useState<PickedWord | null>(null)
  const [preview, setPreview] = useState<ChosenSense[] | null>(null)
  const [posSheet, setPosSheet] = useState<PosSheetPayload | null>(null)
  const { adding, add } = useAddWords(wordbook.id)
  const knownWords = useLiveStoreQuery(() => getWordbookWords(wordbook.id), [wordbook.id], null)
  // Used as the key of the suggestions, so raising it remounts them and starts the search afresh
  // with the same term.
  const [attempt, setAttempt] = useState(0)
  const term = input.trim()
  // Stands in for a book title in the editor's word, for example 词书#7 for wordbook 7. Deleting the
  // draft uses the same string, so the two must stay in step.
  const draftTitle = `词书#${wordbook.id}`

  // Editing the text drops the picked word, which closes its editor and brings the suggestions
  // back.
  function type(text: string) {
    setPicked(null)
    setInput(text)
  }

  async function pick(word: string) {
    // The object itself marks this pick. Picking the same word twice makes two objects, so an
    // answer to the first can't pass for an answer to the second.
    const pending = { word }
    setInput(word)
    setPicked(pending)
    const lookedUp = await lookUpWord(word)
    // A failed lookup comes back with an empty candidates array, which still counts as present, so
    // the editor opens rather than the wait going on forever.
    setPicked((latest) => (latest === pending ? lookedUp : latest))
  }

  async function confirm(added: PickedWord, selections: ChosenSense[]) {
    const { word, phonetic } = added
    if (!(await add([{ word, phonetic, selections }], `已添加到「${wordbook.name}」`))) return
    // The editor saves its draft as it closes, so it has to close first.
    flushSync(() => {
      // The next word may have been typed meanwhile.
      setInput((text) => (text === word ? '' : text))
      // Compared by identity, so a word picked while the card was being made keeps its editor.
      setPicked((latest) => (latest === added ? null : latest))
    })
    deleteCardifyDraft(draftTitle, word)
  }

  return (
    <>
      <div className="add-words-field column">
        <SearchField placeholder="输入单词…" value={input} onChange={type} />
      </div>
      {!picked && term && (
        <WordSuggestions
          key={attempt}
          term={term}
          knownWords={knownWords}
          onPick={pick}
          onRetry={() => setAttempt(attempt + 1)}
        />
      )}
      {picked && !picked.candidates && <DictionaryWait />}
      {picked?.candidates && (
        <CardifyEditor
          key={picked.word}
          word={{ word: picked.word, phonetic: picked.phonetic, bookTitle: draftTitle }}
          candidates={picked.candidates}
          generating={adding}
          confirmLabel="添加到词书"
          onConfirmCard={(senses) => confirm(picked, senses)}
          onPreview={setPreview}
          onOpenPosSheet={setPosSheet}
        />
      )}
      {picked && preview && (
        <CardPreviewSheet word={picked} senses={preview} onClose={() => setPreview(null)} />
      )}
      <PosPickerSheet payload={posSheet} onClose={() => setPosSheet(null)} />
    </>
  )
}
