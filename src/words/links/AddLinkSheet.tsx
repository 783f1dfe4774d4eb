import { type CSSProperties, useState } from 'react'
import type { WordLinksByType } from '../../db/database'
import { linkTypeMetaOf } from '../../db/database'
import { Chip } from '../../ui/controls/Chip'
import { ModalFrame } from '../../ui/overlays/ModalFrame'
import { LinkTypeChip } from './LinkList'
import { LinkTargetSearch } from './LinkTargetSearch'
import { useLinkTypes } from './useLinkTypes'
import './addLinkSheet.css'

/** As wide as `--page-gutter`. */
const PAGE_GUTTER = 16

interface AddLinkSheetProps {
  /** Where the button that opened the sheet stood. */
  anchor: DOMRect
  selfWord: string
  groups: WordLinksByType
  onAddLink: (word: string, type: string, toId: number | null) => boolean
  onToast: (text: string) => void
  onManageTypes: () => void
  onClose: () => void
}

/** Two steps to a new link: its type, then the other word. */
export function AddLinkSheet({
  anchor,
  selfWord,
  groups,
  onAddLink,
  onToast,
  onManageTypes,
  onClose,
}: AddLinkSheetProps) {
  const { types, meta } = useLinkTypes()
  const [chosenType, setChosenType] = useState<string | null>(null)
  const [place] = useState(() => placeBeside(anchor))

  function add(word: string, type: string, toId: number | null) {
    if (!onAddLink(word, type, toId)) return onToast(`「${word}」已存在该类型关联`)
    onToast(`已添加「${word}」（保存后生效）`)
    onClose()
  }

  return (
    <ModalFrame
      label="添加关联"
      backdrop="link-backdrop"
      className="add-link"
      style={place}
      onClose={onClose}
    >
      <header>
        <h2 className="t-lead">添加关联</h2>
        {chosenType && (
          <LinkTypeChip meta={linkTypeMetaOf(meta, chosenType)} onClick={() => setChosenType(null)}>
            <small>换类型</small>
          </LinkTypeChip>
        )}
      </header>
      {chosenType ? (
        <LinkTargetSearch
          selfWord={selfWord}
          linked={groups[chosenType] ?? []}
          onPick={(word, toId) => add(word, chosenType, toId)}
        />
      ) : (
        <div className="link-type-chips">
          {types.map((type) => (
            <LinkTypeChip
              key={type}
              meta={linkTypeMetaOf(meta, type)}
              onClick={() => setChosenType(type)}
            />
          ))}
          <Chip className="link-type-add" aria-label="管理关联类型" onClick={onManageTypes}>
            ＋
          </Chip>
        </div>
      )}
    </ModalFrame>
  )
}

/**
 * On the side of the button that has more room; flush with its right edge, or with the page's. A
 * keyboard that makes the window lower must leave the search field in it.
 */
function placeBeside(button: DOMRect): CSSProperties {
  const width = Math.min(360, innerWidth - 2 * PAGE_GUTTER)
  const place = { width, left: Math.max(PAGE_GUTTER, button.right - width) }
  if (innerHeight - button.bottom >= button.top) {
    const top = `min(${button.bottom + 8}px, 100% - 240px)`
    return { ...place, top, maxHeight: `calc(100% - ${top} - 8px)` }
  }
  const bottom = `min(${button.top - 8}px, 100% - 8px)`
  return { ...place, top: bottom, translate: '0 -100%', maxHeight: `calc(${bottom} - 8px)` }
}
