/** Notifies its listeners of an event. */
interface Emitter<Args extends unknown[]> {
  /** Returns the function that removes the listener again. */
  subscribe: (listener: (...args: Args) => void) => () => void
  emit: (...args: Args) => void
  hasListeners: () => boolean
}

/** One value that lives outside React. Its members work unbound. */
export interface Store<State> {
  get: () => State
  /** Replaces the value and notifies the listeners, unless it is the same value. */
  set: (next: State) => void
  subscribe: (listener: () => void) => () => void
}

/** With `onListenerError`, a listener that throws stops neither the others nor the sender. */
export function createEmitter<Args extends unknown[] = []>(
  onListenerError?: (error: unknown) => void,
): Emitter<Args> {
  const listeners = new Set<(...args: Args) => void>()
  return {
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    emit(...args) {
      // A copy, since listeners may subscribe and unsubscribe while they are called.
      for (const listener of [...listeners]) {
        try {
          listener(...args)
        } catch (error) {
          if (!onListenerError) throw error
          onListenerError(error)
        }
      }
    },
    hasListeners: () => listeners.size > 0,
  }
}

export function createStore<State>(initial: State): Store<State> {
  let state = initial
  const changes = createEmitter()
  return {
    get: () => state,
    set(next) {
      if (Object.is(next, state)) return
      state = next
      changes.emit()
    },
    subscribe: changes.subscribe,
  }
}
