export type HeadwordScript = 'cjk' | 'latin' | 'mixed' | 'unknown'

/** For browsers that let neither pages nor workers write files, as some do in private windows only. */
export const STORAGE_UNSUPPORTED = '这里不能保存词典，请更新浏览器，或换用普通窗口（非无痕）'

/** The message of the error about a file whose records need a pass code; screens word it anew. */
export const LOCKED_FILE = ' user identification is needed to read encrypted file'

/** What is known of a loaded dictionary. */
export interface MdictInfo {
  /** The name of its `.mdx` file. */
  name: string
  title: string
  wordCount: number
  encrypted: number
  encoding: string
  compact: boolean
  hasResources: boolean
  /** The names in its `.mdd` file. */
  resources: string[]
  headwordScript: HeadwordScript
}

export interface MdictEntry {
  /** The word that was asked for, lower-cased and trimmed. */
  key: string
  headword: string
  html: string
}

export interface MdictResource {
  name: string
  mime: string
  /** Null when the dictionary has no such file. */
  bytes: Uint8Array<ArrayBuffer> | null
}

export type MdictQuery =
  | { type: 'lookup'; word: string }
  | { type: 'prefix'; prefix: string; limit?: number }
  | { type: 'resource'; name: string }
  | { type: 'resources'; names: string[] }

export type MdictAnswer =
  | { type: 'lookupResult'; entry: MdictEntry | null }
  | { type: 'prefixResult'; words: string[] }
  | ({ type: 'resourceResult' } & MdictResource)
  | { type: 'resourcesResult'; items: MdictResource[] }

/** Files cross as handles, so a dictionary of any size is never read into memory whole. */
export type MdictRequest =
  { type: 'init'; mdx: Blob; mdd: Blob | null; mdxName: string } | (MdictQuery & { id: number })

/** An error without `id` is the failure of an `init`. */
export type MdictReply =
  | { type: 'ready'; info: MdictInfo }
  | { type: 'error'; message: string; id?: number }
  | (MdictAnswer & { id: number })
