/** What this module reads of the text books that the app hands over; the app does all text work. */
interface TxtPayload {
  title?: string
  chapters?: TxtChapter[]
  layout?: string
  articleEnd?: TxtArticleEnd
}

export interface TxtChapter {
  title?: string
  /** The title repeats the first line of the text, so only the contents show it. */
  titleIsExcerpt?: boolean
  paragraphs?: string[]
}

export interface TxtArticleEnd {
  targetCount?: number | string
  targetWords?: unknown[]
  targetMarks?: { hits?: unknown[] }[]
}

/** What a chapter is called in the contents and in the bookmarks that the app stores. */
export function sectionIdOf(index: number): string {
  return `txt-${index}`
}

/** Fails with the same message for every damaged book; the parse error is its cause. */
export function parsePayload(text: string): TxtPayload {
  try {
    const payload: TxtPayload = JSON.parse(text)
    if (!(payload.chapters ?? []).every(isChapter)) throw new TypeError('Not a list of chapters')
    return payload
  } catch (error) {
    throw new Error('The book file is incomplete or damaged', { cause: error })
  }
}

function isChapter({ paragraphs }: TxtChapter): boolean {
  return (paragraphs ?? []).every((paragraph) => typeof paragraph === 'string')
}
