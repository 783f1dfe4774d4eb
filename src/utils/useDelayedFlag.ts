import { useEffect, useState } from 'react'

/** True once the flag has stayed true for the delay, false at once when it turns false. */
export function useDelayedFlag(flag: boolean, delayMs: number): boolean {
  const [passed, setPassed] = useState(false)
  if (passed && !flag) setPassed(false)
  useEffect(() => {
    if (!flag) return
    const timer = setTimeout(() => setPassed(true), delayMs)
    return () => clearTimeout(timer)
  }, [flag, delayMs])
  return flag && passed
}
