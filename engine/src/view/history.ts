/** Whatever was navigated to: a CFI or an href, a section index, or a fraction of the book. */
export type ViewTarget = string | number | { fraction: number }

/** The places the reader jumped to, for going back and forward. */
export class History extends EventTarget {
  #states: ViewTarget[] = []
  #index = -1

  get canGoBack(): boolean {
    return this.#index > 0
  }

  get canGoForward(): boolean {
    return this.#index < this.#states.length - 1
  }

  pushState(state: ViewTarget): void {
    const current = this.#states[this.#index]
    if (state === current) return
    const fraction = fractionOf(current)
    if (fraction && fraction === fractionOf(state)) return
    this.#index += 1
    this.#states.splice(this.#index, Infinity, state)
    this.dispatchEvent(new Event('index-change'))
    this.dispatchEvent(new CustomEvent('pushstate', { detail: state }))
  }

  /** Keeps the current entry at the place that the reader has moved on to. */
  replaceState(state: ViewTarget): void {
    if (this.#index >= 0) this.#states[this.#index] = state
  }

  back(): void {
    if (this.canGoBack) this.#move(-1)
  }

  forward(): void {
    if (this.canGoForward) this.#move(1)
  }

  clear(): void {
    this.#states = []
    this.#index = -1
  }

  #move(step: number): void {
    this.#index += step
    const state = this.#states[this.#index]
    this.dispatchEvent(new CustomEvent('popstate', { detail: { state } }))
    this.dispatchEvent(new Event('index-change'))
  }
}

function fractionOf(state: ViewTarget | undefined): number | undefined {
  return typeof state === 'object' ? state.fraction : undefined
}
