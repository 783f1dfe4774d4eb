import { getVarLenFromEnd } from './variableNumbers'

/**
 * Makes the function that cuts off what the flags say stands behind the text of each record: entries
 * that end with their own size and, next to the text, the rest of a character the record cut in two.
 */
export function trailingEntryRemover(flags: number): (record: Uint8Array) => Uint8Array {
  const hasCharacterRest = flags & 1
  let sizedEntries = 0
  for (let rest = flags >>> 1; rest; rest >>>= 1) sizedEntries += rest & 1
  return (record) => {
    let end = record.length
    const drop = (count: number) => {
      end = Math.max(0, end - count)
    }
    for (let i = 0; i < sizedEntries; i++) drop(getVarLenFromEnd(record.subarray(0, end)))
    if (hasCharacterRest && end > 0) drop((record[end - 1]! & 3) + 1)
    return record.subarray(0, end)
  }
}
