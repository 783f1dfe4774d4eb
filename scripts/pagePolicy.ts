import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { HtmlTagDescriptor, Plugin } from 'vite'

const SHARED = [
  "default-src 'self' blob: data:",
  "style-src 'self' 'unsafe-inline' blob: data:",
  'img-src * blob: data:',
  'media-src * blob: data:',
  'connect-src * blob: data:',
  "frame-src 'self' blob:",
  "object-src 'none'",
  "base-uri 'self'",
]

/**
 * The reader page runs nothing but its own script files, and every chapter it shows inherits that:
 * a book may contain scripts. The app page also runs modules from object URLs, WebAssembly, and
 * the theme script in its head, which is allowed by its digest.
 */
const READER_SCRIPTS = "script-src 'self'"
const APP_SCRIPTS = "script-src 'self' blob: 'wasm-unsafe-eval'"

/**
 * The chapters obey the app page's policy as well, and there Firefox takes 'self' for an object
 * URL: it would refuse the site's own fonts. The reader page's policy still keeps others out.
 */
const READER_FONTS = "font-src 'self' blob: data:"
const APP_FONTS = 'font-src * blob: data:'

/** Writes the content security policy into the built pages; the development server stays laxer. */
export function pagePolicy(): Plugin {
  return {
    name: 'vantrel-page-policy',
    apply: 'build',
    transformIndexHtml: {
      order: 'post',
      handler(html, { path }) {
        if (!path.endsWith('/index.html')) return [policyTag(READER_SCRIPTS, READER_FONTS)]
        // As a request of its own, the theme script would hold back the app's script and styles.
        const theme = readFileSync('public/theme.js', 'utf8').replaceAll('\r\n', '\n')
        const digest = createHash('sha256').update(theme).digest('base64')
        return {
          html: html
            .replace('<script src="/theme.js">', () => `<script>${theme}`)
            // The first words need the styles alone.
            .replace(/<script type="module"|<link rel="modulepreload"/g, '$& fetchpriority="low"'),
          tags: [policyTag(`${APP_SCRIPTS} 'sha256-${digest}'`, APP_FONTS)],
        }
      },
    },
  }
}

function policyTag(...own: string[]): HtmlTagDescriptor {
  return {
    tag: 'meta',
    attrs: { 'http-equiv': 'Content-Security-Policy', content: [...own, ...SHARED].join('; ') },
    injectTo: 'head-prepend',
  }
}
