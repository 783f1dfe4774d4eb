/*
 * Turns the data gathered for a card into titled sections of React markup. A record of section
 * contents is built first, in which a falsy entry means there is nothing to show, and the
 * component then picks from it by the wanted order and the hidden list. On the way, the examples
 * of the definitions are divided between the sentences from books and the usage section. No state
 * is kept here: the result follows from the props alone.
 */
import type { CSSProperties, ReactNode } from 'react'
import {
  CARD_BACK_SECTION_LABELS,
  type CardBackSection,
  type CardDefinition,
  DEFAULT_CARD_BACK_SECTION_ORDER,
  exampleSectionFor,
  normalizeSentence,
  type WordLinkGroup,
} from '../../db/database'
import { posBadgeColor } from '../../utils/text/posBadgeColor'
import { posText } from '../../utils/text/posText'
import { highlightWordParts } from '../../utils/text/textMarks'
import type { BookSentence, CardBackData } from './cardBackData'

/**
 * The type parameter hands the caller's own sentence type through to `onViewInBook`, so extra
 * fields on it aren't lost to the type checker.
 */
interface CardBackDetailProps<Sentence extends BookSentence> {
  data: CardBackData<Sentence>
  /** Opens the text around a sentence. */
  onViewInBook?: (sentence: Sentence) => void
  /** Empty for the order that the app starts with. */
  order?: readonly CardBackSection[]
  /**
   * Wins over `order`: a section named in both is left out.
   */
  hidden?: readonly CardBackSection[]
}

/** What a card knows of its word, in titled sections; nothing when none has anything to show. */
export function CardBackDetail<Sentence extends BookSentence>({
  data,
  onViewInBook,
  order = [],
  hidden = [],
}: CardBackDetailProps<Sentence>) {
  const sections = buildSections(data, onViewInBook)
  // An empty order can't mean "show nothing"; that takes `hidden`. A given order must name every
  // section it wants, since those it leaves out aren't shown.
  const arranged = order.length > 0 ? order : DEFAULT_CARD_BACK_SECTION_ORDER
  // With the order notes, links and notes hidden, only links remain, even when the card has
  // definitions.
  const shown = arranged.filter((id) => sections[id] && !hidden.includes(id))
  if (shown.length === 0) return null
  return (
    <div className="nuvik-detail">
      {shown.map((id) => (
        <section key={id} className="nuvik-detail-section" data-section-id={id}>
          <DetailSectionTitle label={CARD_BACK_SECTION_LABELS[id].label} />
          <div className="nuvik-detail-inner">{sections[id]}</div>
        </section>
      ))}
    </div>
  )
}

function DetailSectionTitle({ label }: { label: string }) {
  return (
    <h2 className="nuvik-detail-title">
      <i className="nuvik-detail-title-dot" />
      {label}
    </h2>
  )
}

/**
 * Definitions carry no id and may repeat, so their position serves as the key.
 */
function CardDefinitionList({ definitions }: { definitions: CardDefinition[] }) {
  return (
    <div className="nuvik-def-list">
      {definitions.map(({ pos, text, senseNote }, index) => (
        <div key={index} className="nuvik-def-item">
          <p className="nuvik-def">
            {pos && (
              <span className="nuvik-pos" lang="en">
                {posText(pos)}
              </span>
            )}
            <span className="nuvik-def-text">{text}</span>
          </p>
          {senseNote && <p className="nuvik-sense">{senseNote}</p>}
        </div>
      ))}
    </div>
  )
}

/**
 * Each value is either content or something falsy, which `CardBackDetail` relies on to drop a
 * section together with its title.
 */
function buildSections<Sentence extends BookSentence>(
  data: CardBackData<Sentence>,
  onViewInBook: CardBackDetailProps<Sentence>['onViewInBook'],
): Partial<Record<CardBackSection, ReactNode>> {
  const { definitions = [], contextSentence, source, example, exampleTranslation } = data
  // Entries with an empty text go first, so that a list of nothing but those still falls back to
  // `contextSentence`.
  const met = data.contextSentences?.filter(({ text }) => text) ?? []
  // The single sentence stands in only when the list has none. It has no place, so its source line
  // uses the card's `source` and offers no link into a book.
  const sentences = met.length > 0 || !contextSentence ? met : [{ text: contextSentence }]
  // Must run before the sections are built, because it also fills the translations that the
  // context section looks up.
  const { examples, translations } = sortExamples(
    definitions,
    sentences.map(({ text }) => text),
  )
  // Decided from the single `contextSentence`, not from the list of sentences.
  const exampleSection = exampleSectionFor(Boolean(contextSentence), source)
  // In the usage section the card's own example gives way to examples left over from the
  // definitions; in the context section it is shown beside them.
  const isOwnExampleUsed = examples.length === 0 && exampleSection === 'usage'
  // A translation without its example is enough here and can appear under usage, whereas the
  // context section also asks for the example itself.
  const ownExample = (example || exampleTranslation) && (
    <English data={data} text={example} translations={[exampleTranslation]} />
  )

  // The filter at the end removes the falsy results of the conditions; otherwise they would count
  // in `context.length` and an empty section would get a title.
  const context = [
    ...sentences.map(({ text, place }, index) => (
      <div key={index}>
        <English
          data={data}
          text={text}
          inflection={place?.inflection}
          translations={translations.get(normalizeSentence(text))}
        />
        <SourceLine title={place?.bookTitle || source}>
          {place && onViewInBook && (
            <button type="button" className="nuvik-link" onClick={() => onViewInBook(place)}>
              查看上下文 ›
            </button>
          )}
        </SourceLine>
      </div>
    )),
    exampleSection === 'context' && example && (
      <div key="example">
        {ownExample}
        <SourceLine title={source} />
      </div>
    ),
  ].filter(Boolean)

  // A sense title is needed only to tell several examples apart, so a single one goes without.
  const usage = [
    ...examples.map((definition, index) => (
      <div key={index}>
        {examples.length > 1 && <SenseTitle definition={definition} />}
        <English
          data={data}
          text={definition.example}
          translations={[definition.exampleTranslation]}
        />
      </div>
    )),
    isOwnExampleUsed && ownExample && <div key="example">{ownExample}</div>,
    data.extraExample && (
      <div key="extra">
        <English data={data} text={data.extraExample} />
      </div>
    ),
  ].filter(Boolean)

  // A group without items would leave its label standing alone.
  const links = data.wordLinks.filter(({ items }) => items.length > 0)
  return {
    definitions: definitions.length > 0 && <CardDefinitionList definitions={definitions} />,
    context: context.length > 0 && context,
    usage: usage.length > 0 && usage,
    links: links.length > 0 && links.map((group) => <LinkGroup key={group.type} group={group} />),
    notes: data.notes && <p className="nuvik-note">{data.notes}</p>,
  }
}

/**
 * An example that is one of the sentences above only lends them its translation; the others are
 * examples of their own.
 */
function sortExamples(definitions: CardDefinition[], sentences: string[]) {
  // Keys are normalised, so two sentences that differ only in what normalising removes share one
  // list, and both show its translations.
  const translations = new Map(sentences.map((text) => [normalizeSentence(text), [] as string[]]))
  // This filter has a side effect: while choosing the examples to keep, it collects translations
  // in the map. A definition with only a translation is kept too.
  const examples = definitions.filter(({ example = '', exampleTranslation }) => {
    // A match yields an array, which is truthy even while empty, so the first match counts as
    // well.
    const known = example && translations.get(normalizeSentence(example))
    if (!known) return example || exampleTranslation
    // " so we  BEAT on. " matches "So we beat on.", so its translation goes to that sentence and
    // the definition leaves the examples. Without a translation it leaves them all the same.
    if (exampleTranslation) known.push(exampleTranslation)
    return false
  })
  return { examples, translations }
}

/**
 * `inflection` falls back to the card's when undefined, as for a sentence without a place. Gaps in
 * `translations` are skipped.
 */
interface EnglishProps {
  data: Pick<CardBackData, 'word' | 'inflection'>
  text?: string
  inflection?: string
  translations?: (string | undefined)[]
}

/** An English sentence with the studied word marked, over its translations. */
function English({ data, text, inflection = data.inflection, translations = [] }: EnglishProps) {
  return (
    <>
      {text && (
        <p className="nuvik-en" lang="en">
          {highlightWordParts(text, data.word, inflection)}
        </p>
      )}
      {translations.map(
        (translation, index) =>
          translation && (
            <p key={index} className="nuvik-zh">
              {translation}
            </p>
          ),
      )}
    </>
  )
}

/**
 * The line stays when there is only a link, so a sentence without a known book title can still be
 * opened.
 */
function SourceLine({ title, children }: { title?: string; children?: ReactNode }) {
  if (!title && !children) return null
  return (
    <p className="nuvik-src">
      {title && (
        <span>
          ——《<span lang="en">{title}</span>》
        </span>
      )}
      {children}
    </p>
  )
}

/**
 * Custom properties aren't among the keys of `CSSProperties`, hence the cast. A definition without
 * a part of speech gets a dash in the badge.
 */
function SenseTitle({ definition: { pos, text } }: { definition: CardDefinition }) {
  const { bg, fg } = posBadgeColor(pos)
  const colors = { '--nuvik-pos-bg': bg, '--nuvik-pos-fg': fg } as CSSProperties
  return (
    <p className="nuvik-sense-title">
      <span className="nuvik-pos nuvik-pos--inline" style={colors}>
        {posText(pos) || '—'}
      </span>
      {text}
    </p>
  )
}

/**
 * The words serve as keys, so a group should name each word once; `addLinkWord` keeps to that.
 */
function LinkGroup({ group: { label, fg, bg, items } }: { group: WordLinkGroup }) {
  const colors = { '--nuvik-link-bg': bg, '--nuvik-link-fg': fg } as CSSProperties
  return (
    <p className="nuvik-grp">
      <span className="nuvik-grp-label" style={colors}>
        {label}
      </span>
      {items.map(({ word, note }) => (
        <span key={word} className="nuvik-grp-item">
          <b lang="en">{word}</b>
          {note && <span className="nuvik-grp-note">{note}</span>}
        </span>
      ))}
    </p>
  )
}
