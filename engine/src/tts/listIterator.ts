/** A cursor over a list that is produced only as far as it is read. */
export class ListIterator<T> {
  readonly #source: Iterator<T>
  readonly #items: T[] = []
  /** −1 before the first move. */
  index = -1

  constructor(
    source: Iterable<T>,
    private readonly onMove: (current: T) => void = () => undefined,
  ) {
    this.#source = source[Symbol.iterator]()
  }

  get current(): T | undefined {
    return this.#items[this.index]
  }

  get hasStarted(): boolean {
    return this.#items.length > 0
  }

  /** The item at an index, without moving to it. */
  at(index: number): T | undefined {
    while (index >= this.#items.length) {
      const { value, done } = this.#source.next()
      if (done) return undefined
      this.#items.push(value)
    }
    return this.#items[index]
  }

  /** Moves to an index; stays when there is no such item. */
  goTo(index: number): T | undefined {
    const item = this.at(index)
    if (!item) return undefined
    this.index = index
    this.onMove(item)
    return item
  }

  next(): T | undefined {
    return this.goTo(this.index + 1)
  }

  last(): T | undefined {
    while (this.at(this.#items.length));
    return this.goTo(this.#items.length - 1)
  }

  /** Moves to the first item of the whole list that passes a test. */
  find(test: (item: T) => boolean): T | undefined {
    for (let index = 0; ; index += 1) {
      const item = this.at(index)
      if (!item) return undefined
      if (test(item)) return this.goTo(index)
    }
  }
}
