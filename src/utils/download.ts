/** The browser reads the URL only after the click has returned. */
const REVOKE_AFTER_MS = 1000

/** Saves a file through the browser's downloads. */
export function downloadBlob(blob: Blob, fileName: string): void {
  const href = URL.createObjectURL(blob)
  const link = Object.assign(document.createElement('a'), {
    href,
    download: fileName,
    hidden: true,
  })
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(href), REVOKE_AFTER_MS)
}
