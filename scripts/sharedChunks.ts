import type { Rolldown } from 'vite'

/** All of the database is imported from this barrel, and the bundle keeps what is used of it. */
export const DATABASE_BARREL = /[\\/]src[\\/]db[\\/]database\.ts$/

/** The libraries of the main script, which every page has already. */
const MAIN_LIBRARIES = /[\\/]node_modules[\\/](react|scheduler|dexie|@capacitor)/

/** Small enough for the first tab that is opened, and enough to spare the next ones most requests. */
const MIN_USERS = 4

/**
 * What several screens share comes in one file. By default it becomes some two hundred, and a phone
 * spends more time on asking for them than on running them.
 */
export function sharedChunks(): Rolldown.CodeSplittingGroup[] {
  const answers = new Map<string, boolean>()

  /** Whether a module can't run without a library that most screens do without. */
  function needsLibrary(id: string, context: Rolldown.ChunkingContext): boolean {
    if (id.includes('node_modules')) return !MAIN_LIBRARIES.test(id)
    if (DATABASE_BARREL.test(id)) return false
    const known = answers.get(id)
    if (known !== undefined) return known
    // Ends the walk where modules import each other.
    answers.set(id, false)
    const imports = context.getModuleInfo(id)?.importedIds ?? []
    const answer = imports.some((imported) => needsLibrary(imported, context))
    answers.set(id, answer)
    return answer
  }

  return [
    { name: 'main', tags: ['$initial'], priority: 1 },
    {
      name: (id, context) => (needsLibrary(id, context) ? null : 'shared'),
      test: /[\\/]src[\\/]/,
      minShareCount: MIN_USERS,
    },
  ]
}
