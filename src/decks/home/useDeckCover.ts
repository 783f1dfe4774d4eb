import { useCallback } from 'react'
import { getAllShelfEntries } from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { useLoaded } from '../../ui/useLoaded'
import { deckCoverHue } from '../../utils/coverHue'
import { sampleCoverHue } from './sampleCoverHue'
import { useCoverImage } from './useCoverImage'

interface DeckCover {
  image: HTMLImageElement | null
  hue: number
  /** Neither picture nor hue will change any more. */
  settled: boolean
}

const HUE_WITHOUT_DECK = 210

/** The picture and hue of a deck, taken from the book of the same title, even a trashed one. */
export function useDeckCover(deckName: string | undefined): DeckCover {
  const shelf = useLiveStoreQuery(getAllShelfEntries, [], undefined)
  const books = shelf?.filter(({ title }) => title === deckName) ?? []
  const book = books.find(({ deletedAt }) => !deletedAt) ?? books[0]
  const url = book?.cover
  const key = `book:${book?.id}`
  const image = useCoverImage(url)
  const sample = useCallback(async () => (url ? sampleCoverHue(url, key) : null), [url, key])
  const { value: sampledHue } = useLoaded(sample, 'deckCover')
  return {
    image: image ?? null,
    hue: sampledHue ?? (deckName === undefined ? HUE_WITHOUT_DECK : deckCoverHue(deckName)),
    settled: shelf !== undefined && image !== undefined && (!url || sampledHue !== undefined),
  }
}
