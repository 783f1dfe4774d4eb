import { useEffect, useState } from 'react'

/** State that starts as null and takes what `load` resolves with; `load` must keep its identity. */
export function useLoaded<Value>(load: () => Promise<Value>) {
  const [value, setValue] = useState<Value | null>(null)
  useEffect(() => {
    let mounted = true
    load().then(
      (loaded) => mounted && setValue(loaded),
      (error) => console.error('[settings] Reading failed:', error),
    )
    return () => {
      mounted = false
    }
  }, [load])
  return [value, setValue] as const
}
