import { fake } from './fakeSpine'
import { isCfiRange } from './model'
import { parse } from './parse'
import { buildRange } from './range'
import { joinIndir } from './wrapping'
import { cfiToString } from './write'

/** A bookmark position that names the spine item and the place inside it in one level. */
export function fromCalibrePos(position: string): string {
  const parsed = parse(position)
  if (isCfiRange(parsed)) throw new Error('A bookmark position cannot be a range')
  const [item, , ...inner] = parsed[0] ?? []
  if (!item) throw new Error('A bookmark position names no section')
  return cfiToString([[{ index: 6 }, item], inner])
}

interface CalibreHighlight {
  spine_index: number
  start_cfi: string
  end_cfi: string
}

/** A highlight whose two ends both begin with a "/2" step for the document itself. */
export function fromCalibreHighlight(highlight: CalibreHighlight): string {
  const section = fake.fromIndex(highlight.spine_index)
  return buildRange(
    joinIndir(section, highlight.start_cfi.slice(2)),
    joinIndir(section, highlight.end_cfi.slice(2)),
  )
}
