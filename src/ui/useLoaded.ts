import { useEffect, useState } from 'react'

/** State that starts as null and takes what `load` resolves with; `load` must keep its identity. */
export function useLoaded<Value>(load: () => Promise<Value>) {
  const [value, setValue] = useState<Value | null>(null)
  const [failed, setFailed] = useState(false)
  useEffect(() => {
    let mounted = true
    load().then(
      (loaded) => mounted && setValue(loaded),
      (error) => {
        console.error('[settings] Reading failed:', error)
        if (mounted) setFailed(true)
      },
    )
    return () => {
      mounted = false
    }
  }, [load])
  return [value, setValue, failed] as const
}
