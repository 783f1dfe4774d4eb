import { clamp } from './shared/clamp'

export type TurnDirection = 'next' | 'prev'

/** The elements of one turn; the page beneath is usually the chapter itself. */
export interface TurnCards {
  top: HTMLElement
  bottom?: HTMLElement | null
}

export interface CardTurnConfig {
  /** Length of every settle animation, in ms. */
  duration: number
  /** A release beyond this share of the page turns it. */
  commitRatio: number
  /** On wide pages this distance in px is enough. */
  commitMaxPx: number
  /** A faster drag (px/ms) is a flick, which turns the page from `flickMinDrag` px on. */
  flickVelocity: number
  flickMinDrag: number
}

export const CARD_TURN_DEFAULTS: CardTurnConfig = {
  duration: 320,
  commitRatio: 0.22,
  commitMaxPx: 64,
  flickVelocity: 0.35,
  flickMinDrag: 24,
}

/** A card that leaves goes this much further, so that its shadow leaves with it. */
const SETTLE_OVERSHOOT = 64
const SHADOW_STEPS = 20

export interface CardTurnOptions {
  /** Supplies the cards of a turn; without a top card there is no turn. */
  getCards: (direction: TurnDirection) => TurnCards | null | undefined
  pageWidth: number
  /** Both must hide the cards at once: the same task moves them back to their place. */
  onCommit: (direction: TurnDirection) => void
  onCancel: () => void
  onRender?: (offset: number, direction: TurnDirection) => void
  config?: Partial<CardTurnConfig>
}

interface Turn extends TurnCards {
  direction: TurnDirection
  /** Translation of the top card: 0 covers the screen, minus the page width lies beside it. */
  offset: number
  startedAt: number
  peakSpeed: number
  last: { x: number; t: number }
  shadow: number
  settling?: Settling
}

interface Settling {
  commit: boolean
  frame: number
  done: () => void
}

/**
 * One page turned as a card: the top card follows the finger and slides out to the left ("next") or
 * in from there ("prev"). The caller owns the cards; this only moves them.
 */
export class CardTurn {
  pageWidth: number
  /** Speed of the last move in px/ms, positive to the right. */
  velocity = 0
  readonly config: CardTurnConfig
  readonly #options: CardTurnOptions
  #turn: Turn | null = null

  constructor(options: CardTurnOptions) {
    this.#options = options
    this.pageWidth = options.pageWidth
    this.config = { ...CARD_TURN_DEFAULTS, ...options.config }
  }

  get active(): boolean {
    return this.#turn !== null
  }

  get direction(): TurnDirection | null {
    return this.#turn?.direction ?? null
  }

  get settling(): boolean {
    return !!this.#turn?.settling
  }

  /** Whether the settling turn turns the page; null while the finger still holds the card. */
  get settleCommit(): boolean | null {
    return this.#turn?.settling?.commit ?? null
  }

  /** False when there is no card to turn. A turn still in progress is dropped where it is. */
  begin(direction: TurnDirection, startX: number): boolean {
    this.#drop()
    const cards = this.#options.getCards(direction)
    if (!cards?.top) return false
    const now = performance.now()
    const offset = direction === 'prev' ? -this.pageWidth : 0
    this.velocity = 0
    this.#turn = {
      ...cards,
      direction,
      offset,
      startedAt: now,
      peakSpeed: 0,
      last: { x: startX, t: now },
      shadow: -1,
    }
    translate(cards.top, offset)
    return true
  }

  /** Takes the finger's position on the screen and its way since the touch began. */
  move(x: number, deltaX: number): void {
    const turn = this.#turn
    if (!turn) return
    const now = performance.now()
    this.velocity = (x - turn.last.x) / Math.max(1, now - turn.last.t)
    const speed = turn.direction === 'next' ? -this.velocity : this.velocity
    turn.peakSpeed = Math.max(turn.peakSpeed, speed)
    turn.last = { x, t: now }
    const offset = turn.direction === 'next' ? deltaX : deltaX - this.pageWidth
    this.#render(turn, clamp(offset, -this.pageWidth, 0))
  }

  /** Turns the page or takes it back, as the way and the speed of the finger say. */
  settleByGesture(): Promise<void> {
    const turn = this.#turn
    if (!turn) return Promise.resolve()
    const { commitRatio, commitMaxPx, flickVelocity, flickMinDrag } = this.config
    const width = this.pageWidth || 1
    const drag = turn.direction === 'next' ? -turn.offset : this.pageWidth + turn.offset
    const elapsed = Math.max(1, performance.now() - turn.startedAt)
    const flick = Math.max(turn.peakSpeed, drag / elapsed) > flickVelocity && drag >= flickMinDrag
    return this.settle(flick || drag / width > Math.min(commitRatio, commitMaxPx / width))
  }

  settle(commit: boolean): Promise<void> {
    const turn = this.#turn
    if (!turn) return Promise.resolve()
    stop(turn)
    const start = turn.offset
    const leaves = (turn.direction === 'next') === commit
    const end = leaves ? -(this.pageWidth + SETTLE_OVERSHOOT) : 0
    const startedAt = performance.now()
    return new Promise((done) => {
      const settling: Settling = { commit, frame: 0, done }
      const step = (now: number) => {
        const time = clamp((now - startedAt) / this.config.duration, 0, 1)
        this.#render(turn, start + (end - start) * (1 - (1 - time) ** 3))
        if (time < 1) settling.frame = requestAnimationFrame(step)
        else this.#finish(turn, settling)
      }
      turn.settling = settling
      settling.frame = requestAnimationFrame(step)
    })
  }

  cancel(): void {
    void this.settle(false)
  }

  /** Stops at once; no callback runs. */
  destroy(): void {
    if (this.#turn) release(this.#turn)
    this.#drop()
  }

  #finish(turn: Turn, { commit, done }: Settling): void {
    release(turn)
    try {
      // The turn counts as running until the callback has hidden the card.
      if (commit) this.#options.onCommit(turn.direction)
      else this.#options.onCancel()
    } finally {
      if (this.#turn === turn) this.#turn = null
      done()
    }
  }

  #drop(): void {
    if (this.#turn) stop(this.#turn)
    this.#turn = null
  }

  #render(turn: Turn, offset: number): void {
    turn.offset = offset
    translate(turn.top, offset)
    this.#options.onRender?.(offset, turn.direction)
    const shadow = Math.round(Math.min(1, Math.abs(offset) / (this.pageWidth || 1)) * SHADOW_STEPS)
    if (shadow === turn.shadow) return
    turn.shadow = shadow
    turn.top.style.boxShadow = shadowOf(shadow / SHADOW_STEPS)
  }
}

/** Three-dimensional, so that the card gets a layer of its own and moves without being repainted. */
function translate(card: HTMLElement, x: number): void {
  card.style.transform = `translate3d(${x}px, 0, 0)`
}

/** The shadow on the uncovered page deepens as the card moves away. */
function shadowOf(distance: number): string {
  if (distance === 0) return ''
  const x = (6 + 10 * distance).toFixed(1)
  const blur = (16 + 24 * distance).toFixed(1)
  return `${x}px 0 ${blur}px rgba(0, 0, 0, ${(0.12 + 0.23 * distance).toFixed(3)})`
}

function stop({ settling }: Turn): void {
  if (!settling) return
  cancelAnimationFrame(settling.frame)
  settling.done()
}

function release({ top, bottom }: Turn): void {
  top.style.transform = ''
  top.style.zIndex = ''
  top.style.boxShadow = ''
  if (bottom) bottom.style.transform = ''
}
