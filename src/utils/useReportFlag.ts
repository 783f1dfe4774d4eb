import { useEffectEvent, useLayoutEffect } from 'react'

/** Tells a parent when the flag turns true, and when it turns false again or the component unmounts. */
export function useReportFlag(flag: boolean, onChange?: (flag: boolean) => void): void {
  const report = useEffectEvent((value: boolean) => onChange?.(value))
  useLayoutEffect(() => {
    if (!flag) return
    report(true)
    return () => void report(false)
  }, [flag])
}
