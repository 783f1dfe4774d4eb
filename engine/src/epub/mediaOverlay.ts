/*
 * Plays the recorded narration of a book one sound file at a time and announces which text is
 * being spoken. A section's overlay document is read into groups of items that share a sound file,
 * and a group index with an item index marks the current place. Starting and stepping lead to
 * #play, which loads a group's sound and hands the audio element to #follow, whose listeners move
 * the place along with the time. When the groups run out, #play goes on with the next section. A
 * newer request makes an older one give up after its await, so a slow load can't start over it.
 */
import type { EngineSection, MediaOverlayItem, MediaOverlayPlayer } from '../shared/book'
import { inertType } from '../shared/files/inertType'
import type { BookFiles } from '../shared/files/zipLoader'
import { LatestRequest } from '../shared/latestRequest'
import { parseClock } from './clock'
import type { ManifestItem } from './package'
import { resolveURL, withoutFragment } from './paths'
import { childGetter, NS, readXml } from './xml'

/** A stretch of narration and the element it voices; the times are seconds in the sound file. */
export interface NarratedItem extends MediaOverlayItem {
  /**
   * Without a begin, an item played directly starts at 0, but the running time never moves on to
   * it from the item before.
   */
  begin?: number
  end?: number
}

/** Items that follow each other in one sound file. */
interface Group {
  src: string
  items: NarratedItem[]
}

interface Clip {
  audio: HTMLAudioElement
  url: string
  /** Aborted to remove the clip's event listeners. */
  detached: AbortController
}

/**
 * The third argument holds the items of one group, not of the whole section.
 */
type Accept = (item: NarratedItem, index: number, items: NarratedItem[]) => boolean

/** Plays the narration of a book and tells by "highlight" and "unhighlight" which text is spoken. */
export class MediaOverlay extends EventTarget implements MediaOverlayPlayer {
  readonly #sections: EngineSection[]
  readonly #files: BookFiles
  readonly #plays = new LatestRequest()
  /**
   * Belongs to #readItem; both indexes below point into it and are -1 until something is played
   * from it.
   */
  #groups: Group[] = []
  #readItem?: ManifestItem
  #sectionIndex = 0
  #groupIndex = -1
  #itemIndex = -1
  #clip?: Clip
  /**
   * Volume and rate are kept here because every clip gets a new audio element, which has to be
   * given them again.
   */
  #volume = 1
  #rate = 1

  constructor(sections: EngineSection[], files: BookFiles) {
    super()
    this.#sections = sections
    this.#files = files
  }

  /** Plays from the first accepted item of a section, or from the next section that is narrated. */
  async start(sectionIndex: number, accept: Accept = () => true): Promise<void> {
    this.pause()
    const isCurrent = this.#plays.begin()
    const section = this.#sections[sectionIndex]
    // Ends the search through sections without narration once it has passed the last one.
    if (!section) return
    if (!section.mediaOverlay) return this.start(sectionIndex + 1)
    this.#sectionIndex = sectionIndex
    await this.#read(section.mediaOverlay as ManifestItem)
    if (!isCurrent()) return
    for (const [groupIndex, { items }] of this.#groups.entries()) {
      // An overlay may voice several documents, so only items whose text lies in this section
      // count.
      const itemIndex = items.findIndex(
        (item, index) => withoutFragment(item.text) === section.id && accept(item, index, items),
      )
      if (itemIndex >= 0) return this.#playOrReport(groupIndex, itemIndex)
    }
  }

  pause(): void {
    this.#clip?.audio.pause()
  }

  resume(): void {
    this.#clip?.audio.play().catch((error) => this.#report(error))
  }

  async prev(): Promise<void> {
    // Steps back by item, then by group, then by section. From item 0 of group 1, with three items
    // in group 0, it plays item 2 of group 0.
    const previous = this.#groups[this.#groupIndex - 1]
    if (this.#itemIndex > 0) await this.#playOrReport(this.#groupIndex, this.#itemIndex - 1)
    else if (previous) await this.#playOrReport(this.#groupIndex - 1, previous.items.length - 1)
    else if (this.#sectionIndex > 0) {
      await this.start(this.#sectionIndex - 1, (_, index, items) => index === items.length - 1)
    }
  }

  async next(): Promise<void> {
    // Before anything is played the item index is -1 and the length counts as 0, so 0 >= 0 holds
    // and the first item of group 0 is next.
    const isLast = this.#itemIndex + 1 >= (this.#groups[this.#groupIndex]?.items.length ?? 0)
    if (isLast) await this.#playOrReport(this.#groupIndex + 1, 0)
    else await this.#playOrReport(this.#groupIndex, this.#itemIndex + 1)
  }

  setVolume(volume: number): void {
    this.#volume = volume
    if (this.#clip) this.#clip.audio.volume = volume
  }

  setRate(rate: number): void {
    this.#rate = rate
    if (this.#clip) this.#clip.audio.playbackRate = rate
  }

  get #activeItem(): NarratedItem | undefined {
    // Undefined before the first item and past the last one; #play takes the latter as the end of
    // the section.
    return this.#groups[this.#groupIndex]?.items[this.#itemIndex]
  }

  #send(type: 'highlight' | 'unhighlight'): void {
    // The detail is whatever item is current at this moment, so "unhighlight" has to be sent
    // before the indexes change and "highlight" after.
    this.dispatchEvent(new CustomEvent(type, { detail: this.#activeItem }))
  }

  #report(error: unknown): void {
    console.error(error)
    this.dispatchEvent(new CustomEvent('error', { detail: error }))
  }

  async #read(item: ManifestItem): Promise<void> {
    // The same overlay isn't read twice, and then the indexes keep their values too. #readItem is
    // set last, so a read that failed is tried again.
    if (item === this.#readItem) return
    const doc = await readXml(this.#files, item.href)
    if (!doc) throw new Error(`${item.href} is missing`)
    this.#groups = readGroups(doc, item.href)
    this.#groupIndex = -1
    this.#itemIndex = -1
    this.#readItem = item
  }

  async #playOrReport(groupIndex: number, itemIndex: number): Promise<void> {
    try {
      await this.#play(groupIndex, itemIndex)
    } catch (error) {
      this.#report(error)
    }
  }

  async #play(groupIndex: number, itemIndex: number): Promise<void> {
    const isCurrent = this.#plays.begin()
    // Has to come before the new indexes are set, or "unhighlight" would name the item that is
    // about to start.
    this.#dropClip()
    this.#groupIndex = groupIndex
    this.#itemIndex = itemIndex
    const group = this.#groups[groupIndex]
    if (!this.#activeItem || !group) return this.start(this.#sectionIndex + 1)
    const sound = await this.#files.loadBlob(group.src)
    // Another request may have come in while the sound was loading; its clip must not be replaced
    // by this one.
    if (!isCurrent()) return
    if (!sound) throw new Error(`Failed to load ${group.src}`)
    // The object URL keeps the sound in memory until #dropClip revokes it.
    const url = URL.createObjectURL(new Blob([sound], { type: inertType(sound.type) }))
    const clip = { audio: new Audio(url), url, detached: new AbortController() }
    this.#clip = clip
    this.#follow(clip, group)
  }

  #dropClip(): void {
    const clip = this.#clip
    if (!clip) return
    this.#clip = undefined
    // The listeners go first, so that the pause below can't send "unhighlight" once the place has
    // moved on. A clip that is still playing gets the event by hand instead.
    clip.detached.abort()
    if (!clip.audio.paused) this.#send('unhighlight')
    clip.audio.pause()
    URL.revokeObjectURL(clip.url)
  }

  #follow({ audio, detached }: Clip, group: Group): void {
    const on = (type: string, react: () => void, once = false) =>
      audio.addEventListener(type, react, { signal: detached.signal, once })
    const playNextGroup = () => this.#playOrReport(this.#groupIndex + 1, 0)
    // Only the first time: the seek itself makes the browser announce the sound as ready again.
    on(
      'canplaythrough',
      () => {
        // A group may be entered at any item, so playback starts at that item's begin and not at
        // the start of the file.
        audio.currentTime = this.#activeItem?.begin ?? 0
        audio.volume = this.#volume
        audio.playbackRate = this.#rate
        this.resume()
      },
      true,
    )
    on('playing', () => this.#send('highlight'))
    on('pause', () => this.#send('unhighlight'))
    on('error', () => this.#report(new Error(`Failed to load ${group.src}`)))
    // Reached when the last item has no end, or one that the file finishes before passing.
    on('ended', () => {
      this.#send('unhighlight')
      playNextGroup()
    })
    on('timeupdate', () => {
      // The time can also be updated while the sound stands still, as by a seek, and then no text
      // is being spoken.
      if (audio.paused) return
      const time = audio.currentTime
      if (time > (this.#activeItem?.end ?? Number.POSITIVE_INFINITY)) {
        this.#send('unhighlight')
        if (this.#itemIndex === group.items.length - 1) {
          playNextGroup()
          return
        }
      }
      const before = this.#itemIndex
      // Updates come only a few times a second, so short items may be passed in one go. With
      // begins at 0, 2.5 and 4 and a time of 4.1, item 0 gives way to item 2, and "highlight" is
      // sent once.
      while ((group.items[this.#itemIndex + 1]?.begin ?? Number.POSITIVE_INFINITY) <= time) {
        this.#itemIndex++
      }
      if (this.#itemIndex !== before) this.#send('highlight')
    })
  }
}

function readGroups(doc: Document, path: string): Group[] {
  const { child, descendants } = childGetter(doc, NS.smil)
  const groups: Group[] = []
  for (const par of descendants(doc, 'par')) {
    const text = child(par, 'text')?.getAttribute('src')
    const audio = child(par, 'audio')
    const sound = audio?.getAttribute('src')
    if (!text || !audio || !sound) continue
    const src = resolveURL(sound, path)
    const item = {
      text: resolveURL(text, path),
      begin: parseClock(audio.getAttribute('clipBegin')),
      end: parseClock(audio.getAttribute('clipEnd')),
    }
    // Only neighbours are merged, to keep the reading order: sounds a, a, b, a make three groups,
    // not two.
    const last = groups.at(-1)
    if (last?.src === src) last.items.push(item)
    else groups.push({ src, items: [item] })
  }
  return groups
}
