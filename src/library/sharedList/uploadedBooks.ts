/** Recommending and withdrawing, with this device's record of which of its books are recommended. */

import { db, readSetting, writeSetting } from '../../db/database'
import { SETTINGS } from '../../db/settingKeys'
import { getSession } from '../../platform/account/session'
import { parseJsonRecord } from '../../utils/json'
import { uploadSharedBook, withdrawSharedRecommendation } from './sharedBooksApi'
import type { SharedBookUpload } from './sharedBookTypes'

interface UploadedBookEntry {
  sharedId: string
  sharedAt: number
}

/** By local book id. */
type UploadedBookMap = Map<number, UploadedBookEntry>

/** Never rejects: what is damaged counts as not recommended. */
export async function readUploadedBooks(): Promise<UploadedBookMap> {
  const stored = parseJsonRecord(await readSetting(SETTINGS.recommendedBooks).catch(() => null))
  const uploaded: UploadedBookMap = new Map()
  for (const [bookId, entry] of Object.entries(stored ?? {})) {
    const { sharedId, sharedAt } = Object(entry)
    if (typeof sharedId !== 'string' || typeof sharedAt !== 'number') continue
    uploaded.set(Number(bookId), { sharedId, sharedAt })
  }
  return uploaded
}

export async function recommendBook(
  token: string,
  bookId: number,
  upload: SharedBookUpload,
): Promise<void> {
  const { id } = await uploadSharedBook(token, upload)
  await updateUploadedBooks((uploaded) =>
    uploaded.set(bookId, { sharedId: id, sharedAt: Date.now() }),
  )
}

/** Afterwards every local book that counted for this shared book can be recommended again. */
export async function withdrawRecommendation(sharedId: string): Promise<void> {
  const session = getSession()
  if (!session) throw new Error('登录后才能撤回推荐')
  await withdrawSharedRecommendation(session.token, sharedId)
  await updateUploadedBooks(
    (uploaded) => new Map([...uploaded].filter(([, entry]) => entry.sharedId !== sharedId)),
  )
}

function updateUploadedBooks(
  change: (uploaded: UploadedBookMap) => UploadedBookMap,
): Promise<void> {
  return db.transaction('rw', db.settings, async () => {
    const changed = change(await readUploadedBooks())
    await writeSetting(SETTINGS.recommendedBooks, JSON.stringify(Object.fromEntries(changed)))
  })
}
