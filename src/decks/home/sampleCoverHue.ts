/*
 * Finds one hue for a picture by loading it, drawing it onto a small square canvas and averaging
 * the hues of its colourful pixels. The result is kept in a map under the caller's key, so later
 * calls skip the download. A failure on the way becomes null rather than a rejection.
 */
import { createDatabaseCache } from '../../db/databaseCache'

const COVER_SAMPLE_SIZE = 24

/** Pixels that are nearly transparent, black, white or grey say nothing about the hue. */
const COVER_SAMPLE_MIN_ALPHA = 128
const COVER_SAMPLE_MIN_LIGHTNESS = 0.12
const COVER_SAMPLE_MAX_LIGHTNESS = 0.94
const COVER_SAMPLE_MIN_SATURATION = 0.1
/**
 * Of 24 × 24 = 576 pixels, 15% is 86.4, so at least 87 must be usable. The minimum of 8 decides
 * only below 54 pixels.
 */
const COVER_SAMPLE_MIN_SHARE = 0.15
const COVER_SAMPLE_MIN_PIXELS = 8

const DEGREE = Math.PI / 180

const cache = createDatabaseCache(() => new Map<string, number | null>())

/** The dominant hue of a picture, or null when it has none or can't be read. Sampled once a key. */
export async function sampleCoverHue(url: string, key = url): Promise<number | null> {
  if (!url) return null
  const sampledHues = cache.contents
  let hue = sampledHues.get(key)
  // Only undefined means not yet sampled. A stored null, also one from a failed load, is returned
  // without another try.
  if (hue === undefined) {
    hue = await readPixels(url).then(dominantHue, () => null)
    sampledHues.set(key, hue)
  }
  return hue
}

/** The circular mean of the hues of RGBA pixels, weighted by saturation. */
export function dominantHue(bytes: ArrayLike<number>): number | null {
  const pixelCount = Math.floor(bytes.length / 4)
  let sine = 0
  let cosine = 0
  let used = 0
  for (let at = 0; at < pixelCount * 4; at += 4) {
    const { h, s, l } = rgbToHsl(bytes[at]!, bytes[at + 1]!, bytes[at + 2]!)
    if (bytes[at + 3]! < COVER_SAMPLE_MIN_ALPHA || s < COVER_SAMPLE_MIN_SATURATION) continue
    if (l < COVER_SAMPLE_MIN_LIGHTNESS || l > COVER_SAMPLE_MAX_LIGHTNESS) continue
    // Hues are summed as vectors because they wrap: 350 and 10 average to about 0, where a plain
    // mean would give 180.
    sine += Math.sin(h * DEGREE) * s
    cosine += Math.cos(h * DEGREE) * s
    used++
  }
  if (used < Math.max(COVER_SAMPLE_MIN_PIXELS, COVER_SAMPLE_MIN_SHARE * pixelCount)) return null
  // atan2 yields −180 to 180 degrees, so −30 becomes 330.
  return Math.round((Math.atan2(sine, cosine) / DEGREE + 360) % 360)
}

function loadCoverImage(url: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image()
    // Must be set before src starts the request; without CORS approval a cross-origin picture
    // taints the canvas and getImageData throws.
    image.crossOrigin = 'anonymous'
    image.decoding = 'async'
    image.onload = () => resolve(image)
    image.onerror = () => reject(new Error('cover image load failed'))
    image.src = url
  })
}

async function readPixels(url: string): Promise<ArrayLike<number>> {
  const image = await loadCoverImage(url)
  const size = COVER_SAMPLE_SIZE
  const canvas = Object.assign(document.createElement('canvas'), { width: size, height: size })
  const context = canvas.getContext('2d', { willReadFrequently: true })
  context?.drawImage(image, 0, 0, size, size)
  // Without a context the empty list has too few pixels, so dominantHue returns null.
  return context?.getImageData(0, 0, size, size).data ?? []
}

function rgbToHsl(red: number, green: number, blue: number): { h: number; s: number; l: number } {
  const [r, g, b] = [red / 255, green / 255, blue / 255]
  const max = Math.max(r, g, b)
  const min = Math.min(r, g, b)
  const l = (max + min) / 2
  const delta = max - min
  if (delta === 0) return { h: 0, s: 0, l }
  const s = delta / (l > 0.5 ? 2 - max - min : max + min)
  // Blue is assumed to be the largest channel until the checks below find red or green. For (255,
  // 0, 51) red wins with sector −0.2, which is −12 degrees and wraps to 348.
  let sector = (r - g) / delta + 4
  if (max === r) sector = (g - b) / delta
  else if (max === g) sector = (b - r) / delta + 2
  return { h: (sector * 60 + 360) % 360, s, l }
}
