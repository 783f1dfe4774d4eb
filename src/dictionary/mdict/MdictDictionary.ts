import { capitalize } from '../../utils/text/capitalize'
import type { MdictFile } from './format/MdictFile'
import { applyStyles, readStyleTable } from './format/styleTable'
import { classifyHeadwordScript } from './headwordScript'
import type { MdictEntry, MdictInfo, MdictResource } from './mdictProtocol'
import { mdictMimeType, resourceKeyForm } from './resourceNames'

const MDICT_LOOKUP_CACHE_MAX = 200
/** A record that only names another headword. */
const LINK_RECORD = /^\s*@@@LINK=(.*)/
const MOST_LINK_STEPS = 5

/** A dictionary with its resource file, as the worker holds it. */
export class MdictDictionary {
  readonly info: MdictInfo
  readonly #styles: ReturnType<typeof readStyleTable>
  readonly #entries = new Map<string, MdictEntry | null>()
  /** From a resource name's loose form to the key that it stands under. */
  readonly #resourceKeys = new Map<string, string>()

  constructor(
    name: string,
    private readonly mdx: MdictFile,
    private readonly mdd: MdictFile | null,
  ) {
    const resources = mdd?.keywords.map(({ text }) => text) ?? []
    for (const key of resources) {
      const form = resourceKeyForm(key)
      if (form && !this.#resourceKeys.has(form)) this.#resourceKeys.set(form, key)
    }
    const { attributes, encryption } = mdx.header
    this.#styles = readStyleTable(attributes.get('StyleSheet'))
    this.info = {
      name,
      title: attributes.get('Title') ?? '',
      wordCount: mdx.keywords.length,
      encrypted: encryption,
      encoding: attributes.get('Encoding') ?? '',
      compact: attributes.get('Compact') === 'Yes',
      hasResources: resources.length > 0,
      resources,
      headwordScript: classifyHeadwordScript(mdx.keywords.map(({ text }) => text)),
    }
  }

  /** Throws when the entry's block is damaged. */
  lookup(word: string): MdictEntry | null {
    const typed = word.trim()
    if (!typed) return null
    const cached = this.#entries.get(typed)
    if (cached !== undefined) return cached

    const key = typed.toLowerCase()
    const html = this.#definitionOf(typed)
    const entry = html ? { key, headword: key, html } : null
    if (this.#entries.size >= MDICT_LOOKUP_CACHE_MAX)
      this.#entries.delete(this.#entries.keys().next().value!)
    this.#entries.set(typed, entry)
    return entry
  }

  prefix(beginning: string, limit?: number): string[] {
    return this.mdx.prefix(beginning.toLowerCase()).filter(Boolean).slice(0, limit)
  }

  resource(name: string): MdictResource {
    const path = name.replace(/^[\\/]/, '')
    // Exact names first: "a-1.png" and "a1.png", or any two Chinese names, share one loose form.
    const exact = [`\\${path.replaceAll('/', '\\')}`, `\\${path}`, `/${path}`, path]
    for (const key of [...exact, this.#resourceKeys.get(resourceKeyForm(name))]) {
      const bytes = key && this.#resourceBytes(key)
      if (bytes) return { name, mime: mdictMimeType(key), bytes }
    }
    return { name, mime: mdictMimeType(name), bytes: null }
  }

  #definitionOf(word: string): string | null {
    const lower = word.toLowerCase()
    let html = this.#firstDefinition([lower, word, capitalize(lower)])
    for (let step = 0; html && step <= MOST_LINK_STEPS; step++) {
      const target = LINK_RECORD.exec(html)?.[1]?.trim()
      if (target === undefined) return applyStyles(html, this.#styles)
      html = this.#firstDefinition([target, target.toLowerCase(), capitalize(target)])
    }
    return null
  }

  #firstDefinition(spellings: string[]): string | null {
    for (const spelling of spellings) {
      const html = this.mdx.lookup(spelling)
      if (html) return html
    }
    return null
  }

  /** A copy, or the whole block would cross to the page. A damaged picture doesn't fail its entry. */
  #resourceBytes(key: string): Uint8Array<ArrayBuffer> | undefined {
    try {
      return this.mdd?.locate(key)?.slice()
    } catch {
      return undefined
    }
  }
}
