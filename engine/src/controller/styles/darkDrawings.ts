import { page } from '../page'
import { brightness, brightnessOf, DARK_BELOW } from './brightness'
import { isDarkPage } from './imageDimming'
import { DARK_DRAWING_ATTRIBUTE } from './readingStyles'

/** Pictures are judged by a copy of so many pixels a side. */
const SAMPLE_SIZE = 32
/** A photograph with rounded corners covers more of its box than this. */
const MOST_COVERED = 0.9
const SHAPES = 'path, rect, circle, ellipse, line, polyline, polygon, text'

const examined = new WeakSet<Document>()

/**
 * Marks dark drawings without a ground, which a dark page gives the white paper they were made for.
 * Every picture must be decoded for it, so nothing is done until the page is dark.
 */
export async function markDarkDrawings(doc: Document): Promise<void> {
  if (!isDarkPage(page.style.backgroundColor) || examined.has(doc)) return
  examined.add(doc)
  const drawings = [...(doc.body?.querySelectorAll('svg') ?? [])].filter(isDrawnInDark)
  for (const drawing of drawings) drawing.setAttribute(DARK_DRAWING_ATTRIBUTE, '')
  for (const picture of doc.querySelectorAll('img')) {
    if (await isDarkWithoutGround(picture)) picture.setAttribute(DARK_DRAWING_ATTRIBUTE, '')
  }
}

function isDrawnInDark(svg: SVGSVGElement): boolean {
  if (svg.querySelector('image')) return false
  const inks = [...svg.querySelectorAll(SHAPES)].flatMap((shape) => {
    const { fill, stroke } = getComputedStyle(shape)
    return [fill, stroke].filter((paint) => paint !== 'none')
  })
  return inks.length > 0 && inks.every((ink) => brightnessOf(ink) < DARK_BELOW)
}

async function isDarkWithoutGround(picture: HTMLImageElement): Promise<boolean> {
  const pixels = await samplePixels(picture)
  if (!pixels) return false
  let covered = 0
  let light = 0
  for (let i = 0; i < pixels.length; i += 4) {
    const opacity = pixels[i + 3]! / 255
    covered += opacity
    light += opacity * brightness(pixels[i]!, pixels[i + 1]!, pixels[i + 2]!)
  }
  return covered < MOST_COVERED * SAMPLE_SIZE ** 2 && light / covered < DARK_BELOW
}

/** Nothing for a broken picture, and for one from the web, whose pixels the browser keeps to itself. */
async function samplePixels(picture: HTMLImageElement): Promise<Uint8ClampedArray | undefined> {
  try {
    await picture.decode()
    const canvas = document.createElement('canvas')
    canvas.width = canvas.height = SAMPLE_SIZE
    const context = canvas.getContext('2d', { willReadFrequently: true })!
    context.imageSmoothingQuality = 'medium'
    context.drawImage(picture, 0, 0, SAMPLE_SIZE, SAMPLE_SIZE)
    return context.getImageData(0, 0, SAMPLE_SIZE, SAMPLE_SIZE).data
  } catch {
    return undefined
  }
}
