/** Returns the URL to write in place of a reference. */
export type LoadReference = (reference: string) => Promise<string>

// URLs in url(...), and those of imports written as plain strings.
const REFERENCES =
  /url\((?:\s*"([^"\n]*)"\s*|\s*'([^'\n]*)'\s*|([^()]*))\)|(@import)\s*(?:"([^"\n]*)"|'([^'\n]*)')/gi

/**
 * Points a style sheet's references to loaded resources and turns its sizes into relative ones, except
 * for pages and drawings of a fixed size, where everything must stay in its place.
 */
export async function replaceCSS(
  css: string,
  load: LoadReference,
  { keepSizes = false } = {},
): Promise<string> {
  const adapt = (text: string) => {
    const plain = text.replace(/(^|[{\s;])-epub-/gi, '$1')
    return keepSizes ? plain : adaptSizes(plain)
  }
  let result = ''
  let end = 0
  for (const match of css.matchAll(REFERENCES)) {
    const [whole, double, single, bare, atImport, importDouble, importSingle] = match
    const reference = double ?? single ?? bare?.trim() ?? importDouble ?? importSingle ?? ''
    const url = `"${(await load(reference)).replaceAll('"', '%22')}"`
    result += adapt(css.slice(end, match.index))
    result += atImport ? `${atImport} ${url}` : `url(${url})`
    end = match.index + whole.length
  }
  return result + adapt(css.slice(end))
}

const KEYWORD_SIZES = new Map([
  ['xx-small', 9],
  ['x-small', 10],
  ['small', 13],
  ['medium', 16],
  ['large', 18],
  ['x-large', 24],
  ['xx-large', 32],
  ['xxx-large', 48],
])
const FONT_SIZE_KEYWORD = new RegExp(
  `font-size\\s*:\\s*(${[...KEYWORD_SIZES.keys()].join('|')})\\s*([;!])`,
  'gi',
)
const ROOT_FONT_SIZE = 16

/**
 * Fixed sizes would ignore the reader's font setting. They count from the root, whose size the reader
 * sets: in a box with large type of its own they would grow a second time.
 */
function adaptSizes(css: string): string {
  return (
    css
      .replace(
        FONT_SIZE_KEYWORD,
        (_, keyword: string, next) =>
          `font-size: ${relative(KEYWORD_SIZES.get(keyword.toLowerCase())!)}${next}`,
      )
      // Takes every number whole, with a unit or not: a search for units alone starts at every digit.
      .replace(/(\d*\.?\d+)(px)?/g, (number, value, unit) =>
        unit ? relative(Number(value)) : number,
      )
  )
}

function relative(pixels: number): string {
  return `${pixels / ROOT_FONT_SIZE}rem`
}
