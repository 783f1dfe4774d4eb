export type ReaderState = 'idle' | 'loading' | 'positioning' | 'ready' | 'error'

const OPENING: ReaderState[] = ['idle', 'loading', 'positioning']

const READER_LOAD_TRANSITIONS = {
  START_LOAD: { from: ['idle'], to: 'loading' },
  BOOK_LOADED: { from: ['loading'], to: 'positioning' },
  POSITIONED: { from: OPENING, to: 'ready' },
  ERROR: { from: OPENING, to: 'error' },
  CHANGE_STYLE: { from: ['ready'], to: 'positioning' },
  GO_TO_CFI: { from: ['ready'], to: 'positioning' },
} satisfies Record<string, { from: ReaderState[]; to: ReaderState }>

/** How far the opening of one book has got. No event leaves "error". */
export class ReaderStateMachine {
  state: ReaderState = 'idle'

  /** False when the event is not allowed in the current state, which then stays. */
  transition(event: keyof typeof READER_LOAD_TRANSITIONS): boolean {
    const { from, to } = READER_LOAD_TRANSITIONS[event]
    if (!from.some((state) => state === this.state)) {
      console.warn(
        `[ReaderStateMachine] Invalid transition: ${this.state} → ${event} (allowed from: ${from.join(', ')})`,
      )
      return false
    }
    this.state = to
    return true
  }
}
