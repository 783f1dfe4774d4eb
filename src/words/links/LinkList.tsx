/*
 * Draws a word's links in one block per link type and reports a tapped link to the owner together
 * with its button. The types and their colours come from useLinkTypes, while links and pair notes
 * come in as props. The colour helper passes a type's colours on as CSS variables, and the type
 * chip uses it too.
 */
import type { ComponentProps, CSSProperties, ReactNode } from 'react'
import {
  type LinkedWordRef,
  type LinkTypeMeta,
  linkTypeMetaOf,
  pairKeyString,
  type WordLinksByType,
} from '../../db/database'
import { Chip } from '../../ui/controls/Chip'
import { Icon } from '../../ui/icons/Icon'
import { useLinkTypes } from './useLinkTypes'
import './linkList.css'

export interface TypedLink extends LinkedWordRef {
  /**
   * The groups hold the type only as their key, so it is added to a link when the user picks it.
   */
  type: string
}

interface LinkListProps {
  /** Drawn only when there is a link. */
  heading?: ReactNode
  selfWord: string
  groups: WordLinksByType
  pairNotesMap: ReadonlyMap<string, string>
  onPick: (link: TypedLink, button: HTMLElement) => void
}

/** A word's links by type, each with the note on its pair. */
export function LinkList({ heading, selfWord, groups, pairNotesMap, onPick }: LinkListProps) {
  const { types, meta } = useLinkTypes()
  // The order of the blocks follows types, not the keys of groups. A group whose type is not in
  // types is left out, and a missing or empty group draws no block.
  const linkedTypes = types.filter((type) => groups[type]?.length)
  if (linkedTypes.length === 0) return null
  return (
    <section className="link-list">
      {heading}
      {linkedTypes.map((type) => (
        <div key={type} style={linkColorStyle(linkTypeMetaOf(meta, type))}>
          <span className="pill">{linkTypeMetaOf(meta, type).label}</span>
          <ul>
            {groups[type]!.map((link) => {
              // The type is part of the key, so the same two words can carry a different note
              // under each type.
              const note = pairNotesMap.get(pairKeyString(selfWord, link.word, type))
              return (
                <li key={`${link.toId}:${link.word}`}>
                  <p lang="en">
                    <span className="one-line">{selfWord}</span>
                    <Icon name="arrow-right" size={16} />
                    <button
                      type="button"
                      onClick={({ currentTarget }) => onPick({ ...link, type }, currentTarget)}
                    >
                      {link.word}
                    </button>
                  </p>
                  {note && <p className="link-list-note t-sub sec">{note}</p>}
                </li>
              )
            })}
          </ul>
        </div>
      ))}
    </section>
  )
}

/** A link type as a button in its colours. */
export function LinkTypeChip({
  meta,
  children,
  ...rest
}: ComponentProps<typeof Chip> & { meta: LinkTypeMeta }) {
  return (
    <Chip className="link-type-chip" style={linkColorStyle(meta)} {...rest}>
      {meta.label}
      {children}
    </Chip>
  )
}

/**
 * React's CSSProperties has no entries for custom properties, hence the cast. Palette colours fit
 * as well, since no label is needed.
 */
export function linkColorStyle({ fg, bg }: Omit<LinkTypeMeta, 'label'>): CSSProperties {
  return { '--link-fg': fg, '--link-bg': bg } as CSSProperties
}
