import type { FragmentPosition } from './kindleReferences'

/**
 * Links name bytes of the stored text, which a document does not have. So the first element behind the
 * place that carries a name is looked up in the text, and found in the document by that name.
 */
export class FragmentPlaces {
  /** Selectors by fragment and offset; empty until the fragment has been read. */
  readonly #selectors = new Map<number, Map<number, string | null | undefined>>()

  /** Notes a place to be looked up when its fragment is read next. */
  want({ fid, off }: FragmentPosition): void {
    const places = this.#selectors.get(fid)
    if (!places) this.#selectors.set(fid, new Map([[off, undefined]]))
    else if (!places.has(off)) places.set(off, undefined)
  }

  lookUp(fid: number, fragment: Uint8Array, decode: (bytes: Uint8Array) => string): void {
    for (const [off, known] of this.#selectors.get(fid) ?? []) {
      if (known !== undefined) continue
      this.#selectors.get(fid)!.set(off, firstSelector(decode(fragment.subarray(off))))
    }
  }

  /** Undefined while the fragment has not been read, null when no element there has a name. */
  selectorOf({ fid, off }: FragmentPosition): string | null | undefined {
    return this.#selectors.get(fid)?.get(off)
  }
}

function firstSelector(markup: string): string | null {
  const [, name, , value] = /\s(id|name|aid) *= *(['"])(.*?)\2/is.exec(markup) ?? []
  return name && value !== undefined ? `[${name}="${CSS.escape(value)}"]` : null
}
