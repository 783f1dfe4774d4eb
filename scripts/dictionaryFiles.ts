import { cpSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Plugin } from 'vite'
import { DICTIONARY_FOLDER, prepareDictionaries } from './prepare.mjs'

/**
 * Sees to it that /dictionaries/ is there. The development server serves the folder like any other
 * of the project; a built site gets a copy.
 */
export function dictionaryFiles(): Plugin {
  return {
    name: 'vantrel-dictionary-files',
    configResolved: prepareDictionaries,
    writeBundle({ dir = 'dist' }) {
      cpSync(DICTIONARY_FOLDER, join(dir, 'dictionaries'), {
        recursive: true,
        filter: (file) => !basename(file).startsWith('.'),
      })
    },
  }
}
