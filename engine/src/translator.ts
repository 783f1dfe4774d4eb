import { hideSource, restoreSource } from './translator/sourceText'
import { TRANSLATION_CLASS, textElements } from './translator/textElements'
import { page } from './view/pageGlobals'

/** What is shown of a translated block: its source text, the translation, or both. */
export const TranslationMode = {
  OFF: 'off',
  TRANSLATION_ONLY: 'translation-only',
  ORIGINAL_ONLY: 'original-only',
  BILINGUAL: 'bilingual',
} as const

export type TranslationModeValue = (typeof TranslationMode)[keyof typeof TranslationMode]

Object.assign(page, { TranslationMode })

interface Translation {
  originalText: string
  translatedText: string
}

/** Translates the text of the loaded chapters block by block as it comes near the screen. */
export class Translator {
  /** The text blocks being watched. */
  readonly observedElements = new Set<Element>()
  #mode: TranslationModeValue = TranslationMode.OFF
  #translations = new WeakMap<Element, Translation>()
  #observer = this.#createObserver()

  getTranslationMode(): TranslationModeValue {
    return this.#mode
  }

  /** Waits for the blocks on screen when translation is being switched on. */
  async setTranslationMode(mode: string): Promise<void> {
    if (!isMode(mode)) {
      console.warn(`Invalid translation mode: ${mode}`)
      return
    }
    const previous = this.#mode
    this.#mode = mode
    if (previous === TranslationMode.OFF && mode !== previous) await this.#translateVisible()
    else if (mode !== previous) {
      for (const element of this.observedElements) this.#updateDisplay(element)
    }
    const annotations = Array.from(page.reader?.annotationsByValue?.values() ?? [])
    if (annotations.length) page.renderAnnotations?.(annotations)
  }

  observeDocument(doc: Document | null | undefined): void {
    if (!doc) {
      console.warn('No document provided to observeDocument')
      return
    }
    this.#forgetClosedDocuments()
    for (const element of textElements(doc.body ?? doc.documentElement)) {
      if (this.observedElements.has(element)) continue
      this.observedElements.add(element)
      this.#observer.observe(element)
    }
  }

  clearTranslations(): void {
    for (const element of this.observedElements) {
      for (const wrapper of element.querySelectorAll(`.${TRANSLATION_CLASS}`)) wrapper.remove()
      restoreSource(element)
    }
    this.#observer.disconnect()
    this.observedElements.clear()
    this.#translations = new WeakMap()
    this.#observer = this.#createObserver()
  }

  destroy(): void {
    this.clearTranslations()
    this.#observer.disconnect()
  }

  #createObserver(): IntersectionObserver {
    return new IntersectionObserver(
      (entries) => {
        for (const { isIntersecting, target } of entries) if (isIntersecting) this.#show(target)
      },
      { rootMargin: '1280px', threshold: 0 },
    )
  }

  /** A chapter that has left the page would otherwise stay in memory with all its blocks. */
  #forgetClosedDocuments(): void {
    for (const element of this.observedElements) {
      if (element.ownerDocument.defaultView) continue
      this.#observer.unobserve(element)
      this.observedElements.delete(element)
    }
  }

  async #translateVisible(): Promise<void> {
    const visible = Array.from(this.observedElements).filter((element) => {
      const { top, bottom } = element.getBoundingClientRect()
      return top < window.innerHeight && bottom > 0
    })
    await Promise.all(visible.map((element) => this.#show(element)))
  }

  /** Translates a block that has no translation yet, and shows it as the mode wants it. */
  async #show(element: Element): Promise<void> {
    if (this.#translations.has(element)) this.#updateDisplay(element)
    else if (this.#mode !== TranslationMode.OFF) await this.#translate(element)
  }

  async #translate(element: Element): Promise<void> {
    const translations = this.#translations
    try {
      // What an earlier failure left behind is not part of the text.
      element.querySelector(`.${TRANSLATION_CLASS}`)?.remove()
      restoreSource(element)
      const originalText = renderedText(element)
      if (!originalText) return
      const { text, failed } = await translate(originalText)
      if (translations !== this.#translations) return
      // Without a record the block is asked for again the next time it comes near.
      if (!failed) translations.set(element, { originalText, translatedText: text })
      this.#insert(element, text)
    } catch (error) {
      console.warn('Translation failed:', error)
    }
  }

  #insert(element: Element, translation: string): void {
    element.querySelector(`.${TRANSLATION_CLASS}`)?.remove()
    const wrapper = element.ownerDocument.createElement('span')
    wrapper.className = TRANSLATION_CLASS
    wrapper.setAttribute('data-translation-mark', '1')
    wrapper.style.marginTop = '0.2em'
    wrapper.textContent = translation
    element.append(wrapper)
    this.#updateDisplay(element)
  }

  #updateDisplay(element: Element): void {
    const wrapper = element.querySelector<HTMLElement>(`.${TRANSLATION_CLASS}`)
    if (!wrapper) return
    const mode = this.#mode
    if (mode === TranslationMode.TRANSLATION_ONLY) hideSource(element)
    else restoreSource(element)
    const shown = mode === TranslationMode.TRANSLATION_ONLY || mode === TranslationMode.BILINGUAL
    wrapper.style.display = shown ? 'block' : 'none'
  }
}

function isMode(mode: string): mode is TranslationModeValue {
  return (Object.values(TranslationMode) as string[]).includes(mode)
}

function renderedText(element: Element): string {
  // biome-ignore lint/performance/useDomNodeTextContent: hidden parts of the text stay out.
  return ((element as HTMLElement).innerText ?? element.textContent ?? '').trim()
}

/** A failure is shown in place of the translation. */
async function translate(text: string): Promise<{ text: string; failed: boolean }> {
  try {
    const answer = await page.hostBridge!.callHandler('translateText', text)
    if (answer) return { text: String(answer), failed: false }
    return { text: `Translation failed: ${text}`, failed: true }
  } catch (error) {
    console.error('Translation failed:', error)
    return { text: `Translation error: ${text}`, failed: true }
  }
}
