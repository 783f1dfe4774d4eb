import { defineConfig } from 'vite'
import { engineEntries } from './scripts/engineModules.ts'
import { licenceNotices } from './scripts/licenceNotices.ts'
import { packedFiles } from './scripts/packedFiles.ts'
import { pagePolicy } from './scripts/pagePolicy.ts'

const licences = licenceNotices({
  preface: 'The reading engine is made with these packages.',
})

/** Builds the reading engine into the site as real module files under /tessary-js/src/. */
export default defineConfig({
  root: 'engine',
  base: './',
  plugins: [pagePolicy(), licences.notices, packedFiles()],
  build: {
    target: 'es2022',
    outDir: '../dist/tessary-js',
    emptyOutDir: true,
    sourcemap: true,
    modulePreload: {
      polyfill: false,
      // What a module asks for later needs nothing that the page does not have already.
      resolveDependencies: (_name, files, { hostType }) => (hostType === 'html' ? files : []),
    },
    rolldownOptions: {
      // Packing the built files takes longest, as it should.
      checks: { pluginTimings: false },
      input: engineEntries(),
      preserveEntrySignatures: 'strict',
      output: {
        // The page's own script may be kept for good; the modules are found by their names.
        entryFileNames: ({ name }) =>
          name === 'nuvik-reader' ? 'src/chunks/[name]-[hash].js' : 'src/[name].js',
        chunkFileNames: 'src/chunks/[name]-[hash].js',
        assetFileNames: 'assets/[name][extname]',
        // A page of forty small files opens a book half as fast as one of four. All that a book of
        // the app needs is among them, since the app loads them ahead of a lost network.
        codeSplitting: {
          groups: [
            { name: 'shared', test: /engine\/src\/(shared|protocol|epubcfi|sentence|search)\b/ },
            // Apart from the reader, because the app reads MOBI books without it.
            { name: 'formats', test: /engine\/src\/(mobi|txt)\// },
            {
              name: 'reader',
              test: /engine\/src\/(controller|hostPage\/(?!main)|marks|view|paginator|fixed-layout|epub)\b/,
            },
          ],
        },
      },
    },
  },
})
