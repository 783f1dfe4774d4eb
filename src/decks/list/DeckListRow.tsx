/*
 * Renders one root deck as a list item with its cover, name, learned and total counts, a menu
 * button and, where allowed, a button to expand it. The row keeps no state: `expanded` comes in as
 * a prop, and taps go out through the callbacks. While expanded, the tree below the root is
 * flattened into a list of buttons, which look up their counts and report taps in the same way as
 * the root.
 */
import { type CSSProperties, type MouseEvent, useId } from 'react'
import type { DeckCounts, DeckTreeNode } from '../../db/database'
import { Cover, longestWordOf } from '../../ui/Cover'
import { IconButton } from '../../ui/controls/Button'
import type { MenuAnchor } from '../../ui/overlays/Menu'
import { deckCoverHue } from '../../utils/coverHue'
import { formatCount } from '../../utils/text/formatCount'
import { flattenDeckTree } from './deckGroups'

interface DeckListRowProps {
  root: DeckTreeNode
  cardCounts: ReadonlyMap<number, DeckCounts>
  coverUrl?: string
  isExpandable: boolean
  expanded: boolean
  onToggleExpand: () => void
  /** For the deck or one below it. */
  onOpen: (deckId: number) => void
  onMenu: (anchor: MenuAnchor) => void
}

/**
 * Depth starts at 1 for direct children, so they get no indent, and a deck two levels down gets (2
 * - 1) * 16 = 16 px.
 */
const INDENT_PX = 16

/** A root deck, and below it its sub-decks while it is expanded. */
export function DeckListRow({
  root,
  cardCounts,
  coverUrl,
  isExpandable,
  expanded,
  onToggleExpand,
  onOpen,
  onMenu,
}: DeckListRowProps) {
  const { deck, children } = root
  const nameId = useId()
  // Takes a card as learned once it is no longer new: 120 cards with 45 new ones give "75" and
  // "120", formatted by `formatCount`. A deck without an entry in the map shows 0 of 0 instead of
  // failing.
  const progressOf = (deckId: number) => {
    const { totalCount = 0, newCount = 0 } = cardCounts.get(deckId) ?? {}
    return [formatCount(totalCount - newCount), formatCount(totalCount)]
  }
  const [learned, total] = progressOf(deck.id)
  // Takes the vertical edges from the tapped button but the right edge from the whole list item.
  // The `!` holds because the button is rendered inside the `<li>`.
  const openMenu = ({ currentTarget: button }: MouseEvent) => {
    const { top, bottom } = button.getBoundingClientRect()
    onMenu({ top, bottom, right: button.closest('li')!.getBoundingClientRect().right })
  }
  return (
    <li className="inset-grouped deck-list-item">
      <div className="row">
        <DeckCoverArt name={deck.name} coverUrl={coverUrl} />
        <button
          type="button"
          className="row-main row-hit"
          title={deck.name}
          onClick={() => onOpen(deck.id)}
        >
          <span id={nameId} className="one-line t-lead" lang="en">
            {deck.name}
          </span>
          <span className="row-sub num">
            已学习 {learned} / 总词数 {total}
          </span>
        </button>
        <span className="row-control">
          {isExpandable && (
            <IconButton
              icon="chevron"
              size={16}
              className="deck-list-expand"
              label={`${expanded ? '收起' : '展开'} ${formatCount(children.length)} 个子牌组`}
              aria-describedby={nameId}
              aria-expanded={expanded}
              onClick={onToggleExpand}
            />
          )}
          <IconButton
            icon="more"
            size={20}
            label="更多操作"
            aria-describedby={nameId}
            aria-haspopup="menu"
            onClick={openMenu}
          />
        </span>
      </div>
      {expanded &&
        flattenDeckTree(root).map(({ id, name, depth }) => (
          <button key={id} type="button" className="row deck-list-sub" onClick={() => onOpen(id)}>
            <span className="row-main one-line" style={{ marginLeft: (depth - 1) * INDENT_PX }}>
              {name}
            </span>
            <span className="t-small muted num">{progressOf(id).join('/')}</span>
          </button>
        ))}
    </li>
  )
}

/**
 * Without a cover image, the name itself is drawn as the cover. Hue and longest word are both
 * derived from the name, so a deck looks the same on each render.
 */
function DeckCoverArt({ name, coverUrl }: { name: string; coverUrl?: string }) {
  if (coverUrl) return <Cover small title={name} src={coverUrl} alt={name} loading="lazy" />
  // The cast is needed because `CSSProperties` does not know custom properties.
  const style = {
    '--deck-cover-h': deckCoverHue(name),
    '--longest-word': longestWordOf(name),
  } as CSSProperties
  return (
    <span className="cover deck-cover-art" style={style} role="img" aria-label={name}>
      <b lang="en">{name}</b>
    </span>
  )
}
