import type { TextWalker } from './text-walker'
import { ListIterator } from './tts/listIterator'
import { type SpokenSentence, sentencesOf } from './tts/sentences'

export interface SentenceDetail {
  text: string
  cfi: string | null
}

interface Sentence extends SpokenSentence {
  /** Worked out at first need: thousands of them would make a long chapter slow to start. */
  cfi?: string | null
}

/**
 * Marks the sentence on the page and scrolls to it; returns its CFI where the page can be marked.
 */
export type HighlightSentence = (range: Range) => string | null | undefined

/**
 * Reads one chapter aloud, sentence by sentence. Its steps return undefined at the edges of the
 * chapter.
 */
export class TTS {
  #sentences: ListIterator<Sentence> | undefined
  #revision: string | null = null

  constructor(
    readonly doc: Document,
    _textWalker: TextWalker | undefined,
    public highlight: HighlightSentence,
    private readonly getCFI: (range: Range) => string | null | undefined,
  ) {}

  /** A chapter that is read for the first time is not scrolled, since its first page is on screen. */
  start(): string | undefined {
    const sentences = this.#list()
    return sentences.hasStarted ? this.#show(sentences.goTo(0))?.text : this.next()
  }

  reset(): boolean {
    return !!this.#list().goTo(0)
  }

  end(): string | undefined {
    return this.#show(this.#list().last())?.text
  }

  resume(): string | undefined {
    return this.#list().current?.text ?? this.next()
  }

  prev(paused = false): string | undefined {
    const sentences = this.#list()
    const sentence = sentences.index > 0 ? sentences.goTo(sentences.index - 1) : undefined
    return (paused ? this.#show(sentence) : sentence)?.text
  }

  next(paused = false): string | undefined {
    const sentence = this.#list().next()
    return (paused ? this.#show(sentence) : sentence)?.text
  }

  /** The text of the sentence after the current one, which stays current. */
  prepare(): string | undefined {
    const sentences = this.#list()
    return sentences.at(sentences.index + 1)?.text
  }

  /** Starts at the sentence that a range begins in, or ends with. */
  from(range: Range): string | undefined {
    const point = startOf(range)
    return this.#show(this.#list().find((sentence) => compareEnd(sentence, point) >= 0))?.text
  }

  /** Starts at the first sentence on screen, given the visible range. */
  fromPoint(range: Range): string | undefined {
    const sentences = this.#list()
    const isUnknown =
      range.collapsed && range.startContainer === this.doc.body && range.startOffset === 0
    if (isUnknown) return this.#show(sentences.goTo(0))?.text
    const point = startOf(range)
    const visible = sentences.find((sentence) => compareEnd(sentence, point) > 0)
    return this.#show(visible ?? sentences.last())?.text
  }

  /** Position of the current sentence in the chapter; −1 before the first move. */
  get index(): number {
    return this.#list().index
  }

  currentDetail(): SentenceDetail | undefined {
    const sentences = this.#list()
    return this.#detailOf(sentences.current ?? sentences.next())
  }

  collectDetails(count = 1, { includeCurrent = false, offset = 1 } = {}): SentenceDetail[] {
    if (!Number.isFinite(count) || count <= 0) return []
    const details: SentenceDetail[] = []
    const current = includeCurrent ? this.currentDetail() : undefined
    if (current) details.push(current)
    const sentences = this.#list()
    const first = Math.max(0, sentences.index + offset)
    for (let index = first; details.length < count; index += 1) {
      const detail = this.#detailOf(sentences.at(index))
      if (!detail) break
      details.push(detail)
    }
    return details
  }

  /** Goes to the sentence with exactly this CFI and shows it. */
  highlightCfi(cfi: string): SentenceDetail | undefined {
    if (!cfi) return undefined
    const sentences = this.#list()
    return this.#show(this.#goToCfi(sentences, cfi, sentences.index))
  }

  #show(sentence: Sentence | undefined): SentenceDetail | undefined {
    if (!sentence) return undefined
    const cfi = this.highlight(rangeOf(sentence)) ?? this.#cfiOf(sentence)
    return { text: sentence.text, cfi }
  }

  #detailOf(sentence: Sentence | undefined): SentenceDetail | undefined {
    return sentence && { text: sentence.text, cfi: this.#cfiOf(sentence) }
  }

  #cfiOf(sentence: Sentence): string | null {
    sentence.cfi ??= this.getCFI(rangeOf(sentence)) ?? null
    return sentence.cfi
  }

  /** Tries the likely place and the one behind it before it goes through the whole chapter. */
  #goToCfi(sentences: ListIterator<Sentence>, cfi: string, likely: number): Sentence | undefined {
    const isWanted = (sentence: Sentence) => this.#cfiOf(sentence) === cfi
    for (const index of [likely, likely + 1]) {
      const sentence = sentences.at(index)
      if (sentence && isWanted(sentence)) return sentences.goTo(index)
    }
    return sentences.find(isWanted)
  }

  /**
   * Saving or colouring words replaces the text nodes that sentences point into. The page counts
   * such changes; after one the chapter is cut anew and the place found again by its CFI, which
   * marks leave as it was.
   */
  #list(): ListIterator<Sentence> {
    const revision = this.doc.documentElement.getAttribute('data-nuvik-dom-rev')
    const old = this.#sentences
    if (old && revision === this.#revision) return old
    // Once the text nodes are gone it is too late to ask for the current sentence's CFI.
    const sentences = new ListIterator<Sentence>(sentencesOf(this.doc), (current) =>
      this.#cfiOf(current),
    )
    this.#sentences = sentences
    this.#revision = revision
    if (old?.current) {
      const { cfi } = old.current
      if (!cfi || !this.#goToCfi(sentences, cfi, old.index)) sentences.goTo(old.index)
    }
    return sentences
  }
}

function rangeOf({ start, end }: SpokenSentence): Range {
  const range = start.node.ownerDocument.createRange()
  range.setStart(start.node, start.offset)
  range.setEnd(end.node, end.offset)
  return range
}

function startOf(range: Range): Range {
  const point = range.cloneRange()
  point.collapse(true)
  return point
}

/** −1 when a sentence ends before a point, 0 when it ends there, 1 when it ends behind it. */
function compareEnd({ end }: SpokenSentence, point: Range): number {
  return point.comparePoint(end.node, end.offset)
}
