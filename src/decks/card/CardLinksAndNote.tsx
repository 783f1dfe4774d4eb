/*
 * Adapts the link groups in a card's edit state to the shared links and notes panel. Groups go in
 * as plain word lists with a separate map of pair notes, and each action in the panel comes back
 * as a whole new list of groups or a new note through `onChange`. Nothing is stored here; the
 * editor writes the result when it saves.
 */
import {
  addLinkWord,
  collectLinkNotes,
  removeLinkGroup,
  removeLinkWord,
  setLinkWordNote,
} from '../../cards/back/linkGroups'
import type { WordLinkGroup } from '../../db/database'
import { LinksAndNotesSection } from '../../words/links/LinksAndNotesSection'
import { useLinkTypes } from '../../words/links/useLinkTypes'
import type { WordLinkPanelProps } from '../../words/links/WordLinkPanel'
import { hasLink } from '../../words/links/wordAnnotations'
import type { CardEditState } from './cardEditState'

interface CardLinksAndNoteProps extends Pick<WordLinkPanelProps, 'onOpenWord' | 'onToast'> {
  word: string
  state: CardEditState
  onChange: (changes: Partial<CardEditState>) => void
}

/** The link panel over a card's own copy of its links; the staged words' links are not touched. */
export function CardLinksAndNote({ word, state, onChange, ...host }: CardLinksAndNoteProps) {
  const { meta } = useLinkTypes()
  const groups = state.linkGroups
  const setGroups = (linkGroups: WordLinkGroup[]) => onChange({ linkGroups })
  // The card's items are turned into bare words, so `toId` is null for each: no link here points
  // to a staged word.
  const links = Object.fromEntries(
    groups.map(({ type, items }) => [type, items.map((item) => ({ word: item.word, toId: null }))]),
  )
  return (
    <LinksAndNotesSection
      word={word}
      content={state.note}
      groups={links}
      pairNotesMap={collectLinkNotes(groups, word)}
      onContentChange={(note) => onChange({ note })}
      onAddLink={(linked, type) => {
        // False tells the panel that nothing was added; the groups stay as they are.
        if (hasLink(links, { word: linked, type })) return false
        setGroups(addLinkWord(groups, linked, type, meta))
        return true
      }}
      onRemoveLink={(linked, type) => setGroups(removeLinkWord(groups, linked, type))}
      onEditNote={(linked, type, text) => setGroups(setLinkWordNote(groups, linked, type, text))}
      onTypeDeleted={(type) => setGroups(removeLinkGroup(groups, type))}
      {...host}
    />
  )
}
