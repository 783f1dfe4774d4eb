/*
 * Renders the text that goes with a deck group, chosen by whether the group has rows and whether
 * there are decks at all. A filled book group gets a note on its shared queue, other filled groups
 * get nothing, and an empty group gets a short hint or a large message.
 */
import { Link } from 'react-router-dom'
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { StateMessage } from '../../ui/controls/StateMessage'
import type { DeckGroup } from './deckGroups'

interface DeckGroupNoteProps {
  group: DeckGroup
  hasRows: boolean
  /** In any group. */
  hasDecks: boolean
}

const DECK_EMPTY_HINTS: Record<DeckGroup, string> = {
  book: '还没有书籍牌组——添加英文书并划词制卡，会自动生成',
  import: '还没有导入的牌组——点右下角 ↓ 导入 .apkg 卡包',
  custom: '还没有词书——点右下角「+」新建',
}

/** What stands above a group's rows, or in their place. */
export function DeckGroupNote({ group, hasRows, hasDecks }: DeckGroupNoteProps) {
  if (hasRows) {
    return (
      group === 'book' && (
        <p className="deck-list-note">
          这些书共享一个学习队列，按
          <Link to={ROUTES.newCardOrder} state={{ from: ROUTES.decks }}>
            新卡顺序
          </Link>
          一本一本来
        </p>
      )
    )
  }
  // The large messages are for a list with no decks whatsoever. The custom group gets its one-line
  // hint even then, so below this point the group is either book or import.
  if (hasDecks || group === 'custom') {
    return <p className="deck-list-hint">{DECK_EMPTY_HINTS[group]}</p>
  }
  return group === 'book' ? (
    <StateMessage
      icon="book"
      title="还没有牌组"
      text={['添加英文书并划词制卡，', '牌组会自动生成']}
    >
      <Button small variant="primary" onClick={() => navigateTo(ROUTES.bookshelf)}>
        添加书籍，开始阅读
      </Button>
    </StateMessage>
  ) : (
    <StateMessage
      icon="import"
      title="还没有导入的牌组"
      text={['点右下角 ↓ 导入 Anki 的 .apkg 卡包，', '牌组会自动生成']}
    />
  )
}
