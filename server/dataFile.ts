import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/** Writes a private file in one step, so that neither a crash nor a reader meets half of it. */
export function replaceFile(file: string, content: string | Uint8Array): void {
  const draft = `${file}.${process.pid}.new`
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(draft, content, { mode: 0o600 })
  renameSync(draft, file)
}

/**
 * Reads what `replaceFile` has written; undefined without a file. The error for a damaged one names
 * it and quotes nothing, since the content is private.
 */
export function readDataFile<Content>(
  file: string | undefined,
  isContent: (value: unknown) => value is Content,
): Content | undefined {
  if (!file || !existsSync(file)) return undefined
  try {
    const content: unknown = JSON.parse(readFileSync(file, 'utf8'))
    if (isContent(content)) return content
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error
  }
  throw new Error(`${file} is damaged: put a copy in its place, or move it away to start anew.`)
}
