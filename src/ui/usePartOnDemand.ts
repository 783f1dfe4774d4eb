import { type ComponentType, useState } from 'react'
import { errorMessage } from '../utils/errorMessage'
import { showToast } from './overlays/useToast'

/**
 * A part of a screen whose code comes when the part is first wanted. `request` resolves to false,
 * after a message, when the code can't be had; the next request tries again.
 */
export function usePartOnDemand<Props>(load: () => Promise<ComponentType<Props>>) {
  const [Part, setPart] = useState<ComponentType<Props> | null>(null)
  const [isLoading, setLoading] = useState(false)

  async function request(): Promise<boolean> {
    if (Part) return true
    setLoading(true)
    try {
      const loaded = await load()
      setPart(() => loaded)
      return true
    } catch (error) {
      console.warn('[usePartOnDemand]', error)
      showToast(errorMessage(error), { tone: 'error' })
      return false
    } finally {
      setLoading(false)
    }
  }
  return { Part, isLoading, request }
}
