import type { ApkgNotetype } from './packCollection'

interface RenderedCard {
  front: string
  back: string
  css: string
}

type FieldValues = ReadonlyMap<string, string>

interface OpenSection {
  tag: string
  name: string
  shown: boolean
  /** The text collected before the section opened. */
  before: string
}

const SECTION_TAG = /\{\{([#^~/])([^}]*)\}\}/g
const FIELD_TAG = /\{\{\{([^}]*)\}\}\}|\{\{([^}]*)\}\}/g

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
  const template = notetype.templates[ord]
  if (!template?.q_format || !template.a_format) {
    console.warn(`[importApkg] No template for ord ${ord}, using fallback`)
    return renderFallback(fields, notetype.css)
  }
  const values = new Map(notetype.fields.map((name, at) => [name, fields[at] ?? '']))
  const front = renderTemplate(template.q_format, values)
  const back = renderTemplate(template.a_format, values.set('FrontSide', front))
  return { front: front.trim(), back: back.trim(), css: notetype.css }
}

/** Values go in once and are never scanned for tags: a cloze field is full of double braces. */
function renderTemplate(template: string, values: FieldValues): string {
  return renderTemplateSections(template, values).replace(
    FIELD_TAG,
    (_, plain: string | undefined, filtered: string) => {
      const name = plain ?? filtered.slice(filtered.lastIndexOf(':') + 1)
      return values.get(name.trim()) ?? ''
    },
  )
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

function renderFallback([first = '', ...others]: string[], css: string): RenderedCard {
  return { front: first.trim(), back: others.join('<br>').trim(), css }
}
