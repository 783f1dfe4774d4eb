import type { Plugin } from 'vite'

const SHARED = [
  "default-src 'self' blob: data:",
  "style-src 'self' 'unsafe-inline' blob: data:",
  'img-src * blob: data:',
  'media-src * blob: data:',
  "font-src 'self' blob: data:",
  'connect-src * blob: data:',
  "frame-src 'self' blob:",
  "object-src 'none'",
  "base-uri 'self'",
]

/**
 * No page runs a script that is written into it. The reader page runs nothing but its own script
 * files, and every chapter it shows inherits that: a book may contain scripts. The app page also runs modules from object addresses and WebAssembly.
 */
const READER_SCRIPTS = "script-src 'self'"
const APP_SCRIPTS = "script-src 'self' blob: 'wasm-unsafe-eval'"

/** Writes the content security policy into the built pages; the development server stays laxer. */
export function pagePolicy(): Plugin {
  return {
    name: 'vantrel-page-policy',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(_html, { path }) {
        const scripts = path.endsWith('/index.html') ? APP_SCRIPTS : READER_SCRIPTS
        return [
          {
            tag: 'meta',
            attrs: {
              'http-equiv': 'Content-Security-Policy',
              content: [scripts, ...SHARED].join('; '),
            },
            injectTo: 'head-prepend',
          },
        ]
      },
    },
  }
}
