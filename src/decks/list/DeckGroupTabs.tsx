/*
 * Draws the deck groups as a row of toggle buttons, each with its number of root entries. It keeps
 * no choice itself: the parent passes the current group in and learns of a press through onChoose.
 */
import type { CSSProperties } from 'react'
import { Icon } from '../../ui/icons/Icon'
import { DECK_GROUP_TABS, type DeckGroup, type DeckGroups } from './deckGroups'

interface DeckGroupTabsProps {
  groups: DeckGroups
  current: DeckGroup
  onChoose: (group: DeckGroup) => void
}

export function DeckGroupTabs({ groups, current, onChoose }: DeckGroupTabsProps) {
  // The position goes to the stylesheet as --thumb-index, so it must follow the order in which the
  // buttons are rendered.
  const index = DECK_GROUP_TABS.findIndex(({ key }) => key === current)
  return (
    <div className="column deck-groups">
      <fieldset
        className="segmented"
        aria-label="牌组分类"
        style={{ '--thumb-index': index } as CSSProperties}
      >
        {DECK_GROUP_TABS.map(({ key, title, icon }) => (
          <button
            key={key}
            type="button"
            aria-pressed={key === current}
            onClick={() => onChoose(key)}
          >
            <Icon name={icon} size={16} />
            {title}
            <small className="num">{groups[key].length}</small>
          </button>
        ))}
      </fieldset>
    </div>
  )
}
