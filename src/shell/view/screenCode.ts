import type { ComponentType } from 'react'

/** A screen's code, loaded when it is first needed and kept. */
export interface ScreenCode {
  loaded?: ComponentType
  request: () => Promise<ComponentType>
}

const RETRY_AFTER_MS = 1000

export function screenCode(load: () => Promise<ComponentType>): ScreenCode {
  let loading: Promise<ComponentType> | undefined
  const code: ScreenCode = {
    request: () => {
      loading ??= load().then(
        (component) => {
          code.loaded = component
          return component
        },
        (cause) => {
          // React asks again while it reports the failure; only a later visit may load anew.
          setTimeout(() => {
            loading = undefined
          }, RETRY_AFTER_MS)
          throw new Error('页面没有载入，请检查网络后重试', { cause })
        },
      )
      return loading
    },
  }
  return code
}
