/*
 * Bundles `wink-lemmatizer` in memory with the plugin under test, evaluates the bundle and checks
 * that it answers like the unbundled package.
 */
import { createRequire } from 'node:module'
import { build, type Rolldown } from 'vite'
import { expect, test } from 'vitest'
import { compactLexicon } from '../compactLexicon'

const require = createRequire(import.meta.url)

test('the bundled lemmatizer has compact tables and answers like the package', async () => {
  const [{ output }] = (await build({
    configFile: false,
    logLevel: 'silent',
    plugins: [compactLexicon()],
    build: {
      write: false,
      minify: false,
      lib: { entry: require.resolve('wink-lemmatizer'), formats: ['iife'], name: 'lemmatizer' },
    },
  })) as [Rolldown.RolldownOutput]
  expect(output[0].code.includes('words.zymurgy =')).toBe(false)

  // The `iife` format puts the library into a variable named by `lib.name`, so a return appended
  // to the code hands it out of the function.
  const bundled = new Function(`${output[0].code}; return lemmatizer`)()
  const words = Object.keys(require('wink-lexicon/src/wn-words.js'))
  // Plain objects inherit `constructor`, so a table lookup that ignores this would find a function
  // instead of no entry.
  const forms = [
    'went',
    'mice',
    'better',
    'hoping',
    'leaves',
    'nicest',
    'constructor',
    'zzzs',
    's',
  ].concat(words.map((word) => `${word}s`))
  const lemmasBy = (lemmatizer: Record<string, (form: string) => string>) =>
    ['verb', 'noun', 'adjective'].map((wordClass) => forms.map(lemmatizer[wordClass]!))
  expect(lemmasBy(bundled)).toEqual(lemmasBy(require('wink-lemmatizer')))
})
