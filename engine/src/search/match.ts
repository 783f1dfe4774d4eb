/** A place in a list of texts: indexes of texts and offsets in them; the end is exclusive. */
export interface TextMatch {
  startIndex: number
  startOffset: number
  endIndex: number
  endOffset: number
}

/** A match with a little of the text around it. */
export interface Excerpt {
  pre: string
  match: string
  post: string
}
