/*
 * Renders three blocks of the bookstore: links to the categories, a short preview of the curated
 * collections, and the card that leads to the shared list. What they show comes from constants and
 * from props, and none of them keeps state or loads anything. A tap has one effect, a route change
 * through `navigateTo`.
 */
import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { Icon, type IconName } from '../../ui/icons/Icon'
import { formatCount } from '../../utils/text/formatCount'
import { BOOKSTORE_CATEGORIES } from '../catalog/catalogTerms'
import type { CurationWithBooks } from '../catalog/curations'
import type { SharedListStatus } from '../sharedList/useSharedBooks'
import { CollectionRows } from './CollectionRows'

const DISCOVER_COLLECTION_ROWS = 3

/**
 * Looked up by the category name itself, which is also the tile's label and the argument of its
 * route. Renaming a category therefore means renaming its key here.
 */
const CATEGORY_ICONS: Record<(typeof BOOKSTORE_CATEGORIES)[number], IconName> = {
  经典文学: 'book',
  推理悬疑: 'search',
  冒险与幻想: 'globe',
  童话与童书: 'star',
  诗歌: 'moon',
  戏剧: 'user',
  纪实与思想: 'pencil',
}

export function CategoryTiles() {
  const tile = (label: string, icon: IconName, path: string) => (
    <button key={label} type="button" onClick={() => navigateTo(path)}>
      <Icon name={icon} />
      {label}
    </button>
  )
  return (
    <nav className="inset-grouped discover-categories" aria-label="分类">
      {BOOKSTORE_CATEGORIES.map((name) =>
        tile(name, CATEGORY_ICONS[name], ROUTES.bookstoreCategory(name)),
      )}
      {tile('全部', 'layers', ROUTES.bookstoreAllBooks)}
    </nav>
  )
}

export function DiscoverCollections({
  collections,
  coversEnabled,
}: {
  collections: CurationWithBooks[]
  coversEnabled: boolean
}) {
  // Without this, an empty list would leave a labelled section with a button offering to show 0
  // collections.
  if (collections.length === 0) return null
  // The rows stop at three while the button tells the full count: 8 collections give 3 rows and
  // "查看全部 8 个集合". With 2 collections the button is still there.
  return (
    <section className="discover-collections" aria-label="编辑集合">
      <CollectionRows
        collections={collections.slice(0, DISCOVER_COLLECTION_ROWS)}
        coversEnabled={coversEnabled}
      />
      <Button small variant="plain" onClick={() => navigateTo(ROUTES.bookstoreCollections)}>
        查看全部 {collections.length} 个集合
      </Button>
    </section>
  )
}

export function SharedListEntry({ status, total }: { status: SharedListStatus; total: number }) {
  // The account screen gets the bookstore as `from` in its route state. An error never gets here,
  // because the button is disabled then.
  const open = () =>
    status === 'signed-out'
      ? navigateTo(ROUTES.settingsAccount, { state: { from: ROUTES.bookstore } })
      : navigateTo(ROUTES.bookstoreShared)
  return (
    <button
      type="button"
      className="card discover-card"
      disabled={status === 'error'}
      onClick={open}
    >
      <span className="row-main">
        <b>众荐书目</b>
        <small>{describeSharedList(status, total)}</small>
      </span>
      <Icon name="chevron" className="chevron" />
    </button>
  )
}

function describeSharedList(status: SharedListStatus, total: number): string {
  if (status === 'signed-out') return '登录后可查看其他读者分享的书'
  if (status === 'error') return '暂时读取不到，稍后再试'
  // Tested before loading, so a total that is already known stays visible during a reload. The
  // loading text needs both that status and a total of 0.
  if (total > 0) return `其他读者推荐的 ${formatCount(total)} 本书 · 按你的水平标好档位`
  return status === 'loading' ? '正在读取共享书目…' : '还没有人推荐，来做第一个'
}
