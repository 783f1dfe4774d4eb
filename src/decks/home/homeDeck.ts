/*
 * Derives what the home shows from the deck list's state: study totals, the cover deck, a deck's
 * title and path, and the start button. The functions hold no state and write nothing, so equal
 * arguments over unchanged decks give equal results.
 */
import {
  collectBookRootDeckIds,
  type Deck,
  type DeckCounts,
  resolveStudyScope,
} from '../../db/database'
import { fnv1a } from '../../utils/text/fnv1a'
import { formatCount } from '../../utils/text/formatCount'
import type { DeckListState } from '../list/useDecks'

export interface DeckTotals extends DeckCounts {
  due: number
}

interface HomeStartButtonState {
  label: string
  disabled: boolean
  action: 'study' | 'decks' | 'none'
}

type Decks = Pick<DeckListState, 'decks' | 'dueCounts' | 'cardCounts' | 'activeWordbook'>

/** The counts of what the study screen would draw from: the active wordbook, else all books. */
export function activeTotals({ decks, dueCounts, cardCounts, activeWordbook }: Decks): DeckTotals {
  const ids = resolveStudyScope(decks, activeWordbook?.id ?? null)
  // A deck without an entry in a count map adds 0, so totals stay numbers while counts are
  // incomplete.
  const sum = (countOf: (id: number) => number | undefined) =>
    ids.reduce((total, id) => total + (countOf(id) ?? 0), 0)
  return {
    newCount: sum((id) => cardCounts.get(id)?.newCount),
    learnCount: sum((id) => cardCounts.get(id)?.learnCount),
    reviewCount: sum((id) => cardCounts.get(id)?.reviewCount),
    totalCount: sum((id) => cardCounts.get(id)?.totalCount),
    due: sum((id) => dueCounts.get(id)),
  }
}

/** The active wordbook, else the book of the day, preferring books with something to study. */
export function coverDeckOf(state: Decks, dayKey: string): Deck | null {
  const { decks, dueCounts, cardCounts, activeWordbook } = state
  if (activeWordbook) return activeWordbook
  const books = collectBookRootDeckIds(decks)
  // A count of 0 and a missing count are both falsy, so neither makes a book count as waiting.
  const waiting = books.filter((id) => cardCounts.get(id)?.newCount || dueCounts.get(id))
  const picked = pickDaily(waiting.length > 0 ? waiting : books, dayKey)
  return decks.find(({ id }) => id === picked) ?? null
}

function pickDaily(sortedIds: readonly number[], dayKey: string): number | null {
  // The pick holds for a day only while the list stays the same. An empty list makes the remainder
  // NaN, so the lookup gives undefined and the result is null.
  return sortedIds[fnv1a(dayKey) % sortedIds.length] ?? null
}

/** A name such as "词书 / 六级" is shown as a title under its path. */
export function splitDeckName(name: string): { title: string; parentPath: string } {
  // "A / B / C" gives title "C" and path "A / B"; a name without the separator gives an empty
  // path.
  const path = name.split(' / ')
  return { title: path.pop()!, parentPath: path.join(' / ') }
}

export function homeStartButtonState({
  hasDeck,
  due,
  newCount,
  total,
}: {
  hasDeck: boolean
  due: number
  newCount: number
  total: number
}): HomeStartButtonState {
  const study = (what: string) =>
    ({ label: `开始学习 · ${what}`, disabled: false, action: 'study' }) as const
  // The order matters: due cards come before new ones. With 12 due and 5 new the label says to
  // review 12 first; with 12 due and none new it just says to review 12.
  if (!hasDeck) return { label: '去选择牌组', disabled: false, action: 'decks' }
  if (total <= 0) return { label: '暂无卡片', disabled: true, action: 'none' }
  if (due > 0)
    return study(newCount > 0 ? `先复习 ${formatCount(due)} 张` : `复习 ${formatCount(due)} 张`)
  if (newCount > 0) return study('学新卡')
  return { label: '今日无待学卡片', disabled: true, action: 'none' }
}
