import type { ComponentType } from 'react'

/** A screen's code, loaded when it is first needed and kept. */
export interface ScreenCode {
  request: () => Promise<ComponentType>
}

const RETRY_AFTER_MS = 1000

export function screenCode(load: () => Promise<ComponentType>): ScreenCode {
  let loading: Promise<ComponentType> | undefined
  return {
    request: () => {
      loading ??= markWhenFulfilled(
        load().catch((cause) => {
          // React asks again while it reports the failure; only a later visit may load anew.
          setTimeout(() => {
            loading = undefined
          }, RETRY_AFTER_MS)
          throw new Error('页面没有载入，请检查网络后重试', { cause })
        }),
      )
      return loading
    },
  }
}

/**
 * Marks a promise as fulfilled once it is, as React does itself. React then reads it in the same
 * frame instead of waiting for it once more.
 */
function markWhenFulfilled<T>(promise: Promise<T>): Promise<T> {
  promise.then(
    (value) => Object.assign(promise, { status: 'fulfilled', value }),
    () => {},
  )
  return promise
}
