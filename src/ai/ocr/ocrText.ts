const OCR_INCOMPLETE_MARKER = '【本页识别不完整】'

/** The recognised pages as one clean text; `incompletePages` count from 1 and get a marker. */
export function joinOcrPages(text: string, incompletePages: number[] = []): string {
  return text
    .split('\f')
    .map((page, index) => cleanOcrPage(page, incompletePages.includes(index + 1)))
    .filter(Boolean)
    .join('\n\n')
}

function cleanOcrPage(page: string, isIncomplete: boolean): string {
  const text = stripOcrLayoutTags(page)
    .replace(/\r\n?/g, '\n')
    .replace(/[ \t]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
  return isIncomplete ? `${text}\n${OCR_INCOMPLETE_MARKER}`.trimStart() : text
}

/** A recognition model marks where it found what; its tags have full-width bars. */
function stripOcrLayoutTags(text: string): string {
  return text
    .replace(/<｜box｜>.*?(?:<\/｜box｜>|<｜\/box｜>)/gs, '')
    .replace(/<\/｜(?:ref|box)｜>|<｜[^｜\r\n]{0,40}｜>/g, '')
}
