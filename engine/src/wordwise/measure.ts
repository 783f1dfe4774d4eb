/** Size of a gloss, by the size of its word. */
export const GLOSS_EM_RATIO = 0.58
/** Gap between a gloss and the ink of its word, by the size of the gloss. */
export const GLOSS_GAP_RATIO = 0.06

/** Letters that reach as high as the letters of a line usually do. */
const INK_REF = 'bdfhklBDFH'

/** In px of the document's viewport. */
export interface GlossBox {
  top: number
  bottom: number
  left: number
  right: number
}

export interface GlossMeasure {
  wordTop: number
  glossPx: number
  /** How far the ink of the line begins below the word's box. */
  dy: number
  box: GlossBox
}

/** Where the gloss of a word would stand; nothing for a word that is not laid out. */
export function measureGloss(element: Element, gloss: string): GlossMeasure | undefined {
  // A word broken over two lines is glossed where it begins.
  const word = element.getClientRects()[0]
  const style = element.ownerDocument.defaultView?.getComputedStyle(element)
  const fontSize = Number.parseFloat(style?.fontSize ?? '')
  if (!word || !style || !fontSize) return undefined
  const glossPx = fontSize * GLOSS_EM_RATIO
  const dy = inkOffset(element.ownerDocument, style, fontSize)
  const bottom = word.top + dy - glossPx * GLOSS_GAP_RATIO
  const middle = word.left + word.width / 2
  const halfWidth = ([...gloss].length * glossPx) / 2
  return {
    wordTop: word.top,
    glossPx,
    dy,
    box: {
      top: bottom - glossPx,
      bottom,
      left: middle - halfWidth,
      right: middle + halfWidth,
    },
  }
}

interface FontCache {
  /** Made in the document itself, because only there its fonts are known. */
  context: CanvasRenderingContext2D | null
  offsets: Map<string, number>
}

const fontCaches = new WeakMap<Document, FontCache>()

function inkOffset(doc: Document, style: CSSStyleDeclaration, fontSize: number): number {
  const font = canvasFont(style)
  if (!font) return 0
  const cache = fontCaches.get(doc) ?? { context: makeContext(doc), offsets: new Map() }
  fontCaches.set(doc, cache)
  const known = cache.offsets.get(font)
  if (known !== undefined) return known
  const offset = cache.context ? measureInk(cache.context, font, fontSize) : 0
  // Until a font has loaded, another one is measured in its place.
  if (doc.fonts?.status !== 'loading') cache.offsets.set(font, offset)
  return offset
}

function canvasFont({ font, fontStyle, fontWeight, fontSize, fontFamily }: CSSStyleDeclaration) {
  if (font) return font
  if (!fontSize || !fontFamily) return ''
  return [fontStyle || 'normal', fontWeight || '400', fontSize, fontFamily].join(' ')
}

function makeContext(doc: Document): CanvasRenderingContext2D | null {
  try {
    return doc.createElement('canvas').getContext('2d')
  } catch {
    return null
  }
}

function measureInk(context: CanvasRenderingContext2D, font: string, fontSize: number): number {
  context.font = font
  // A font text that is not understood leaves the one before in place.
  if (!context.font.includes(`${fontSize}px`)) return 0
  const { fontBoundingBoxAscent, actualBoundingBoxAscent } = context.measureText(INK_REF)
  const offset = Math.round((fontBoundingBoxAscent - actualBoundingBoxAscent) * 100) / 100
  return Number.isFinite(offset) ? Math.max(0, offset) : 0
}
