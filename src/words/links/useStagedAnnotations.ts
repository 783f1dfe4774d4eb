import { useCallback, useState } from 'react'
import type { StagedWord } from '../../db/database'
import { useLoaded } from '../../ui/useLoaded'
import type { LinkEditHandlers } from './WordLinkPanel'
import {
  annotationsKey,
  applyEdits,
  dropEdits,
  hasLink,
  NO_EDITS,
  readAnnotations,
  saveEdits,
  stagePairNote,
  stageRemoval,
} from './wordAnnotations'

/** A staged word's links and notes with the user's unsaved edits laid over them. */
export function useStagedAnnotations({ id, word }: StagedWord) {
  const read = useCallback(() => readAnnotations({ id, word }), [id, word])
  const { value: stored, failed, setValue: setStored } = useLoaded(read, 'wordLinks')
  const [edits, setEdits] = useState(NO_EDITS)
  const [saving, setSaving] = useState(false)
  const shown = stored && applyEdits(stored, edits, word)
  const isChanged = stored && shown && annotationsKey(shown) !== annotationsKey(stored)

  const handlers: LinkEditHandlers = {
    onAddLink(linked, type, toId) {
      const add = { word: linked, type, toId }
      if (!shown || hasLink(shown.links, add)) return false
      setEdits((staged) => ({ ...staged, adds: [...staged.adds, add] }))
      return true
    },
    onRemoveLink: (linked, type) =>
      setEdits((staged) => stageRemoval(staged, { word: linked, type })),
    onEditNote: (linked, type, text) =>
      setEdits((staged) => stagePairNote(staged, { word: linked, type }, text)),
    onTypeDeleted: (type) => setEdits((staged) => dropEdits(staged, (edit) => edit.type === type)),
  }

  /** Resolves to the words that were not linked. After a failure the edits stay staged. */
  async function save(): Promise<string[]> {
    setSaving(true)
    try {
      const skipped = await saveEdits({ id, word }, edits)
      setStored(await read())
      // What the user changed during the save is still to be saved.
      const written = new Set<object>([...edits.removals, ...edits.adds, ...edits.pairNotes])
      setEdits((staged) => dropEdits(staged, (edit) => written.has(edit)))
      return skipped
    } finally {
      setSaving(false)
    }
  }

  const setNote = (note: string) => setEdits((staged) => ({ ...staged, note }))
  return { shown, isChanged, failed, saving, handlers, setNote, save }
}
