/** What the app and the server of the shared book list say to each other. */

export type SharedSort = 'fit' | 'latest'

/** Never the book's text, and never the user's notes. */
export interface SharedBookUpload {
  title: string
  author: string
  fingerprint: string
  /** A data URL, or empty. */
  cover: string
}

export interface SharedBook {
  id: string
  title: string
  author: string
  fingerprint: string
  /** Relative to the API base; empty without a cover. */
  coverUrl: string
  recommendCount: number
  recommendedByMe: boolean
}

export interface SharedBookPage {
  items: SharedBook[]
  /** Of the whole list. */
  total: number
}

export interface LeaderboardEntry {
  nickname: string
  /** Books recommended this week. */
  count: number
  isMe: boolean
}
