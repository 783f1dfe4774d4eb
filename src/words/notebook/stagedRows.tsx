/*
 * Renders one staged word, either in its sentence with links and note or as a single short line.
 * Notes and links arrive as maps keyed by word id, read by the caller for many words at once. A
 * search query changes the marking: its hits are highlighted in place of the word's underline, and
 * a matching definition is added. Taps go back to the caller through handlers.
 */
import { Fragment } from 'react'
import {
  type LinkedWordRef,
  linkTypeMetaOf,
  type StagedWord,
  stagedDefinitions,
} from '../../db/database'
import { Icon } from '../../ui/icons/Icon'
import { posText } from '../../utils/text/posText'
import { clampedText, highlightAllHits, underlineWordInText } from '../../utils/text/textMarks'
import { formatDateTimeMinutes } from '../../utils/time/dateText'
import { linkColorStyle } from '../links/LinkList'
import type { useLinkTypes } from '../links/useLinkTypes'
import { formOf, sentenceOf } from '../stagedWordText'
import { CARD_STATUS_LABELS } from './stagingFilter'
import type { NotesAndLinks } from './useStagedWords'
import './stagedRows.css'

interface StagedSentenceRowProps {
  word: StagedWord
  /**
   * Empty or absent means no search; the word is then underlined in its sentence.
   */
  query?: string
  /**
   * Holds the notes and links of other words as well; the row picks its own by id.
   */
  edit: NotesAndLinks
  linkTypes: ReturnType<typeof useLinkTypes>
  /** Pulses once. */
  highlighted?: boolean
  /** Without the two handlers the entry is plain text. */
  onOpen?: (word: StagedWord) => void
  onOpenLink?: (word: StagedWord, link: LinkedWordRef) => void
}

const SEARCH_HIT_STYLE = { background: 'var(--search-hit-bg)', borderRadius: 3 }

/** A staged word in its sentence, with its links and its note. */
export function StagedSentenceRow({
  word,
  query = '',
  edit,
  linkTypes: { types, meta },
  highlighted,
  onOpen,
  onOpenLink,
}: StagedSentenceRowProps) {
  // A word without links has no entry in the map, so an empty object keeps the lookups by type
  // below working.
  const links = edit.links.get(word.id) ?? {}
  const note = edit.notes.get(word.id)
  // The order follows the list of types, not the order in which links were stored. Types without
  // links drop out here, which is what allows the non-null assertion on links[type] further down.
  const linkedTypes = types.filter((type) => links[type]?.length)
  const text = markedText(word, query)
  // The two handlers act separately: without onOpen the sentence is no button, and without
  // onOpenLink the linked words are plain text. The footer is left out when there are neither
  // links nor a note.
  return (
    <article className="card staged-entry" data-highlighted={highlighted ? '' : undefined}>
      <header className="t-small muted">
        <time className="num">{formatDateTimeMinutes(word.createdAt)}</time>
        <span className="one-line">《{word.bookTitle}》</span>
        <CardMark word={word} />
      </header>
      <p className="staged-entry-text" lang="en">
        {onOpen ? (
          <button type="button" className="row-hit" onClick={() => onOpen(word)}>
            {text}
          </button>
        ) : (
          text
        )}
      </p>
      {query && <DefinitionHit word={word} query={query} />}
      {(linkedTypes.length > 0 || note) && (
        <footer>
          {linkedTypes.map((type) => (
            <p
              key={type}
              className="staged-entry-links"
              style={linkColorStyle(linkTypeMetaOf(meta, type))}
            >
              <span className="pill">{linkTypeMetaOf(meta, type).label}</span>
              <span className="muted" lang="en">
                {word.word}
              </span>
              <Icon name="arrow-right" size={16} className="muted" />
              <LinkedWords
                links={links[type]!}
                onPick={onOpenLink && ((link) => onOpenLink(word, link))}
              />
            </p>
          ))}
          {clampedText({ content: note, maxLines: 2, className: 't-sub sec' })}
        </footer>
      )}
    </article>
  )
}

/** A staged word alone, for the short list. */
export function StagedWordRow({
  word,
  onOpen,
}: {
  word: StagedWord
  /**
   * Required here, unlike in the sentence row, because the whole line is one button.
   */
  onOpen: (word: StagedWord) => void
}) {
  return (
    <button type="button" className="row staged-word" onClick={() => onOpen(word)}>
      <span className="row-main one-line" lang="en">
        {word.word}
      </span>
      <time className="t-small muted num">{formatDateTimeMinutes(word.createdAt)}</time>
      <CardMark word={word} />
    </button>
  )
}

function markedText(word: StagedWord, query: string) {
  const sentence = sentenceOf(word)
  // A word saved without a sentence stands in for it, so the row is never blank for lack of one.
  const text = sentence || word.word
  // With a query the word isn't underlined as well, so the marks on screen show only what was
  // searched for.
  if (query) return highlightAllHits(text, query, SEARCH_HIT_STYLE)
  // In a sentence, the form the word takes there is underlined. Without one, text is passed as
  // both arguments: for "run" alone, "run" is sought in "run" and is underlined whole.
  return underlineWordInText(text, sentence ? formOf(word) : text, 'var(--text-sec)', {
    fontWeight: 600,
  })
}

/**
 * Shows why a word was found when the query occurs in its definition rather than its sentence.
 * Only the first matching definition appears, and nothing is rendered if none matches.
 */
function DefinitionHit({ word, query }: { word: StagedWord; query: string }) {
  // Both sides are lowercased, so "Warm" finds "warm"; the highlighting still gets the query as
  // typed.
  const wanted = query.toLowerCase()
  const hit = stagedDefinitions(word).find(({ text }) => text.toLowerCase().includes(wanted))
  if (!hit) return null
  return (
    <p className="t-sub sec">
      <span className="muted">{posText(hit.pos)}</span>{' '}
      {highlightAllHits(hit.text, query, SEARCH_HIT_STYLE)}
    </p>
  )
}

function LinkedWords({
  links,
  onPick,
}: {
  links: LinkedWordRef[]
  /**
   * When absent, the same words are rendered as text, so the row also fits places where links lead
   * nowhere.
   */
  onPick?: (link: LinkedWordRef) => void
}) {
  // The separator goes before each word but the first, so three words get two separators and a
  // single word none.
  return (
    <span className="staged-entry-linked" lang="en">
      {links.map((link, at) => (
        <Fragment key={`${link.toId}:${link.word}`}>
          {at > 0 && '、'}
          {onPick ? (
            <button type="button" onClick={() => onPick(link)}>
              {link.word}
            </button>
          ) : (
            link.word
          )}
        </Fragment>
      ))}
    </span>
  )
}

/**
 * The presence of a cardId decides the label, the attribute and the icon together, so they can't
 * disagree. A word without a card keeps the empty mark, still labelled for screen readers.
 */
function CardMark({ word: { cardId } }: { word: StagedWord }) {
  return (
    <span
      className="check-mark staged-card-mark"
      role="img"
      aria-label={CARD_STATUS_LABELS[cardId ? 'cardified' : 'uncarded']}
      data-checked={cardId ? '' : undefined}
    >
      {cardId ? <Icon name="check" size={16} /> : null}
    </span>
  )
}
