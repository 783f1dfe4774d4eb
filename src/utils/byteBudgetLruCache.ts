/** Keeps what was used last, up to a number of bytes. */
export class ByteBudgetLruCache<Key, Value> {
  /** In the order of use, the oldest first. */
  private readonly map = new Map<Key, Value>()
  usedBytes = 0

  constructor(
    readonly budget: number,
    private readonly sizeOf: (value: Value) => number,
    /** Told of every value that leaves, except one that `set` replaces. */
    private readonly onEvict?: (key: Key, value: Value) => void,
  ) {}

  get(key: Key): Value | undefined {
    if (!this.map.has(key)) return undefined
    const value = this.map.get(key)!
    this.map.delete(key)
    this.map.set(key, value)
    return value
  }

  has(key: Key): boolean {
    return this.map.has(key)
  }

  /** A value larger than the whole budget is kept alone. */
  set(key: Key, value: Value): void {
    const size = this.sizeOf(value)
    if (this.map.has(key)) this.remove(key)
    for (const oldest of this.map.keys()) {
      if (this.usedBytes + size <= this.budget) break
      this.delete(oldest)
    }
    this.map.set(key, value)
    this.usedBytes += size
  }

  delete(key: Key): boolean {
    if (!this.map.has(key)) return false
    const value = this.remove(key)
    this.onEvict?.(key, value)
    return true
  }

  clear(): void {
    for (const key of this.map.keys()) this.delete(key)
  }

  private remove(key: Key): Value {
    const value = this.map.get(key)!
    this.usedBytes -= this.sizeOf(value)
    this.map.delete(key)
    return value
  }
}
