/** What this module reads of the text books that the app hands over; the app does all text work. */
export interface TxtPayload {
  title?: string
  chapters?: TxtChapter[]
  layout?: string
  articleEnd?: TxtArticleEnd
}

export interface TxtChapter {
  title?: string
  paragraphs?: string[]
}

export interface TxtArticleEnd {
  targetCount?: number | string
  targetWords?: unknown[]
  targetMarks?: { hits?: unknown[] }[]
}
