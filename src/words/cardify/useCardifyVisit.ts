/*
 * Holds one visit as React state and ties its pure steps to the database writes behind them.
 * Making a card, deleting and undoing pass through `write`, which admits one at a time; skipping,
 * selecting and choosing a wordbook change state only, and are ignored during a write. Meanwhile
 * an effect keeps reading dictionary senses ahead of the current word.
 */
import { useEffect, useRef, useState } from 'react'
import {
  createCardFromSelections,
  deleteStagedWord,
  getCardifiedSenses,
  undoCardifyAction,
} from '../../db/database'
import { useToast } from '../../ui/overlays/useToast'
import type { ChosenSense } from '../editor/cardifyDrafts'
import type { WordbookChoice } from '../wordbook/NewWordbookForm'
import {
  afterCard,
  afterSkip,
  afterUndo,
  type CardifyVisit,
  goToWord,
  moveOn,
  withCardifiedSenses,
} from './cardifyVisit'
import { readCandidatesAhead } from './wordCandidates'

/** A visit with the steps that the user can take in it. */
export function useCardifyVisit(loaded: CardifyVisit) {
  const [visit, setVisit] = useState(loaded)
  const [generating, setGenerating] = useState(false)
  // A ref changes at once, so a second tap is refused even before the next render.
  const isWriting = useRef(false)
  const toast = useToast()
  const { words, index, candidates, undo, destination } = visit

  // Storing a new map runs this once more; that run gets the same map back, and the effect rests.
  useEffect(() => {
    let isLatest = true
    readCandidatesAhead(words, index, candidates).then((read) => {
      if (isLatest) setVisit((now) => ({ ...now, candidates: read }))
    })
    return () => {
      isLatest = false
    }
  }, [words, index, candidates])

  /** No other step is taken meanwhile, so the word that was written is still the current one. */
  async function write(failureText: string, work: () => Promise<void>): Promise<void> {
    if (isWriting.current) return
    isWriting.current = true
    try {
      await work()
    } catch (error) {
      console.error('[useCardifyVisit]', error)
      toast.show(failureText, { anchor: 'below-header', tone: 'error' })
    } finally {
      isWriting.current = false
      setGenerating(false)
    }
  }

  function step(change: (visit: CardifyVisit) => CardifyVisit): void {
    if (!isWriting.current) setVisit(change)
  }

  const makeCard = (senses: ChosenSense[]) =>
    write('制卡失败，请重试', async () => {
      setGenerating(true)
      const card = await createCardFromSelections(words[index]!.id, senses, destination?.id)
      // No card: the staged word was deleted elsewhere.
      setVisit((now) => (card ? afterCard(now, senses, card) : moveOn(now, 'deleted')))
    })

  const deleteWord = () =>
    write('删除失败', async () => {
      // Stays undefined when the deletion fails: the walk still moves on, but the word remains
      // open and `write` reports the error.
      let result: 'deleted' | undefined
      try {
        await deleteStagedWord(words[index]!.id)
        result = 'deleted'
      } finally {
        setVisit((now) => moveOn({ ...now, undo: null }, result))
      }
    })

  const undoStep = () =>
    write('撤销失败，请重试', async () => {
      if (!undo) return
      // Runs before the visit steps back, so after a failure the undo is still there to try again.
      await undoCardifyAction(undo.entry)
      setVisit(afterUndo)
      const word = words[undo.place.index]!
      // Not awaited, so other steps may come first; the late result replaces only this word's
      // senses.
      getCardifiedSenses(word.bookTitle, word.word).then(
        (senses) => setVisit((now) => withCardifiedSenses(now, word, senses)),
        (error) => console.warn('[useCardifyVisit]', error),
      )
    })

  return {
    visit,
    generating,
    makeCard,
    deleteWord,
    undoStep,
    skip: () => step(afterSkip),
    selectWord: (at: number) => step((now) => goToWord(now, at)),
    setDestination: (chosen: WordbookChoice | null) =>
      step((now) => ({ ...now, destination: chosen })),
  }
}

export type CardifySteps = ReturnType<typeof useCardifyVisit>
