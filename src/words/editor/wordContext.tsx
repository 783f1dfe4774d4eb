/*
 * Shows what goes with a word on its way to a card: its source sentence with the book, and a
 * folded list of its links and note. Both components draw from their props alone, keep no state
 * and return null when they have nothing to show. The total in the fold's summary line comes from
 * the exported counting helper at the end.
 */
import type { CardLinkInfo } from '../../db/database'
import { Icon } from '../../ui/icons/Icon'
import { clampedText, highlightWordParts } from '../../utils/text/textMarks'
import { linkColorStyle } from '../links/LinkList'
import type { EditedWord } from './useSenseChoice'

/** The sentence that a word was saved from, and its book. */
export function SourceSentence({
  word,
  onViewInBook,
}: {
  word: EditedWord
  onViewInBook?: () => void
}) {
  // An empty or absent sentence takes the book title and the context button away with it.
  if (!word.exampleSentence) return null
  return (
    <div className="cardify-source">
      <p className="nuvik-en" lang="en">
        {highlightWordParts(word.exampleSentence, word.word, word.inflection)}
      </p>
      <p className="nuvik-src">
        <span className="one-line">——《{word.bookTitle}》</span>
        {word.cfi && onViewInBook && (
          <button type="button" className="nuvik-link" onClick={onViewInBook}>
            查看上下文 ›
          </button>
        )}
      </p>
    </div>
  )
}

/** The links and the note that go onto the card with the word. */
export function CarriedContent({ linkInfo }: { linkInfo: CardLinkInfo }) {
  const linkCount = countLinkedWords(linkInfo)
  // A count of zero gives false and an empty note is falsy, and the filter drops both, so the
  // separator stands only between real parts. Three links and a note read "关联 3 · 有笔记".
  const parts = [linkCount > 0 && `关联 ${linkCount}`, linkInfo.note && '有笔记'].filter(Boolean)
  if (parts.length === 0) return null
  return (
    <details className="cardify-carried">
      <summary className="t-sub sec">
        随卡带入：{parts.join(' · ')}
        <Icon name="chevron-down" size={16} />
      </summary>
      <div className="card">
        {linkInfo.groups.map((group) => (
          <div key={group.type} className="cardify-carried-group" style={linkColorStyle(group)}>
            <span className="pill">{group.label}</span>
            <ul>
              {group.items.map(({ word, note }) => (
                <li key={word}>
                  <span lang="en">{word}</span>
                  {clampedText({ content: note, className: 't-sub sec' })}
                </li>
              ))}
            </ul>
          </div>
        ))}
        {linkInfo.note && (
          <div className="cardify-carried-note">
            <h3 className="t-small muted">笔记</h3>
            {clampedText({ content: linkInfo.note })}
          </div>
        )}
      </div>
    </details>
  )
}

/**
 * Adds up links, not distinct words: a word linked under two types counts twice. Groups of 2 and 1
 * items give 3, and no groups give 0.
 */
export function countLinkedWords({ groups }: CardLinkInfo): number {
  return groups.reduce((count, { items }) => count + items.length, 0)
}
