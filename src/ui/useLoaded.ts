import { useCallback, useEffect, useState } from 'react'

/**
 * What `load` resolves with, `known` until then. Another `load` starts anew, so it must keep its
 * identity between renders; its signal tells that the result is no longer wanted.
 */
export function useLoaded<Value>(
  load: (signal: AbortSignal) => Promise<Value>,
  /** Names the caller in the log. */
  tag: string,
  {
    /** Whether the value of a former `load` stays until the next one is there. */
    keepValue = false,
    known,
  }: { keepValue?: boolean; known?: Value } = {},
) {
  const [request, setRequest] = useState({ load })
  const [value, setValue] = useState(known)
  const [failed, setFailed] = useState(false)
  if (request.load !== load) {
    setRequest({ load })
    setFailed(false)
    if (!keepValue) setValue(known)
  }

  useEffect(() => {
    const controller = new AbortController()
    const { signal } = controller
    request.load(signal).then(
      (loaded) => signal.aborted || setValue(loaded),
      (error) => {
        console.error(`[${tag}] Loading failed:`, error)
        if (!signal.aborted) setFailed(true)
      },
    )
    return () => controller.abort()
  }, [request, tag])

  /** Loads again; a value that is there stays meanwhile. */
  const retry = useCallback(() => {
    setFailed(false)
    setRequest(({ load }) => ({ load }))
  }, [])

  /** `setValue` is for changes that the screen makes itself. */
  return { value, failed, retry, setValue }
}
