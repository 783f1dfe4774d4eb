import type { PageSide } from './book'

const SIDES = new Map<string, PageSide>([
  ['page-spread-left', 'left'],
  ['rendition:page-spread-left', 'left'],
  ['page-spread-right', 'right'],
  ['rendition:page-spread-right', 'right'],
  ['rendition:page-spread-center', 'center'],
])

/** The side of a spread that the properties of a spine entry ask for; the first such word counts. */
export function getPageSpread(properties: readonly string[] | undefined): PageSide | undefined {
  return properties?.map((property) => SIDES.get(property)).find(Boolean)
}
