import { CardTurn, type TurnCards, type TurnDirection } from './card-turn'
import { drawMarks } from './cards/cardMarks'
import { columnCount, columnRange } from './cards/chapterColumns'
import { makeCard, makeWarmCard, setHidden, stampOf, type WarmCard } from './cards/pageCard'
import type { CardGestureProvider } from './cards/provider'
import type { ColumnCard } from './column-clone'
import { clamp } from './shared/clamp'

export type { CardGeometry, CardGestureProvider } from './cards/provider'

/** What one layer hands to the next, so that a change of mode costs no new cards. */
export interface CardGestureCache {
  /** Hidden cards in the chapter document, by column. */
  warm: Map<number, WarmCard>
}

/** The page follows the finger at this rate when it is pulled beyond its chapter. */
const PULL_DAMP = 0.55
/** Share of the page width at which a pull is full and jumps to the next chapter. */
const PULL_CAP_RATIO = 0.22

const WARM_UP_DELAY = 320
const WARM_UP_STEP = 60

/**
 * Turns the pages of a chapter as cards. The page beneath is always the renderer's own; a copy of the
 * page that moves lies over it, and the renderer jumps from column to column while that copy hides
 * it. Every jump therefore happens in the same task as the state that covers it.
 */
export class CardGestureLayer {
  readonly #provider: CardGestureProvider
  #turn: CardTurn | null
  #direction: TurnDirection | null = null
  #startColumn = 0
  /** The cards of the current turn. */
  #cards: ColumnCard[] = []
  /** A pull at the edge of the chapter, with the way of the page in px. */
  #pull: { direction: TurnDirection; displacement: number } | null = null
  #warm = new Map<number, WarmCard>()
  #warmTimer: ReturnType<typeof setTimeout> | undefined

  constructor(provider: CardGestureProvider, cache: CardGestureCache | null = null) {
    this.#provider = provider
    this.#turn = this.#newTurn()
    if (cache) this.#adopt(cache)
  }

  /** True from the first move of a turn or pull until it has settled. */
  get active(): boolean {
    return !!this.#pull || !!this.#turn?.active
  }

  get busy(): boolean {
    return this.active
  }

  /** Starts a turn, or a pull where the chapter ends; false when there is nothing to turn to. */
  begin(direction: TurnDirection, startX: number): boolean {
    if (!this.#turn) return false
    this.#startColumn = this.#provider.getCurrentColumn()
    this.#turn.pageWidth = this.#provider.getGeometry().pageWidth
    this.#direction = direction
    const doc = this.#provider.getDoc()
    const target = this.#targetOf(direction)
    if (doc && target >= 0 && target < columnCount(doc, this.#provider)) {
      if (this.#turn.begin(direction, startX)) return true
    } else if (doc && this.#provider.hasAdjacent?.(direction)) {
      this.#pull = { direction, displacement: 0 }
      return true
    }
    this.#direction = null
    return false
  }

  /** Takes the finger's position on the screen and its way since the touch began. */
  move(x: number, deltaX: number): void {
    if (!this.#pull) {
      this.#turn?.move(x, deltaX)
      return
    }
    const cap = this.#pullCap()
    const way = deltaX * PULL_DAMP
    const { direction } = this.#pull
    const displacement = direction === 'next' ? clamp(way, -cap, 0) : clamp(way, 0, cap)
    this.#pull.displacement = displacement
    this.#provider.setBoundaryPull?.(direction, displacement, Math.abs(displacement) / cap)
  }

  /** Ends the gesture as the finger left it. A jump to another chapter is not waited for. */
  settleByGesture(): Promise<void> {
    if (!this.#pull) return this.#turn?.settleByGesture() ?? Promise.resolve()
    const { direction, displacement } = this.#pull
    // Half a pixel only absorbs rounding.
    const full = Math.abs(displacement) >= this.#pullCap() - 0.5
    this.#pull = null
    this.#direction = null
    const springBack = () => this.#provider.clearBoundaryPull?.(true)
    const jump = full ? this.#provider.jumpChapter?.(direction) : undefined
    if (jump) jump.then((jumped) => jumped || springBack(), springBack)
    else springBack()
    return Promise.resolve()
  }

  /** Called for a new touch: completes a turn that is already decided and takes back any other. */
  interrupt(): void {
    if (this.#pull) {
      this.#pull = null
      this.#direction = null
      this.#provider.clearBoundaryPull?.(true)
      return
    }
    if (!this.#turn?.active) return
    const committed = this.#turn.settleCommit === true
    if (committed && this.#direction === 'prev') this.#provider.instantJump(this.#startColumn - 1)
    if (!committed && this.#direction === 'next') this.#provider.instantJump(this.#startColumn)
    this.#removeCards()
    this.#discardWarmCards()
    this.#turn.destroy()
    this.#turn = this.#newTurn()
    this.#direction = null
    if (committed) this.#provider.reportRelocate()
    this.#provider.clipOverlayer?.(null)
  }

  /** Leaves the page as it was before the gesture. The layer is not used again. */
  destroy(): void {
    if (this.#pull) this.#provider.clearBoundaryPull?.(false)
    else if (this.#turn?.active && this.#direction === 'next') {
      this.#provider.instantJump(this.#startColumn)
    }
    this.#pull = null
    this.#turn?.destroy()
    this.#turn = null
    this.#removeCards()
    this.#direction = null
    this.#provider.clipOverlayer?.(null)
    this.#discardWarmCards()
  }

  /** Hands over the cards made in advance; must come before `destroy`. */
  takeCache(): CardGestureCache {
    clearTimeout(this.#warmTimer)
    const cache = { warm: this.#warm }
    this.#warm = new Map()
    return cache
  }

  /** Makes the cards that the next turns will need, one by one, so that no single task is long. */
  prewarm(): void {
    const doc = this.#provider.getDoc()
    if (!doc || this.active) return
    const current = this.#provider.getCurrentColumn()
    const wanted = [current, current - 1].filter(
      (column) =>
        column >= 0 && column < columnCount(doc, this.#provider) && !this.#warm.has(column),
    )
    const step = () => {
      const column = wanted.shift()
      if (column === undefined || this.active || this.#provider.getDoc() !== doc) return
      const range = columnRange(doc, this.#provider, column)
      const card = range && makeWarmCard(doc, range, this.#provider.getGeometry())
      if (card) this.#warm.set(column, card)
      this.#warmTimer = setTimeout(step, WARM_UP_STEP)
    }
    clearTimeout(this.#warmTimer)
    this.#warmTimer = setTimeout(step)
  }

  /** The page colour changed, and the cards made in advance still have the old one. */
  invalidateTheme(): void {
    this.#discardWarmCards()
  }

  #newTurn(): CardTurn {
    const provider = this.#provider
    const turn = new CardTurn({
      pageWidth: provider.getGeometry().pageWidth,
      getCards: (direction) => this.#takeCards(direction),
      onCommit: (direction) => {
        if (direction === 'prev') provider.instantJump(this.#startColumn - 1)
        this.#endTurn()
        provider.reportRelocate()
      },
      onCancel: () => {
        if (this.#direction === 'next') provider.instantJump(this.#startColumn)
        this.#endTurn()
      },
      // The marks of the chapter lie above the card and must end where it begins.
      onRender: (offset) => provider.clipOverlayer?.(this.#screenX() + offset + turn.pageWidth),
    })
    return turn
  }

  #endTurn(): void {
    this.#removeCards()
    this.#provider.clipOverlayer?.(null)
    this.#direction = null
    this.#discardWarmCards()
    this.#warmTimer = setTimeout(() => this.prewarm(), WARM_UP_DELAY)
  }

  /** The card to move, laid over the screen, with the page to uncover already beneath it. */
  #takeCards(direction: TurnDirection): TurnCards | null {
    const provider = this.#provider
    const doc = provider.getDoc()
    this.#removeCards()
    const [current, target] = [this.#startColumn, this.#targetOf(direction)]
    const count = doc ? columnCount(doc, provider) : 0
    trace(`getCards(${direction}) cur=${current} target=${target} ranges=${count}`)
    const refuse = (reason: string) => {
      trace(`getCards(${direction}) fail: ${reason}`)
      return null
    }
    if (!doc) return refuse('doc null')
    if (target < 0 || target >= count) return refuse(`bounds target=${target} ranges=${count}`)
    const column = direction === 'next' ? current : target
    const range = columnRange(doc, provider, column)
    if (!range) return refuse(`ranges[${column}] empty column`)
    const card = this.#takeCard(column, doc, range)
    if (!card) return refuse('makeCard null')

    drawMarks(card, column, doc, provider)
    if (direction === 'next') {
      provider.instantJump(target)
      // The jump moved the chapter's frame, and the card in it.
      card.style.left = `${this.#screenX()}px`
    }
    const { pageWidth } = provider.getGeometry()
    provider.clipOverlayer?.(this.#screenX() + (direction === 'next' ? pageWidth : 0))
    return { top: card }
  }

  #takeCard(column: number, doc: Document, range: Range): ColumnCard | null {
    const geometry = this.#provider.getGeometry()
    const warm = this.#warm.get(column)
    this.#warm.delete(column)
    if (warm && warm.__nuvikStamp !== stampOf(doc, range, geometry)) warm.remove()
    const card = warm?.isConnected ? warm : makeCard(doc, range, geometry)
    if (!card) return null
    setHidden(card, false)
    card.style.left = `${this.#screenX()}px`
    this.#cards.push(card)
    return card
  }

  #removeCards(): void {
    for (const card of this.#cards) card.remove()
    this.#cards = []
  }

  #discardWarmCards(): void {
    clearTimeout(this.#warmTimer)
    for (const card of this.#warm.values()) card.remove()
    this.#warm.clear()
  }

  /** Keeps the cards of a former layer that belong to the chapter on screen. */
  #adopt({ warm }: CardGestureCache): void {
    const doc = this.#provider.getDoc()
    for (const [column, card] of warm) {
      if (doc && card.ownerDocument === doc && card.isConnected) this.#warm.set(column, card)
      else card.remove()
    }
  }

  #targetOf(direction: TurnDirection): number {
    return this.#startColumn + (direction === 'next' ? 1 : -1)
  }

  #screenX(): number {
    return this.#provider.getScreenX?.() ?? 0
  }

  #pullCap(): number {
    return this.#provider.getGeometry().pageWidth * PULL_CAP_RATIO
  }
}

/** The diagnostic pages collect here why a gesture got no card. */
function trace(text: string): void {
  const log = (globalThis as { __nuvikGestureDebug?: unknown }).__nuvikGestureDebug
  if (Array.isArray(log)) log.push(text)
}
