/** Darker ink can hardly be seen on a dark page. */
export const DARK_BELOW = 100

/** From 0 to 255. */
export function brightness(red: number, green: number, blue: number): number {
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** Of a computed colour; NaN for one that lets the page shine through. */
export function brightnessOf(color: string): number {
  const [, red, green, blue] = /^rgb\((\d+), (\d+), (\d+)\)$/.exec(color) ?? []
  return brightness(Number(red), Number(green), Number(blue))
}
