/*
 * Three lists for the lookup panel: a word's senses, phrases with their glosses, and the user's
 * own earlier sentences. They render what they are given and hold no state; the one action is a
 * tap on an earlier sentence, passed to `examples.onJump`. English text is marked with `lang="en"`
 * throughout, apart from the Chinese glosses beside it.
 */
import type { ReactNode } from 'react'
import type { StagedWord } from '../../db/database'
import { exampleUnlessSentence, type Sense } from '../../dictionary/senses'
import { Icon } from '../../ui/icons/Icon'
import { escapeRegExp } from '../../utils/text/escapeRegExp'
import { highlightWordParts } from '../../utils/text/textMarks'
import { relativeTimeText } from '../../utils/time/relativeTime'
import type { LookupWord, PhraseItem } from './lookupRecords'
import { PosTag } from './PosTag'
import './lookupLists.css'

/**
 * The key type admits `undefined` because a phrase's `ty` is optional; such a phrase gets the
 * general label from `phraseKindLabel`.
 */
const PHRASE_KINDS: ReadonlyMap<string | undefined, string> = new Map([
  ['phrasal', '短语动词'],
  ['collocation', '搭配'],
  ['compound', '复合词'],
  ['noun-chunk', '名词块'],
])

export function SenseList({ senses, word }: { senses: Sense[]; word: LookupWord }) {
  return (
    <ul className="lookup-list">
      {senses.map((sense) => {
        // The selected sentence is passed along so that it can be compared with the example.
        // Without an example both lines below are left out, and one lacking Chinese shows its
        // English alone.
        const example = exampleUnlessSentence(sense, word.sentence)
        return (
          <li key={sense.index} className="lookup-item">
            <PosTag pos={sense.pos} label={sense.posLabel} />
            <div>
              <p>{sense.text}</p>
              {example && (
                <p className="lookup-note" lang="en">
                  {boldSelectionInExample(example.en, word)}
                </p>
              )}
              {example?.zh && <p className="lookup-note">{example.zh}</p>}
            </div>
          </li>
        )
      })}
    </ul>
  )
}

/**
 * Phrases carry no id, so their position serves as the key. An empty gloss counts as missing and
 * gives way to `fallbackGloss`, then to a fixed label.
 */
export function PhraseList({
  items,
  fallbackGloss,
}: {
  items: readonly PhraseItem[]
  fallbackGloss?: string
}) {
  return (
    <ul className="lookup-list">
      {items.map(({ entry }, index) => (
        <li key={index} className="lookup-item">
          <span className="badge">{phraseKindLabel(entry.ty)}</span>
          <p>
            <b className="lookup-phrase" lang="en">
              {entry.w}
            </b>
            <span className="lookup-note">{entry.t || fallbackGloss || 'AI 翻译'}</span>
          </p>
        </li>
      ))}
    </ul>
  )
}

/** The user's earlier sentences with the word; those of the open book lead to their place. */
export function MyExamples({ word: { word, inflection, examples } }: { word: LookupWord }) {
  // A jump needs a sentence from the open book and a stored `cfi`. The same test disables the
  // button and hides the pin, so the two cannot disagree.
  const canJump = ({ bookId, cfi }: StagedWord) => bookId === examples.bookId && Boolean(cfi)
  return (
    <ul className="lookup-list">
      {examples.records.map((record) => (
        <li key={record.id}>
          <button
            type="button"
            className="lookup-example"
            disabled={!canJump(record)}
            onClick={() => examples.onJump(record)}
          >
            <span lang="en">{highlightWordParts(record.exampleSentence, word, inflection)}</span>
            <span className="lookup-example-origin">
              <span className="one-line">
                {record.bookTitle && `《${record.bookTitle}》 · `}
                {relativeTimeText(record.createdAt)}
              </span>
              {canJump(record) && (
                <span className="lookup-example-jump">
                  <Icon name="pin" size={16} />
                  定位
                </span>
              )}
            </span>
          </button>
        </li>
      ))}
    </ul>
  )
}

function phraseKindLabel(kind: string | undefined): string {
  return PHRASE_KINDS.get(kind) ?? '短语'
}

/** Sets the selected form in bold, or else the headword. */
function boldSelectionInExample(text: string, { word, inflection }: LookupWord): ReactNode {
  // The selected form goes first, since it may differ from the headword: with "ran" and "run", the
  // text "He ran to run" gets "ran" in bold and the rest stays plain.
  for (const form of [inflection, word]) {
    // Forms of one letter or none are skipped: an empty pattern would match at position 0, and a
    // single letter would turn up inside other words. Escaping makes characters such as "." match
    // literally. Case is ignored, but `hit[0]` keeps the spelling of the text.
    const hit = form.length > 1 && new RegExp(escapeRegExp(form), 'i').exec(text)
    if (!hit) continue
    return (
      <>
        {text.slice(0, hit.index)}
        <b>{hit[0]}</b>
        {text.slice(hit.index + hit[0].length)}
      </>
    )
  }
  // Neither form occurs, so the example stays without bold.
  return text
}
