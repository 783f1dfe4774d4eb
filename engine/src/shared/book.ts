/**
 * The book object that every format opener returns. Code that uses it never asks for the format:
 * books differ in which members they have and in what these return.
 */
export interface EngineBook {
  metadata?: BookMetadata
  /** Page progression, "rtl" or "ltr"; anything else means left to right. */
  dir?: string | null
  rendition?: BookRendition
  /** The reading order; the position in this list is the section index used everywhere. */
  sections: EngineSection[]
  toc?: TocItem[] | null
  /** Print page labels. */
  pageList?: TocItem[] | null
  landmarks?: LandmarkItem[] | null
  media?: MediaOverlayInfo
  /** Nothing when the href names no section. */
  resolveHref(href: string): MaybePromise<NavigationTarget | null | undefined>
  /** Splits an href into the id of its section and a fragment that only `getTOCFragment` reads. */
  splitTOCHref?(href: string | null | undefined): MaybePromise<TocTarget | null | undefined>
  /** The place in a section document that a fragment names. */
  getTOCFragment?(doc: Document, fragment: unknown): Element | Range | null | undefined
  isExternal?(uri: string): boolean
  resolveCFI?(cfi: string): NavigationTarget | null | undefined
  getCover?(): Promise<Blob | null | undefined>
  getMediaOverlay?(): MediaOverlayPlayer
  /** Revokes the object URLs the book created. */
  destroy?(): void
}

export type MaybePromise<T> = T | Promise<T>

/** The engine reads only these three; the whole record goes to the host unchanged. */
export interface BookMetadata {
  identifier?: string
  title?: string
  language?: string | string[]
}

export interface BookRendition {
  /** "pre-paginated" selects the fixed-layout renderer. */
  layout?: string
  /** "none" gives every section its own centred page; "both" and "portrait" keep pairs in portrait. */
  spread?: string
  /** Default page size in fixed layout: text naming a width and a height, or the two numbers. */
  viewport?: string | { width: number | string; height: number | string }
}

/** Only `linear` is sure to be there: a KF8 placeholder has neither an id nor anything to load. */
export interface EngineSection {
  /** The key by which `splitTOCHref` matches contents entries to sections. */
  id?: string | number
  /** Weight in progress and page estimates, in bytes; 0 or absent weighs nothing. */
  size?: number
  /** "no" takes the section out of the reading order; a direct jump still reaches it. */
  linear?: string | null
  /** CFI of the section itself (the part before "!"); absent means the one made from its index. */
  cfi?: string
  /** The URL of the section's document, for a frame; each call is paired with one `unload`. */
  load?(): MaybePromise<string>
  unload?(): void
  /** A freshly parsed copy, never the displayed document. */
  createDocument?(): MaybePromise<Document>
  /** Forced side in a fixed-layout spread. */
  pageSpread?: PageSide | null
  /** Turns a link written inside this section into the book's link space. */
  resolveHref?(href: string): string
  /** The manifest item of the section's narration. */
  mediaOverlay?: unknown
  /** A static contents page that the opener took out of the reading order. */
  nuvikHiddenToc?: boolean
}

export type PageSide = 'left' | 'right' | 'center'

export interface TocItem {
  label: string
  href?: string | null
  subitems?: TocItem[] | null
  /** Depth-first position in the whole tree, written when the view opens the book. */
  id?: number
}

export interface LandmarkItem {
  label?: string | null
  /** Words such as "bodymatter", "toc" or "cover". */
  type: string[]
  href?: string | null
}

/** Section id and fragment of a contents entry. */
export type TocTarget = readonly [
  sectionId?: string | number | null,
  fragment?: unknown,
  ...rest: unknown[],
]

/** Where a navigation goes: returned by the resolvers and taken by the renderers' `goTo`. */
export interface NavigationTarget {
  index: number
  /** Absent means the start of the section. */
  anchor?: Anchor | AnchorFinder
  /** After landing, the anchor range becomes the selection. */
  select?: boolean
}

/** A place in a displayed section: a fraction of it (0 its start, 1 its end), a range or an element. */
export type Anchor = number | Range | Element

/** Called with the displayed document of the section; nothing means its start. */
export type AnchorFinder = (doc: Document) => Anchor | null | undefined

export interface MediaOverlayInfo {
  narrator?: string[]
  /** Seconds by item id; the empty id holds the whole book's. */
  duration?: Map<string, number>
  activeClass?: string
  playbackActiveClass?: string
}

/** Plays a book's narration; "highlight" and "unhighlight" carry the spoken item as detail. */
export interface MediaOverlayPlayer extends EventTarget {
  start(sectionIndex: number): Promise<void>
}

export interface MediaOverlayItem {
  /** Link to the text element being spoken. */
  text: string
}
