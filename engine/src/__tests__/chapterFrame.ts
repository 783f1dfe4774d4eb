import { onTestFinished } from 'vitest'

/** Shows a chapter in a frame of its own until the test ends. */
export async function showChapter(
  body: string,
  { css = '', width = 390, height = 600 } = {},
): Promise<Document> {
  const markup = `<?xml version="1.0"?><html xmlns="http://www.w3.org/1999/xhtml" lang="en">
<head><title>Chapter</title><style>${css}</style></head><body>${body}</body></html>`
  const address = URL.createObjectURL(new Blob([markup], { type: 'application/xhtml+xml' }))
  const frame = document.createElement('iframe')
  Object.assign(frame.style, { border: 'none', width: `${width}px`, height: `${height}px` })
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  frame.src = address
  document.body.append(frame)
  onTestFinished(() => {
    frame.remove()
    URL.revokeObjectURL(address)
  })
  await loaded
  return frame.contentDocument!
}
