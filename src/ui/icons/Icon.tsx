import { classNames } from '../../utils/classNames'
import sprite from './icons.svg?raw'

export type IconName =
  | 'tab-cards'
  | 'tab-book'
  | 'tab-compass'
  | 'tab-gear'
  | 'back'
  | 'chevron'
  | 'chevron-down'
  | 'close'
  | 'plus'
  | 'minus'
  | 'check'
  | 'more'
  | 'search'
  | 'filter'
  | 'calendar'
  | 'chart'
  | 'infinity'
  | 'flame'
  | 'swap'
  | 'target'
  | 'speaker'
  | 'speaker-low'
  | 'chevron-up'
  | 'play'
  | 'pause'
  | 'skip-back'
  | 'skip-forward'
  | 'lock'
  | 'sliders'
  | 'refresh'
  | 'star'
  | 'star-full'
  | 'star-plus'
  | 'bookmark'
  | 'bookmark-full'
  | 'list'
  | 'sun'
  | 'moon'
  | 'clock'
  | 'undo'
  | 'pencil'
  | 'grip'
  | 'eye'
  | 'eye-off'
  | 'trash'
  | 'info'
  | 'warning'
  | 'folder'
  | 'file'
  | 'import'
  | 'arrow-right'
  | 'share'
  | 'layers'
  | 'book'
  | 'user'
  | 'contrast'
  | 'cards'
  | 'archive'
  | 'globe'
  | 'pin'
  | 'pushpin'
  | 'history'
  | 'wheel'
  | 'phone'

interface IconProps {
  name: IconName
  /** 24 px when not given; the line grows stronger as the icon gets smaller. */
  size?: 16 | 20
  className?: string
}

/** One symbol of the icon sprite, in the current text colour and hidden from assistive technology. */
export function Icon({ name, size, className }: IconProps) {
  return (
    <svg className={classNames('icon', size && `icon-${size}`, className)} aria-hidden="true">
      <use href={`#icon-${name}`} />
    </svg>
  )
}

// The sprite stands in the page itself: a file of its own would let icons appear after their buttons.
if (typeof document !== 'undefined') {
  const host = document.createElement('div')
  host.hidden = true
  host.innerHTML = sprite
  document.documentElement.append(host)
}
