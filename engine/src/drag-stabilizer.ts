export interface DragStabilizerConfig {
  /** Cutoff in Hz at rest; a lower one smooths more. */
  minCutoff: number
  /** How fast the cutoff rises with speed, in Hz per px/s. */
  beta: number
  /** Cutoff in Hz for the measured speed itself. */
  dCutoff: number
}

export const DRAG_STABILIZER_DEFAULTS: DragStabilizerConfig = {
  minCutoff: 1,
  beta: 0.08,
  dCutoff: 1,
}

/** Longest step in seconds that counts after a stall. */
const MAX_TE = 0.1
const FRAME = 1 / 60

/**
 * Takes the jitter of a resting finger out of a drag without letting a fast one lag: a low-pass
 * filter whose cutoff rises with the speed. It never passes its input and never moves backwards.
 */
export class DragStabilizer {
  /** The displacement that was last returned, in px. */
  rendered = 0
  readonly #config: DragStabilizerConfig
  #input = 0
  #speed = 0
  #time = 0
  #seeded = false

  constructor(config: Partial<DragStabilizerConfig> = {}) {
    this.#config = { ...DRAG_STABILIZER_DEFAULTS, ...config }
    this.reset()
  }

  /** Begins a gesture at its starting displacement. */
  reset(start = 0): void {
    this.rendered = start
    this.#input = start
    this.#speed = 0
    this.#time = performance.now()
    this.#seeded = false
  }

  /** Takes the gesture's whole displacement and returns the one to draw. */
  update(target: number): number {
    const now = performance.now()
    const elapsed = (now - this.#time) / 1000
    const step = elapsed > 0 ? Math.min(elapsed, MAX_TE) : FRAME
    this.#time = now
    if (this.#seeded) {
      const speed = (target - this.#input) / step
      this.#speed += smoothing(this.#config.dCutoff, step) * (speed - this.#speed)
      const cutoff = this.#config.minCutoff + this.#config.beta * Math.abs(this.#speed)
      this.rendered += smoothing(cutoff, step) * (target - this.rendered)
    } else {
      // The first move already carries the way to where the drag was recognised.
      this.#seeded = true
      this.rendered = target
    }
    this.#input = target
    return this.rendered
  }
}

function smoothing(cutoff: number, step: number): number {
  return 1 / (1 + 1 / (2 * Math.PI * cutoff * step))
}
