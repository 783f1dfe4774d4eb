/**
 * What the oldest web views still served, those of Chrome 89, lack of the language. Import it before
 * anything else: other modules may use these functions as soon as they load.
 */

type Test<T> = (item: T, index: number, list: readonly T[]) => unknown

add(Array.prototype, {
  at,
  findLastIndex,
  findLast<T>(this: readonly T[], test: Test<T>) {
    return this[findLastIndex.call(this, test as Test<unknown>)]
  },
  toReversed<T>(this: readonly T[]) {
    return [...this].reverse()
  },
  toSorted<T>(this: readonly T[], compare?: (a: T, b: T) => number) {
    return [...this].sort(compare)
  },
  toSpliced<T>(this: readonly T[], ...change: [start: number, count: number, ...items: T[]]) {
    const copy = [...this]
    copy.splice(...change)
    return copy
  },
  with<T>(this: readonly T[], index: number, item: T) {
    const copy = [...this]
    copy[index < 0 ? copy.length + index : index] = item
    return copy
  },
})
add(Object.getPrototypeOf(Uint8Array.prototype), { at })
add(String.prototype, { at })
add(Object, {
  // Building the site would turn a call of `hasOwnProperty` into one of this very function.
  hasOwn: (object: object, key: PropertyKey) =>
    Object.getOwnPropertyDescriptor(object, key) !== undefined,
})
add(AbortSignal, {
  timeout(milliseconds: number) {
    const controller = new AbortController()
    setTimeout(() => controller.abort(), milliseconds)
    return controller.signal
  },
})
add(AbortSignal.prototype, {
  throwIfAborted(this: AbortSignal) {
    if (this.aborted) throw this.reason ?? new DOMException('Aborted', 'AbortError')
  },
})

function add(target: object, members: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(members)) {
    if (name in target) continue
    Object.defineProperty(target, name, { value, writable: true, configurable: true })
  }
}

function at<T>(this: ArrayLike<T>, index: number): T | undefined {
  const place = Math.trunc(index) || 0
  return this[place < 0 ? this.length + place : place]
}

function findLastIndex<T>(this: readonly T[], test: Test<T>): number {
  let index = this.length - 1
  while (index >= 0 && !test(this[index]!, index, this)) index -= 1
  return index
}
