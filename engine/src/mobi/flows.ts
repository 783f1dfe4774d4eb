import type { LoadRecord } from './records/huffcdic'
import { type Field, readNumber, readStructure } from './structure'

/** A stretch of the text: the first one is the book, the others are style sheets and drawings. */
export interface TextFlow {
  start: number
  end: number
}

const FDST_HEADER = {
  magic: [0, 4, 'text'],
  numEntries: [8, 4, 'number'],
} as const satisfies Record<string, Field>

const ENTRIES_START = 12

/** Reads the list of flows. Books of a single flow may have none. */
export async function readFlows(record: number, loadRecord: LoadRecord): Promise<TextFlow[]> {
  try {
    const bytes = await loadRecord(record)
    const { magic, numEntries } = readStructure(FDST_HEADER, bytes)
    if (magic !== 'FDST') throw new Error('Missing FDST record')
    const flows: TextFlow[] = []
    for (let i = 0; i < numEntries; i++) {
      const offset = ENTRIES_START + i * 8
      flows.push({ start: readNumber(bytes, offset), end: readNumber(bytes, offset + 4) })
    }
    return flows
  } catch {
    return []
  }
}
