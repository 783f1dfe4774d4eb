import { cssString } from '../shared/markup/cssString'
import type { PaginatorState } from './state'

/** Paints the picture behind the pages. */
export function applyBackground({ host, parts }: PaginatorState): void {
  const { style } = parts.background
  const url = host.getAttribute('bgimg-url') ?? 'none'
  const blur = number(host.getAttribute('bgimg-blur'), 0)
  style.backgroundImage = url === 'none' ? 'none' : `url(${cssString(url)})`
  style.backgroundPosition = 'center'
  style.backgroundRepeat = 'no-repeat'
  style.backgroundAttachment = 'scroll'
  style.backgroundSize = host.getAttribute('bgimg-fit') === 'stretch' ? '100% 100%' : 'cover'
  style.opacity = String(Math.min(1, number(host.getAttribute('bgimg-opacity'), 1)))
  style.filter = blur > 0 ? `blur(${blur}px)` : 'none'
  // The blurred edges must lie outside of what is seen.
  style.margin = blur > 0 ? `${-2 * blur}px` : ''
  style.width = style.height = blur > 0 ? `calc(100% + ${4 * blur}px)` : ''
}

/** The opaque colour of the page, for whatever has to hide the text beneath it. */
export function pageColor({ host, view }: PaginatorState): string {
  const doc = view?.document
  for (const element of [doc?.body, doc?.documentElement]) {
    if (!element) continue
    const color = doc?.defaultView?.getComputedStyle(element).backgroundColor
    if (color && color !== 'rgba(0, 0, 0, 0)' && color !== 'transparent') return color
  }
  return host.getAttribute('background-color') ?? '#fff'
}

function number(text: string | null, absent: number): number {
  const value = Number.parseFloat(text ?? '')
  return Number.isFinite(value) ? value : absent
}
