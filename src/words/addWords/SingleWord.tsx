import { useState } from 'react'
import { flushSync } from 'react-dom'
import { getWordbookWords } from '../../db/database'
import { suggestWords } from '../../dictionary/dictionaryClient'
import type { LookedUpWord } from '../../dictionary/senseCandidates'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { SearchField } from '../../ui/controls/TextField'
import { CardifyEditor } from '../editor/CardifyEditor'
import { CardPreviewSheet } from '../editor/CardPreviewSheet'
import { type ChosenSense, deleteCardifyDraft } from '../editor/cardifyDrafts'
import { PosPickerSheet } from '../editor/PosPickerSheet'
import type { PosSheetPayload } from '../editor/posChoices'
import { useDebouncedSearch } from '../useDebouncedSearch'
import type { WordbookChoice } from '../wordbook/NewWordbookForm'
import { useAddWords } from './useAddWords'
import { lookUpWord } from './wordList'

/** It has no senses yet while the dictionary is asked. */
type PickedWord = Pick<LookedUpWord, 'word'> & Partial<LookedUpWord>

const SUGGESTION_DELAY_MS = 160
const SUGGESTION_COUNT = 6

/** One word from the dictionary's suggestions, edited sense by sense. */
export function SingleWord({ wordbook }: { wordbook: WordbookChoice }) {
  const [input, setInput] = useState('')
  const [picked, setPicked] = useState<PickedWord | null>(null)
  const [preview, setPreview] = useState<ChosenSense[] | null>(null)
  const [posSheet, setPosSheet] = useState<PosSheetPayload | null>(null)
  const { adding, add } = useAddWords(wordbook.id)
  const knownWords = useLiveStoreQuery(() => getWordbookWords(wordbook.id), [wordbook.id], null)
  const { found } = useDebouncedSearch(
    picked ? '' : input.trim(),
    suggestWords,
    SUGGESTION_DELAY_MS,
  )
  const draftTitle = `词书#${wordbook.id}`

  function type(text: string) {
    setPicked(null)
    setInput(text)
  }

  async function pick(word: string) {
    const pending = { word }
    setInput(word)
    setPicked(pending)
    const lookedUp = await lookUpWord(word)
    setPicked((latest) => (latest === pending ? lookedUp : latest))
  }

  async function confirm({ word, phonetic }: PickedWord, selections: ChosenSense[]) {
    if (!(await add([{ word, phonetic, selections }], `已添加到「${wordbook.name}」`))) return
    // The editor saves its draft as it closes, so it has to close first.
    flushSync(() => type(''))
    deleteCardifyDraft(draftTitle, word)
  }

  return (
    <>
      <div className="add-words-field">
        <SearchField placeholder="输入单词…" value={input} onChange={type} />
      </div>
      {found && found.result.length > 0 && (
        <div className="page-body add-words-list">
          <div className="inset-grouped">
            {found.result.slice(0, SUGGESTION_COUNT).map(({ word, pos, gloss }) => (
              <button key={word} type="button" className="row" onClick={() => pick(word)}>
                <b lang="en">{word}</b>
                <span className="row-main one-line t-sub muted">
                  {pos} {gloss}
                </span>
                {knownWords?.has(word.toLowerCase()) && (
                  <span className="badge badge-ok">已在词书</span>
                )}
              </button>
            ))}
          </div>
        </div>
      )}
      {found?.result.length === 0 && (
        <p className="add-words-waiting t-sub muted" role="status">
          无匹配词
        </p>
      )}
      {picked && !picked.candidates && (
        <p className="add-words-waiting t-sub muted" role="status">
          <i className="spinner" />
          正在查词典…
        </p>
      )}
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
