import type { Book, NewRecord } from '../db/schema'

export const PLAIN_TEXT_TYPE = 'text/plain;charset=utf-8'

/** What the books made from a daily short and from a journal article have in common. */
export function textBookFields(text: string) {
  const data = new Blob([text], { type: PLAIN_TEXT_TYPE })
  return {
    coverUrl: '',
    data,
    size: data.size,
    addedAt: Date.now(),
    format: 'txt',
    encoding: 'utf-8',
    txtFoldStyle: 'auto',
  } satisfies Partial<NewRecord<Book>>
}
