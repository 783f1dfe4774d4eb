import { toDataUrl as blobToDataUrl } from '../../../engine/src/shared/files/dataUrl'
import { createInertUrl } from '../../utils/markup/inertUrl'

/** Data URLs, since the book's record outlives the page; empty for a book without a cover. */
interface StoredCover {
  coverUrl: string
  coverThumbnail: string
}

const NO_COVER: StoredCover = { coverUrl: '', coverThumbnail: '' }

const THUMBNAIL = { width: 180, height: 240, quality: 0.82 }

/** A picture that is missing or cannot be drawn is no failure: the book gets a tinted cover. */
export async function makeStoredCover(picture: Blob | undefined): Promise<StoredCover> {
  if (!picture?.type.startsWith('image/')) return NO_COVER
  const [coverUrl, coverThumbnail] = await Promise.all([
    blobToDataUrl(picture).catch(() => ''),
    makeCoverThumbnail(picture, THUMBNAIL.width, THUMBNAIL.height),
  ])
  return coverThumbnail ? { coverUrl, coverThumbnail } : NO_COVER
}

/** The middle of the picture as a JPEG data URL; empty when it cannot be drawn. */
export async function makeCoverThumbnail(
  picture: Blob,
  width: number,
  height: number,
): Promise<string> {
  const image = new Image()
  try {
    image.src = await createInertUrl(picture, picture.type)
    await image.decode()
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    const context = canvas.getContext('2d')!
    // JPEG knows no transparency and would make it black.
    context.fillStyle = 'white'
    context.fillRect(0, 0, width, height)
    context.imageSmoothingQuality = 'high'
    const scale = Math.max(width / image.width, height / image.height)
    const [drawnWidth, drawnHeight] = [image.width * scale, image.height * scale]
    const [left, top] = [(width - drawnWidth) / 2, (height - drawnHeight) / 2]
    context.drawImage(image, left, top, drawnWidth, drawnHeight)
    return canvas.toDataURL('image/jpeg', THUMBNAIL.quality)
  } catch {
    return ''
  } finally {
    URL.revokeObjectURL(image.src)
  }
}

export async function fetchCoverBlob(url: string, signal?: AbortSignal): Promise<Blob> {
  const response = await fetch(url, { signal })
  if (!response.ok) throw new Error(`fetch cover failed: ${response.status}`)
  return response.blob()
}
