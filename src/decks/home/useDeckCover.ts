import { useEffect, useState } from 'react'
import { getAllShelfEntries } from '../../db/database'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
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

  const [sampled, setSampled] = useState<{ key: string; hue: number | null }>()
  useEffect(() => {
    if (!url) return
    let isCurrent = true
    sampleCoverHue(url, key).then((hue) => isCurrent && setSampled({ key, hue }))
    return () => {
      isCurrent = false
    }
  }, [url, key])

  const sample = sampled?.key === key ? sampled : undefined
  return {
    image: image ?? null,
    hue: sample?.hue ?? (deckName === undefined ? HUE_WITHOUT_DECK : deckCoverHue(deckName)),
    settled: shelf !== undefined && image !== undefined && (!url || sample !== undefined),
  }
}
