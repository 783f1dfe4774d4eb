import { cpSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Plugin } from 'vite'
import { packFolder } from './packedFiles.ts'
import { DICTIONARY_FOLDER, prepareDictionaries } from './prepare.mjs'

/**
 * Sees to it that /dictionaries/ is there. The development server serves the folder like any other
 * of the project; a built site gets a copy.
 */
export function dictionaryFiles(): Plugin {
  return {
    name: 'vantrel-dictionary-files',
    configResolved: prepareDictionaries,
    async writeBundle({ dir = 'dist' }) {
      // Packed here and not in the copy: it takes seconds, and this folder outlives the build.
      await packFolder(DICTIONARY_FOLDER)
      cpSync(DICTIONARY_FOLDER, join(dir, 'dictionaries'), {
        recursive: true,
        // The server knows by them that a browser has the word lists of an earlier build.
        preserveTimestamps: true,
        filter: (file) => !basename(file).startsWith('.'),
      })
    },
  }
}
