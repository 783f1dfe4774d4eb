import { UNKNOWN_AUTHOR } from '../../db/books/bookFiles'
import { inBookQueue, saveEpub } from '../../db/database'
import { triggerBookAnalysis } from '../../vocab/bookAnalysis'
import { PLAIN_TEXT_TYPE } from '../textBook'
import {
  cancelOcrTask,
  failOcrTask,
  findOcrTask,
  isOcrTaskLive,
  patchOcrTask,
  pushOcrNotice,
} from './ocrState'
import { joinOcrPages } from './ocrText'
import { alternativeTitle, findNamesake } from './ocrTitle'
import { isSettledElsewhere } from './storedOcrJobs'

export const OCR_FAILED_TEXT = '识别失败，请重试'

/** Makes the book of a finished job, or leaves the decision to the user when its title is taken. */
export function finishOcrJob(
  key: string,
  text = '',
  incompletePages: number[] = [],
): Promise<void> {
  // Overlapping polls must take a result once, and two PDFs of one title must meet.
  return inBookQueue(async () => {
    const task = findOcrTask(key)
    if (!isOcrTaskLive(task)) return
    if (isSettledElsewhere(task.jobId))
      return patchOcrTask(key, { status: 'done', file: undefined })
    if (!joinOcrPages(text)) throw new Error(OCR_FAILED_TEXT)
    const namesake = await findNamesake(task.title)
    if (namesake) {
      patchOcrTask(key, {
        status: 'rename-pending',
        txtText: text,
        incompletePages,
        incompleteCount: incompletePages.length,
        existingBookId: namesake.id,
      })
    } else {
      await saveOcrTextAsBook(key, task.title, text, incompletePages)
    }
  }).catch((error) => failOcrTask(key, error))
}

/** Saves a waiting text under another title, or drops it. After a failure it goes on waiting. */
export function resolveOcrRename(key: string, accept: boolean): Promise<void> {
  return inBookQueue(async () => {
    const task = findOcrTask(key)
    if (task?.status !== 'rename-pending') return
    const { title, txtText = '', incompletePages = [] } = task
    if (accept) await saveOcrTextAsBook(key, alternativeTitle(title), txtText, incompletePages)
    else cancelOcrTask(key)
  })
}

async function saveOcrTextAsBook(
  key: string,
  title: string,
  text: string,
  incompletePages: number[],
) {
  const bytes = new TextEncoder().encode(joinOcrPages(text, incompletePages))
  const bookId = await saveEpub(ocrTextFile(bytes, title), {
    title,
    author: UNKNOWN_AUTHOR,
    coverUrl: '',
    format: 'txt',
  })
  triggerBookAnalysis(bookId, bytes.buffer, 'txt')
  const result = { title, bookId, incompleteCount: incompletePages.length }
  patchOcrTask(key, { ...result, status: 'done', txtText: undefined, file: undefined })
  pushOcrNotice({ ...result, kind: 'done' })
}

function ocrTextFile(content: BlobPart, title: string): File {
  const name = title.replace(/[\\/:*?"<>|]/g, '_').trim() || 'OCR导入'
  return new File([content], `${name}.txt`, { type: PLAIN_TEXT_TYPE })
}
