/*
 * Draws one page of staged words, either as compact word rows or as sentence rows with notes and
 * links. Link types and annotations are read once here for the whole page and handed to the
 * sentence rows. The search text comes with the page's snapshot.
 */
import { memo } from 'react'
import type { LinkedWordRef, StagedWord, StagedWordPage } from '../../db/database'
import { useLinkTypes } from '../links/useLinkTypes'
import { StagedSentenceRow, StagedWordRow } from './stagedRows'
import { useNotesAndLinks } from './useStagedWords'

export type StagingViewMode = 'sentence' | 'word'

interface StagedEntriesProps {
  page: StagedWordPage
  viewMode: StagingViewMode
  /**
   * Memoising compares props by identity: a handler made anew at each render of the parent would
   * undo it.
   */
  onOpen: (word: StagedWord) => void
  onOpenLink: (word: StagedWord, link: LinkedWordRef) => void
}

/** A page of staged words. Memoised, so that typing in the search box renders none of them. */
export const StagedEntries = memo(function StagedEntries({
  page: { rows, snapshot },
  viewMode,
  onOpen,
  onOpenLink,
}: StagedEntriesProps) {
  const linkTypes = useLinkTypes()
  // Read in both view modes, since hooks must run in the same order at each render and can't
  // follow the early return below.
  const edit = useNotesAndLinks(rows.map(({ id }) => id))
  if (viewMode === 'word') {
    return (
      <div className="inset-grouped">
        {rows.map((word) => (
          <StagedWordRow key={word.id} word={word} onOpen={onOpen} />
        ))}
      </div>
    )
  }
  return rows.map((word) => (
    <StagedSentenceRow
      key={word.id}
      word={word}
      query={snapshot.query}
      edit={edit}
      linkTypes={linkTypes}
      onOpen={onOpen}
      onOpenLink={onOpenLink}
    />
  ))
})
