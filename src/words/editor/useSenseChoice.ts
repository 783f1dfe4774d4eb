import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { StagedWord } from '../../db/database'
import type { SenseCandidateGroup } from '../../dictionary/glossLines'
import { type ChosenSense, loadCardifyDraft, saveCardifyDraft } from './cardifyDrafts'
import {
  buildCardifyState,
  definitionsOfStagedWord,
  flattenSenses,
  type SenseChoice,
} from './senseChoice'

/** A staged word, or just as much of one as a word from the dictionary has. */
export type EditedWord = Pick<StagedWord, 'word' | 'bookTitle'> & Partial<StagedWord>

const DRAFT_SAVE_DELAY_MS = 300

/** The choice of senses for one word, built once and kept as a draft. */
export function useSenseChoice(
  word: EditedWord,
  candidates: SenseCandidateGroup[] | undefined,
  carriedItems: ChosenSense[] | null,
) {
  const [{ initial, ...senses }] = useState(() => {
    const groups = definitionsOfStagedWord(word, candidates)
    const flatDefs = flattenSenses(groups)
    let customCount = 0
    const nextCustomKey = () => `custom:${customCount++}`
    const draft = loadCardifyDraft(word.bookTitle, word.word)
    const initial = buildCardifyState({ draft, carriedItems, flatDefs, nextCustomKey })
    return { groups, flatDefs, nextCustomKey, initial }
  })
  const [choice, setChoice] = useState(initial)
  const saveDraft = useDraftSaving(word, choice)
  return { ...senses, choice, setChoice, saveDraft }
}

/** Saves after a pause, on unmount and when the page closes; returns what saves right now. */
function useDraftSaving({ bookTitle, word }: EditedWord, choice: SenseChoice): () => void {
  const saved = useRef<SenseChoice>(null)
  function save() {
    // An editor that slides out must not overwrite the draft that it shares with the next one.
    if (saved.current === choice) return
    saved.current = choice
    saveCardifyDraft(bookTitle, word, choice)
  }
  const saveLatest = useEffectEvent(save)

  // biome-ignore lint/correctness/useExhaustiveDependencies: every change starts the pause anew
  useEffect(() => {
    const timer = setTimeout(() => saveLatest(), DRAFT_SAVE_DELAY_MS)
    return () => clearTimeout(timer)
  }, [choice])
  useEffect(() => {
    const flush = () => saveLatest()
    window.addEventListener('pagehide', flush)
    return () => {
      window.removeEventListener('pagehide', flush)
      flush()
    }
  }, [])
  return save
}
