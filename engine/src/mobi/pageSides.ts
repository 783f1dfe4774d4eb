import type { PageSide } from '../shared/book'
import { getPageSpread } from '../shared/pageSpread'

const HEADER_LENGTH = 16

/** Reads the sides that pages of a fixed layout ask for, by file number, from the book's resource list. */
export function readPageSides(
  record: Uint8Array,
  decode: (bytes: Uint8Array) => string,
): Map<number, PageSide | undefined> {
  const text = decode(record.subarray(HEADER_LENGTH)).replaceAll('\0', '')
  const start = text.indexOf('?>')
  if (start < 0) return new Map()
  const markup = `<package>${text.slice(start)}</package>`
  const doc = new DOMParser().parseFromString(markup, 'application/xml')
  if (doc.querySelector('parsererror')) return new Map()
  return new Map(
    [...doc.querySelectorAll('spine > itemref')].map((item) => [
      Number.parseInt(item.getAttribute('skelid') ?? '', 10),
      getPageSpread(item.getAttribute('properties')?.split(' ')),
    ]),
  )
}
