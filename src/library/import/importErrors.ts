import { errorMessage } from '../../utils/errorMessage'
import { containsHan } from '../../utils/text/containsHan'

const MESSAGES = {
  'epub-unreadable': '文件已损坏或不是 EPUB 书籍，无法导入',
  'mobi-unreadable': '文件已损坏，或是不支持的旧式 Kindle 书，无法导入',
  'epub-drm-protected': '这本书带 DRM 保护，无法导入，请换用其他版本',
}

/** Why a book could not be taken in; the message is for the user. */
export class BookImportError extends Error {
  override name = 'BookImportError'

  constructor(
    readonly code: keyof typeof MESSAGES,
    cause: unknown,
  ) {
    super(MESSAGES[code], { cause })
  }
}

export class MobiDrmError extends Error {
  override name = 'MobiDrmError'
  readonly code = 'mobi-drm-protected'

  constructor(
    message = '这本 Kindle 书带 DRM 保护，无法导入。请在 Kindle 中移除 DRM 后重新导出，或换用其他版本。',
  ) {
    super(message)
  }
}

/** What browsers and libraries say of a failure is English, and doesn't tell the user what to do. */
export function importErrorMessage(
  error: unknown,
  fallback = '导入失败，请重新选择文件，或刷新页面后再试',
): string {
  const message = errorMessage(error, '')
  if (containsHan(message)) return message
  console.error('[import]', error)
  return fallback
}
