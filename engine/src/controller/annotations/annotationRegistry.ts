import type { Annotation } from '../../view'
import { openChapters, openViews, page } from '../page'
import { forgetAnnotation, storeAnnotation } from './annotationStore'

/**
 * The marks of one kind that the app has asked for, by CFI. A section that is shown later, or again,
 * gets its marks from the page's store of annotations.
 */
export class AnnotationRegistry {
  readonly #entries = new Map<string, { index: number; annotation: Annotation }>()
  readonly #failure: string

  /** Takes the text that opens a log line about a mark that cannot be drawn. */
  constructor(failure: string) {
    this.#failure = failure
  }

  /** Takes the place of an earlier mark with the same CFI; a CFI that names no section is skipped. */
  register(cfi: string, annotation: Annotation): void {
    const index = this.#sectionOf(cfi)
    if (index < 0) return
    this.unregister(cfi)
    this.#entries.set(cfi, { index, annotation })
    storeAnnotation(index, annotation)
    for (const view of openViews()) {
      view.addAnnotation(annotation).catch((error) => console.warn(this.#failure, cfi, error))
    }
  }

  unregister(cfi: string): void {
    const entry = this.#entries.get(cfi)
    if (!entry) return
    const { index, annotation } = entry
    this.#entries.delete(cfi)
    forgetAnnotation(index, annotation)
    for (const chapter of openChapters()) {
      if (chapter.index === index) chapter.overlayer?.remove(annotation.value)
    }
  }

  clear(): void {
    for (const cfi of [...this.#entries.keys()]) this.unregister(cfi)
  }

  #sectionOf(cfi: string): number {
    if (!cfi || !page.view) return -1
    try {
      return page.view.resolveCFI(cfi)?.index ?? -1
    } catch (error) {
      console.warn(this.#failure, cfi, error)
      return -1
    }
  }
}
