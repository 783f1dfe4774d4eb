import type { ReaderStyle } from '../../protocol'
import { cssString } from '../../shared/markup/cssString'
import { getImgDim, isDarkPage } from './imageDimming'

/** Sets quotations apart, whatever the reading font is. */
const QUOTE_FONT = {
  fontName: 'EB Garamond',
  fontPath: '/fonts/EBGaramond-Regular.woff2',
  fontPathItalic: '/fonts/EBGaramond-Italic.woff2',
}

/**
 * Classes and attributes of chapters that the style sheet has rules for; `styleClasses.ts` and
 * others set them.
 */
export const COVER_ATTRIBUTE = 'data-nuvik-cover'
export const CENTER_CLASS = 'orv-text-center'
export const INITIAL_CLASS = 'nuvik-initial'
export const TEXT_PICTURE_CLASS = 'has-text-siblings'
export const BLACK_TEXT_CLASS = 'nuvik-black-text'
export const DARK_TEXT_CLASS = 'nuvik-dark-text'
export const LIGHT_BOX_CLASS = 'nuvik-light-box'
export const DARK_DRAWING_ATTRIBUTE = 'data-nuvik-dark-drawing'

const MONOSPACE = "'Consolas', 'Monaco', 'Courier New', monospace"
const HEADING_SIZES = [2, 1.5, 1.17, 1, 0.83, 0.67]
/** Long words of a heading still fit on the lines of a phone, whatever size the reader has chosen. */
const LARGEST_HEADING = '11 * var(--nuvik-vw, 1vw)'

/**
 * A div that holds nothing but text is a paragraph too. Every tag has its selector, here and below: a
 * list in `:is` would be tried on each of the thousands of coloured words in a chapter.
 */
const TEXT_TAGS = [
  'p',
  'li',
  'dd',
  'font',
  'div:where(:not(:has(:not(b, a, em, i, strong, u, span))))',
]
// The condition adds no weight, so that a book's own classes still win where they may.
const TEXT_BLOCKS = TEXT_TAGS.map((tag) => `${tag}:where(:not(blockquote, blockquote *))`).join()
const UNCENTRED_BLOCKS = TEXT_TAGS.map(
  (tag) => `${tag}:where(:not(blockquote *, .${CENTER_CLASS}))`,
).join()

const INLINE_TAGS = ['a', 'b', 'small', 'span', 'strong', 'sup']

/** A paragraph with nothing but a picture in it, alone, in a span or behind a link. */
const LONE_PICTURE = `img:only-child:not(.${TEXT_PICTURE_CLASS})`
const PICTURE_BLOCKS = ['p', 'div'].flatMap((tag) => [
  `${tag}:has(> ${LONE_PICTURE})`,
  `${tag}:has(> span:only-child > ${LONE_PICTURE})`,
  `${tag}:has(> a:first-child + img:last-child:not(.${TEXT_PICTURE_CLASS}))`,
])

type Declarations = Record<string, string | number | null | undefined>

/** The style sheet of the reading styles; the same style gives the same text. */
export function getCSS(style: Partial<ReaderStyle>): string {
  const { fontColor, textIndent, spacing, fontWeight, selectionHighlight } = style
  const size = em(style.fontSize)
  const family = familyOf(style.fontName)
  const dim = getImgDim(style.backgroundColor)
  /** Declarations that apply only while the book's own styles are off. */
  const unlessBookStyles = (declarations: Declarations) => (style.useBookStyles ? {} : declarations)
  const breakable = {
    'break-inside': 'auto',
    'page-break-inside': 'auto',
    '-webkit-column-break-inside': 'auto',
  }
  const hyphens = style.hyphenate ? 'auto' : 'manual'

  const rules = [
    rule(
      'html',
      {
        'writing-mode': style.writingMode === 'auto' ? null : style.writingMode,
        color: fontColor,
        background: 'none',
        'background-color': style.backgroundImage ? 'transparent' : style.backgroundColor,
      },
      {
        ...unlessBookStyles({ 'letter-spacing': em(style.letterSpacing), 'font-size': size }),
        orphans: 1,
        widows: 1,
        '-webkit-touch-callout': 'none',
      },
    ),
    rule('body', { background: 'none' }, { padding: 0, '-webkit-touch-callout': 'none' }),
    rule('body > div:only-of-type, body > div:only-of-type > div:only-of-type', {
      overflow: 'visible',
    }),
    rule('img, svg, video', {
      'max-width': '100%',
      'object-fit': 'contain',
      'break-inside': 'avoid',
      'box-sizing': 'border-box',
      'font-size': 'initial',
    }),
    rule(`:is(img, svg):not([${COVER_ATTRIBUTE}])`, { filter: dim && `brightness(${dim})` }),
    rule('a:link', { color: 'rgb(167, 96, 52)' }),
    rule('a > img', { 'font-size': size }),
    rule('html, body, body *', { 'font-family': family }),
    rule('h1, h2, h3, h4, h5, h6', {
      'break-inside': 'avoid',
      'break-after': 'avoid',
      // A break for printed pages has no effect here but to part a heading from the one above it.
      'break-before': 'auto',
    }),
    ...HEADING_SIZES.map((base, level) =>
      rule(
        `h${level + 1}`,
        unlessBookStyles({
          'font-size': `min(${em(base * (style.headingFontSize ?? 1))}, ${LARGEST_HEADING})`,
          'line-height': spacing,
        }),
      ),
    ),
    rule(`.${BLACK_TEXT_CLASS}`, unlessBookStyles({ color: fontColor })),
    ...(isDarkPage(style.backgroundColor)
      ? [
          rule(`[${DARK_DRAWING_ATTRIBUTE}]`, { 'background-color': 'white' }),
          rule(`.${DARK_TEXT_CLASS}`, unlessBookStyles({ color: fontColor })),
          rule(
            `.${LIGHT_BOX_CLASS}`,
            unlessBookStyles({ 'background-color': 'rgba(128, 128, 128, 0.15)' }),
          ),
        ]
      : []),
    rule(
      TEXT_BLOCKS,
      {
        color: fontColor,
        // WebKit breaks `pretty` lines anew, and differently, as soon as a word in them is marked.
        'text-wrap-style': 'auto',
        ...unlessBookStyles({
          'line-height': spacing,
          'font-weight': fontWeight,
          'margin-block': em(half(style.paragraphSpacing)),
          'text-indent': textIndent !== undefined && textIndent >= 0 ? em(textIndent) : null,
        }),
      },
      {
        '-webkit-hyphens': hyphens,
        hyphens,
        '-webkit-hyphenate-limit-before': 3,
        '-webkit-hyphenate-limit-after': 2,
        '-webkit-hyphenate-limit-lines': 2,
        'hyphenate-limit-chars': 'auto 3 2',
        'hyphenate-limit-lines': 2,
        'hanging-punctuation': 'allow-end last',
        widows: 2,
      },
    ),
    rule(UNCENTRED_BLOCKS, {}, unlessBookStyles({ 'text-align': alignmentOf(style) })),
    // A number in a box of its own inherits the indent, and would be broken in two by it.
    rule(
      INLINE_TAGS.map((tag) => `:where(${tag})`).join(),
      {},
      unlessBookStyles({ 'text-indent': 0 }),
    ),
    rule(['blockquote', ...TEXT_TAGS.map((tag) => `blockquote ${tag}`)].join(), {
      'text-indent': 0,
    }),
    rule(':where(blockquote)', {}, unlessBookStyles({ 'text-align': 'initial' })),
    // The quotation alone: margins on the words in it would tear its lines apart.
    rule('blockquote', { 'margin-inline': '1.5em' }),
    // Converted books nest them to indent; a small share of what is left never uses up the line.
    rule('blockquote blockquote', { 'margin-inline': '4% 0' }),
    rule(
      'blockquote, blockquote *',
      unlessBookStyles({
        'font-family': `${cssString(QUOTE_FONT.fontName)}, Georgia, "Times New Roman", serif`,
      }),
    ),
    rule(
      `.${CENTER_CLASS}, .${INITIAL_CLASS}, [align="center"], [style*="text-align: center"], [style*="text-align:center"]`,
      { 'text-indent': 0 },
    ),
    // A drop capital that has no room at a page's foot would go to the next page without its lines.
    rule(`.${INITIAL_CLASS}`, { orphans: 3 }),
    rule(
      `${PICTURE_BLOCKS}, ${['p', 'div'].map((tag) => `${tag}:has(> img:not(.${TEXT_PICTURE_CLASS}))`)}`,
      {
        'text-indent': 'initial',
        'font-size': 'initial',
        height: 'initial',
        width: 'initial',
      },
    ),
    rule(`${PICTURE_BLOCKS}`, { 'text-align': 'center' }),
    rule(`:is(p, div) > ${LONE_PICTURE}, :is(p, div) > span:only-child > ${LONE_PICTURE}`, {
      'margin-inline': 'auto',
    }),
    rule(':is(li, ol, ul) > p', { 'text-indent': 0 }),
    ...['left', 'right', 'center', 'justify'].map((side) =>
      rule(`[align="${side}"]`, {}, { 'text-align': side }),
    ),
    rule('pre', {
      'white-space': 'pre-wrap',
      background: 'rgba(128, 128, 128, 0.1)',
      'border-radius': '6px',
      padding: '1em',
      overflow: 'visible',
      'font-size': '0.9em',
      'line-height': 1.5,
      margin: '0.5em 0',
      ...breakable,
      display: 'block',
      'max-height': 'none',
      height: 'auto',
    }),
    rule('pre code', {
      display: 'block',
      ...breakable,
      overflow: 'visible',
      'max-height': 'none',
      height: 'auto',
      'white-space': 'pre-wrap',
    }),
    rule('code', {
      'font-size': '0.9em',
      background: 'rgba(128, 128, 128, 0.15)',
      padding: '0.2em 0.4em',
      'border-radius': '3px',
    }),
    rule('pre > code', {
      background: 'transparent',
      padding: 0,
      'border-radius': 0,
      'font-size': '1em',
    }),
    // Also the coloured words inside, or they would stand in the reading font.
    rule('pre, pre *, code, code *', { 'font-family': MONOSPACE }),
    rule(
      ['endnote', 'footnote', 'note', 'rearnote']
        .map((type) => `aside[epub|type~="${type}"]`)
        .join(', '),
      {},
      { display: 'none' },
    ),
    // Apart, because a browser drops the whole rule for a name that it does not know.
    ...['::selection', '::-moz-selection'].map((selection) =>
      rule(selection, {
        background: selectionHighlight ?? 'rgba(212, 167, 44, 0.45)',
        color: 'inherit',
      }),
    ),
    style.customCSSEnabled && style.customCSS,
  ]
  return ['@namespace epub "http://www.idpf.org/2007/ops";', ...rules].filter(Boolean).join('\n')
}

/** The font faces, apart from the rest so that a new colour loads no font again. */
export function getFontCSS(style: Partial<ReaderStyle>): string {
  return [...facesOf(style), ...facesOf(QUOTE_FONT)]
    .map(
      ({ name, url, style }) => `@font-face {
  font-family: ${cssString(name)};
  src: url(${cssString(url)});
  font-style: ${style};
  font-display: swap;
}`,
    )
    .join('\n')
}

export interface FontFile {
  name: string
  url: string
  style: 'normal' | 'italic'
}

/** The files of the reading font; none for a font of the book or of the system. */
export function facesOf({
  fontName,
  fontPath,
  fontPathItalic,
}: Pick<Partial<ReaderStyle>, 'fontName' | 'fontPath' | 'fontPathItalic'>): FontFile[] {
  if (!fontName || !fontPath) return []
  const regular = { name: fontName, url: resolveFontUrl(fontPath), style: 'normal' } as const
  if (!fontPathItalic) return [regular]
  // With a face of its own, emphasis shows true italics instead of slanted letters.
  return [regular, { ...regular, url: resolveFontUrl(fontPathItalic), style: 'italic' }]
}

/** Chapters have object URLs, from which a relative font URL would lead nowhere. */
function resolveFontUrl(path: string): string {
  return new URL(path, document.baseURI).href
}

function rule(selector: string, important: Declarations, normal: Declarations = {}): string {
  const lines = [...declare(important, ' !important'), ...declare(normal, '')]
  return lines.length ? `${selector} { ${lines.join('; ')} }` : ''
}

function declare(declarations: Declarations, priority: string): string[] {
  return Object.entries(declarations).flatMap(([property, value]) =>
    value === undefined || value === null ? [] : `${property}: ${value}${priority}`,
  )
}

function em(value: number | undefined): string | undefined {
  return value === undefined ? undefined : `${value}em`
}

function half(value: number | undefined): number | undefined {
  return value === undefined ? undefined : value / 2
}

function familyOf(fontName: string | undefined): string | null {
  if (!fontName || fontName === 'book') return null
  return fontName === 'system' ? 'system-ui' : cssString(fontName)
}

function alignmentOf({ textAlign, justify }: Partial<ReaderStyle>): string | undefined {
  const alignment = textAlign === 'auto' ? (justify ? 'justify' : 'start') : textAlign
  // The renderer knows where lines are too short for it.
  return alignment === 'justify' ? 'var(--nuvik-justify, justify)' : alignment
}
