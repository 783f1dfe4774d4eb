/*
 * Lists the books that have card decks, in the order in which they give new cards, and lets the
 * user drag them into another one. readBookDecks joins the planned order with deck names and
 * counts of new cards into a Map whose insertion order is the order on screen. Reordering replaces
 * that Map at once, saves the ids in the background and restores the former Map if the save fails.
 */
import {
  collectBookRootDeckIds,
  getAllDeckStats,
  getAllShelfEntries,
  getDecks,
  resolveBookNewCardPlan,
  setNewCardDeckOrder,
} from '../../db/database'
import { indexDecks } from '../../db/decks/deckPaths'
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { Cover } from '../../ui/Cover'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { StateMessage } from '../../ui/controls/StateMessage'
import { useToast } from '../../ui/overlays/useToast'
import { SortableList } from '../../ui/SortableList'
import { repeat, SkeletonBlock } from '../../ui/skeletons/blocks'
import { useLoaded } from '../../ui/useLoaded'
import { formatCount } from '../../utils/text/formatCount'
import './newCardOrderPage.css'

/** By deck id, in the order in which the books give new cards. */
type BookDecks = Map<number, { name: string; remaining: number }>

/** Lets the user choose which book's new cards come first. */
export function NewCardOrderPage() {
  const { goBack } = useBackTarget()
  const toast = useToast()
  // The shelf serves only to find covers, so the list of books doesn't wait for it.
  const shelf = useLiveStoreQuery(getAllShelfEntries, [], [])
  const { value: books, failed, setValue: setBooks } = useLoaded(readBookDecks, 'newCardOrder')

  function reorder(before: BookDecks, ids: number[]) {
    // A Map iterates in insertion order, so building it from the new ids is what reorders the
    // list. The ids must be a rearrangement of the keys of before, or the lookup would store
    // undefined.
    setBooks(new Map(ids.map((id) => [id, before.get(id)!])))
    setNewCardDeckOrder(ids).catch(() => {
      // The Map from before the drag was never changed, so it can be put back as it is.
      setBooks(before)
      toast.show('保存失败，请重试', { tone: 'error' })
    })
  }

  return (
    <div className="page">
      <SubPageHeader title="新卡顺序" onBack={goBack} />
      <main className="page-body">
        <div className="column new-card-order">
          {!books &&
            !failed &&
            repeat(3, (at) => <SkeletonBlock key={at} w="100%" h={72} r={16} />)}
          {failed && <StateMessage kind="error" title="加载失败" text="请返回后重试" />}
          {books?.size === 0 && (
            <StateMessage
              title="还没有书籍牌组"
              text={['添加英文书并划词制卡后，', '这里会列出可排序的书']}
            />
          )}
          {books && books.size > 0 && (
            <>
              <p className="t-sub sec">新卡按这个顺序一本一本来；拖住右侧把手调整先后。</p>
              <SortableList
                className="inset-grouped"
                ids={[...books.keys()]}
                onReorder={(ids) => reorder(books, ids)}
                handleLabel={(id) => `拖动调整《${books.get(id)!.name}》的顺序`}
                renderItem={(id) => {
                  const book = books.get(id)!
                  // Book and shelf entry are matched by exact title. Without a match the cover
                  // gets no image address, just the title.
                  const coverUrl = shelf.find(({ title }) => title === book.name)?.cover
                  return <NewCardOrderRow {...book} coverUrl={coverUrl} />
                }}
              />
              <p className="t-small muted">剩余新卡为 0 的书不参与取卡，位置可以随意安排。</p>
            </>
          )}
        </div>
      </main>
    </div>
  )
}

interface NewCardOrderRowProps {
  name: string
  remaining: number
  coverUrl?: string
}

/**
 * A book with no new cards left stays in the list and can be dragged; it is only marked through
 * data-spent for styling.
 */
function NewCardOrderRow({ name, remaining, coverUrl }: NewCardOrderRowProps) {
  return (
    <div className="new-card-order-row" data-spent={remaining === 0 ? '' : undefined}>
      <Cover small title={name} src={coverUrl} />
      <span className="row-main">
        <b className="one-line" lang="en" title={name}>
          {name}
        </b>
        <span className="row-sub num">剩余新卡 {formatCount(remaining)}</span>
      </span>
    </div>
  )
}

/**
 * The decks have to be read first, since the plan is worked out from them. The plan and the counts
 * don't depend on each other and load in parallel.
 */
async function readBookDecks(): Promise<BookDecks> {
  const decks = await getDecks()
  const [{ orderedBookIds }, { cardCounts }] = await Promise.all([
    resolveBookNewCardPlan(collectBookRootDeckIds(decks), decks),
    getAllDeckStats(),
  ])
  const { byId } = indexDecks(decks)
  // Follows the order of the plan, which the page takes over as its own. A deck without statistics
  // counts as having 0 new cards; its name, however, must be found among the decks just read.
  return new Map(
    orderedBookIds.map((id) => [
      id,
      { name: byId.get(id)!.name, remaining: cardCounts.get(id)?.newCount ?? 0 },
    ]),
  )
}
