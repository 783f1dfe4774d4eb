import { escapeHtml } from '../../utils/markup/escapeHtml'
import type { ApkgNotetype } from './packCollection'
import type { CardTemplate } from './protobuf'

interface RenderedCard {
  front: string
  back: string
  css: string
  /** The values of the fields that stand openly on the front, in their order there. */
  shownFields: string[]
}

interface Side {
  html: string
  shownFields: string[]
}

type FieldValues = ReadonlyMap<string, string>

interface OpenSection {
  tag: string
  name: string
  shown: boolean
  /** The text collected before the section opened. */
  before: string
}

/** Bounds the search for an end that is missing. */
const SECTION_TAG = /\{\{([#^~/])([^}]{0,500})\}\}/g
const FIELD_TAG = /\{\{\{([^}]{0,500})\}\}\}|\{\{([^}]{0,500})\}\}/g
const GAP_FIELD = /\{\{[^}]{0,500}\bcloze:/

/** Room for a picture that is written into the text; a short template can multiply a long field. */
const LONGEST_SIDE = 4 * 1024 * 1024

/** The two sides of a note's card; without a usable template, its first field and the others. */
export function renderApkgCard(
  notetype: ApkgNotetype | undefined,
  fields: string[],
  ord: number,
): RenderedCard {
  if (!notetype) {
    console.warn('[importApkg] No notetype info, using fallback')
    return renderFallback(fields, '')
  }
  const template = templateOf(notetype, ord)
  if (!template?.q_format || !template.a_format) {
    console.warn(`[importApkg] No template for ord ${ord}, using fallback`)
    return renderFallback(fields, notetype.css)
  }
  const values = new Map(notetype.fields.map((name, at) => [name, fields[at] ?? '']))
  const front = renderTemplate(template.q_format, values, 'front')
  const back = renderTemplate(template.a_format, values.set('FrontSide', front.html), 'back')
  const { css } = notetype
  return { front: front.html.trim(), back: back.html.trim(), css, shownFields: front.shownFields }
}

/** A text with gaps has a card for each of them, but only one template. */
function templateOf({ templates }: ApkgNotetype, ord: number): CardTemplate | undefined {
  const [first] = templates
  return templates[ord] ?? (first && GAP_FIELD.test(first.q_format) ? first : undefined)
}

/** Values go in once and are never scanned for tags: a text with gaps is full of double braces. */
function renderTemplate(template: string, values: FieldValues, side: 'front' | 'back'): Side {
  const shownFields: string[] = []
  let { length } = template
  const html = renderTemplateSections(template, values).replace(
    FIELD_TAG,
    (_, plain: string | undefined, filtered: string) => {
      const filters = (plain === undefined ? filtered.split(':') : [plain]).map((part) =>
        part.trim(),
      )
      const name = filters.pop()!
      const value = values.get(name) ?? ''
      // A field to be typed in, and one that is only read aloud.
      if (side === 'front' && filters.includes('type')) return ''
      if (filters.some((filter) => /^tts\b/.test(filter))) return ''
      length += value.length
      checkLength(length)
      if (filters.includes('hint')) return value.trim() && hideHint(name, value)
      shownFields.push(value)
      return value
    },
  )
  return { html, shownFields }
}

/** The browser opens it at a tap. */
function hideHint(name: string, value: string): string {
  return `<details class="hint"><summary>${escapeHtml(name)}</summary>${value}</details>`
}

function checkLength(length: number): void {
  if (length > LONGEST_SIDE) throw new Error('卡包中有卡片的内容过长')
}

/** Keeps or drops each section by its field; tags without a partner stay as they are. */
function renderTemplateSections(template: string, values: FieldValues): string {
  const open: OpenSection[] = []
  let text = ''
  let position = 0
  for (const { 0: tag, 1: sign, 2: spacedName, index } of template.matchAll(SECTION_TAG)) {
    text += template.slice(position, index)
    position = index + tag.length
    const name = spacedName!.trim()
    if (sign !== '/') {
      const isFilled = Boolean(values.get(name)?.trim())
      open.push({ tag, name, shown: isFilled === (sign === '#'), before: text })
      text = ''
    } else if (open.at(-1)?.name === name) {
      const { before, shown } = open.pop()!
      text = shown ? before + text : before
    } else {
      text += tag
    }
  }
  return open.map(({ before, tag }) => before + tag).join('') + text + template.slice(position)
}

function renderFallback(fields: string[], css: string): RenderedCard {
  const [first = '', ...others] = fields
  const back = others.join('<br>')
  checkLength(first.length + back.length)
  return { front: first.trim(), back: back.trim(), css, shownFields: [first] }
}
