import { playSoundFile } from '../media/cardAudio'

const PLAY_BUTTON = '.vesk-play-btn[data-sound]'
const SECTION = '.section[data-section-id]'

/**
 * Returns the body of a page inside the host element, since card templates are written for a whole
 * page. Styles, ids and names of the card and of the app cannot meet there.
 */
export function ensureFacePage(host: HTMLElement): HTMLElement {
  const known = host.shadowRoot?.querySelector('body')
  if (known) return known
  const body = document.createElement('body')
  const page = document.createElement('html')
  page.append(body)
  host.attachShadow({ mode: 'open' }).append(page)
  return body
}

export function showFace(page: HTMLElement, html: string): void {
  page.innerHTML = html
  for (const button of page.querySelectorAll<HTMLElement>('.vesk-play-btn')) {
    button.role = 'button'
    button.tabIndex = 0
    button.ariaLabel = '播放发音'
  }
  for (const link of page.querySelectorAll(':any-link')) {
    link.setAttribute('target', '_blank')
    link.setAttribute('rel', 'noopener noreferrer')
  }
  // These two sections of dictionary templates open without naming themselves.
  for (const id of ['vocab', 'collins']) {
    page.querySelector(`#${id}`)?.setAttribute('data-section-id', id)
  }
}

/** Plays a sound or opens a section. */
export function answerTap(event: Event): void {
  const target = event.composedPath()[0] as Element
  const link = target.closest(':any-link')
  // Links in drawings have another name for their URL; a relative one is a place in the app.
  const href = link?.getAttribute('href') ?? link?.getAttribute('xlink:href')
  if (link && !/^https?:/i.test(href ?? '')) event.preventDefault()

  const sound = target.closest<HTMLElement>(PLAY_BUTTON)?.dataset.sound
  if (sound) {
    playSoundFile(sound).catch(() => {})
    return
  }
  const section = target.closest<HTMLElement>(SECTION)?.dataset.sectionId
  const extension = section && (target.getRootNode() as ShadowRoot).getElementById(`ext_${section}`)
  if (extension) {
    extension.style.display = extension.style.display === 'none' ? 'block' : 'none'
  }
}

export function answerKey(event: KeyboardEvent): void {
  const target = event.composedPath()[0] as HTMLElement
  if (target.role !== 'button' || (event.key !== 'Enter' && event.key !== ' ')) return
  event.preventDefault()
  target.click()
}

/** A tap that means the card as a whole, not a sound, a hint, a section or the end of a selection. */
export function isPlainTap(event: Event): boolean {
  const target = event.composedPath()[0] as Element
  if (target.closest(`.vesk-play-btn, summary, ${SECTION}`)) return false
  // No selection ends on a button, and a press there leaves an older one as it is.
  if (target.closest('button')) return true
  // Of a selection inside a card the page knows no more than that there is one.
  return getSelection()?.type !== 'Range'
}
