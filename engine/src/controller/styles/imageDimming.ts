import { brightness } from './brightness'

const IMG_DIM_DARK = 0.8
const IMG_DIM_SEPIA = 0.92

/** Sepia and white are too alike in brightness to be told apart by it. */
const IMG_DIM_BY_BG = new Map<string, number | null>([
  ['#1a1a1a', IMG_DIM_DARK],
  ['#f4ecd8', IMG_DIM_SEPIA],
  ['#ffffff', null],
])
const DARK_BELOW = 0.25

export function isDarkPage(backgroundColor: unknown): boolean {
  return getImgDim(backgroundColor) === IMG_DIM_DARK
}

/** How bright pictures stay on a page of this colour; null leaves them as they are. */
export function getImgDim(backgroundColor: unknown): number | null {
  if (typeof backgroundColor !== 'string' || !backgroundColor.startsWith('#')) return null
  let digits = backgroundColor.slice(1, 7).toLowerCase()
  if (!/^([\da-f]{3}){1,2}$/.test(digits)) return null
  if (digits.length === 3) digits = digits.replace(/./g, '$&$&')
  const exact = IMG_DIM_BY_BG.get(`#${digits}`)
  if (exact !== undefined) return exact
  const [red = 0, green = 0, blue = 0] = [0, 2, 4].map((at) =>
    Number.parseInt(digits.slice(at, at + 2), 16),
  )
  return brightness(red, green, blue) / 255 < DARK_BELOW ? IMG_DIM_DARK : null
}
