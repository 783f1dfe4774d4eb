let exiting = false

/** The reader calls this just before it navigates away, so that the next page arrives as from a book. */
export function markReaderExit(): void {
  exiting = true
}

/** Reads the mark and clears it. */
export function consumeReaderExit(): boolean {
  const was = exiting
  exiting = false
  return was
}
