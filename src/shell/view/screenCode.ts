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
      loading ??= readable(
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

/** React reads a promise that says so itself in the same frame, without waiting for it once more. */
function readable<T>(promise: Promise<T>): Promise<T> {
  promise.then(
    (value) => Object.assign(promise, { status: 'fulfilled', value }),
    () => {},
  )
  return promise
}
