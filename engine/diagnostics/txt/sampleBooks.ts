/*
 * Supplies two three-chapter books for the TXT diagnostics. One is a JSON payload in a `File`,
 * which the adapter has to turn into a book; the other is an `EngineBook` assembled here, with no
 * adapter involved. For the second, each chapter is rendered to one HTML string, which a section
 * then serves both as an object URL and as a parsed document. Section ids double as the hrefs of
 * the table of contents, so the two must be changed together. Object URLs stay alive until their
 * section is unloaded or the book is destroyed.
 */
import type { EngineBook, EngineSection } from '../../src/shared/book'
import { resolveFakeSpineCFI } from '../../src/shared/fakeSpineCfi'
import { TXT_PAYLOAD_MIME } from '../../src/txt'

/** The word that both pages select; it stands in the first paragraph of either book. */
export const WORD = 'Ishmael'

/** Chapters run in frames of their own, so the flag is set on the page that checks it. */
const INJECTION = '<script>top.__pwned=1</script><img src="x" onerror="top.__pwned=2">'

/** Of unequal length, so that progress by size differs from progress by chapter. */
const CHAPTERS = [
  {
    title: 'Loomings',
    copies: 4,
    paragraphs: [
      'Call me Ishmael. Some years ago, never mind how long precisely, having little or no money in my purse, and nothing particular to interest me on shore, I thought I would sail about a little and see the watery part of the world.',
      'It is a way I have of driving off the spleen and regulating the circulation. Whenever I find myself growing grim about the mouth, I account it high time to get to sea as soon as I can.',
      'There is nothing surprising in this. If they but knew it, almost all men in their degree, some time or other, cherish very nearly the same feelings towards the ocean with me, and always have.',
    ],
  },
  {
    title: 'The Carpet-Bag',
    copies: 8,
    paragraphs: [
      'I stuffed a shirt or two into my old carpet-bag, tucked it under my arm, and started for Cape Horn and the Pacific. Quitting the good city of old Manhatto, I duly arrived in New Bedford.',
      'It was a Saturday night in December. Much was I disappointed upon learning that the little packet for Nantucket had already sailed, and that no way of reaching that place would offer, till the following Monday.',
    ],
  },
  {
    title: 'The Spouter-Inn',
    copies: 12,
    paragraphs: [
      'Entering that gable-ended Spouter-Inn, you found yourself in a wide, low, straggling entry with old-fashioned wainscots, reminding one of the bulwarks of some condemned old craft.',
      'On one side hung a very large oil painting so thoroughly besmoked, and every way defaced, that it was only by diligent study and a series of systematic visits to it that you could any way arrive at an understanding of its purpose.',
      'The opposite wall of this entry was hung all over with an array of monstrous clubs and spears. Some were thickly set with glittering teeth resembling ivory saws; others were tufted with knots of hair.',
      'Crossing this dusky entry, and on through yon low-arched way, cut through what in old times must have been a great central chimney with fireplaces all round, you enter the public room of the inn.',
    ],
  },
]

/** A payload as the app hands it over, with markup in a paragraph and in a title. */
export function adapterFixture(): File {
  // The ranges join without a gap, 0 to 240, 240 to 420 and 420 to 700, and each `bodyStart` lies
  // inside its own range, after the room for a title.
  const chapters = [
    {
      title: 'Chapter 1',
      start: 0,
      end: 240,
      bodyStart: 24,
      synthetic: false,
      paragraphs: [
        'Call me Ishmael. Some years ago, having little or no money in my purse, I thought I would sail about a little and see the watery part of the world.',
        `A second paragraph with ${INJECTION} inside.`,
      ],
    },
    {
      title: 'Chapter 2',
      start: 240,
      end: 420,
      bodyStart: 270,
      synthetic: false,
      paragraphs: [
        'I stuffed a shirt or two into my old carpet-bag, tucked it under my arm, and started for Cape Horn and the Pacific on a Saturday night.',
      ],
    },
    {
      title: INJECTION,
      start: 420,
      end: 700,
      bodyStart: 450,
      synthetic: true,
      paragraphs: [
        'Entering that gable-ended inn, you found yourself in a wide, low, straggling entry, reminding one of the bulwarks of some condemned old craft.',
      ],
    },
  ]
  // The content is JSON in spite of the file's name.
  const payload = { ruleVersion: 'txt-rules-1', title: 'Adapter Fixture', chapters }
  return new File([JSON.stringify(payload)], 'fixture.txt', { type: TXT_PAYLOAD_MIME })
}

/** The least that the engine asks of a book, made without the adapter and without section CFIs. */
export function makeBareBook(): EngineBook {
  // The index makes the id, so `txt-0` is the first chapter. The ids must stay unique, because
  // links are resolved by the first match.
  const sections = CHAPTERS.map((chapter, index) => makeSection(`txt-${index}`, buildHtml(chapter)))
  const metadata = { title: 'Moby-Dick (TXT 合成样本)', author: 'Herman Melville', language: 'en' }
  return {
    metadata,
    rendition: { layout: 'reflowable' },
    sections,
    toc: CHAPTERS.map(({ title }, index) => ({ label: title, href: `txt-${index}` })),
    // `txt-2` gives index 2; an unknown or empty href gives -1, as `findIndex` does.
    resolveHref: (href) => ({
      index: sections.findIndex(({ id }) => id === href),
      // A link names a whole chapter, so its target is the root element and not a place in the
      // text.
      anchor: (doc) => doc.documentElement,
    }),
    // The pair is section id and fragment. These hrefs have no fragment, which is why
    // `getTOCFragment` can answer with the root.
    splitTOCHref: (href) => [href, null],
    getTOCFragment: (doc) => doc.documentElement,
    isExternal: () => false,
    resolveCFI: (cfi) => resolveFakeSpineCFI(cfi, sections.length),
    // Safe to repeat in effect: a section that is already unloaded has an empty list and revokes
    // nothing.
    destroy() {
      for (const section of sections) section.unload?.()
    },
  }
}

/**
 * `size` is the length of the encoded HTML in bytes, markup included. Progress is weighed by it,
 * so longer markup shifts the chapter boundaries as longer text does.
 */
function makeSection(id: string, html: string): EngineSection {
  const blob = new Blob([html], { type: 'text/html' })
  const urls: string[] = []
  return {
    id,
    size: blob.size,
    // Each call makes a new URL for the same blob. All are remembered, since a section may be
    // loaded again before it is unloaded.
    load() {
      const url = URL.createObjectURL(blob)
      urls.push(url)
      return url
    },
    unload() {
      // `splice(0)` empties the list while handing over its content, so a URL is revoked once and
      // a later load starts afresh.
      for (const url of urls.splice(0)) URL.revokeObjectURL(url)
    },
    // Parsed anew at each call, so changes to one document do not reach another or the shown
    // chapter.
    createDocument: () => new DOMParser().parseFromString(html, 'text/html'),
  }
}

/**
 * Titles and paragraphs go in as HTML, so sample text with `<` or `&` would be read as markup.
 * Nothing is put between the elements, which keeps blank text nodes out of the body: the first
 * chapter has three paragraphs in four copies, so 12 paragraphs and a heading make 13 text nodes.
 */
function buildHtml({ title, copies, paragraphs }: (typeof CHAPTERS)[number]): string {
  const body = Array.from({ length: copies }, (_, copy) =>
    paragraphs.map((text) => `<p data-r="${copy}">${text}</p>`).join(''),
  ).join('')
  return `<!doctype html><html><head><title>${title}</title></head><body><h1>${title}</h1>${body}</body></html>`
}
