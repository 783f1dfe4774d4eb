import { useCallback, useEffect, useState } from 'react'
import { useAuth } from '../../platform/account/AuthProvider'

/** The ways to sign in. A start without network leaves them unknown, so the page asks again. */
export function useIdentities() {
  const { status, identities, refresh } = useAuth()
  const [isAsking, setAsking] = useState(true)
  const isUnknown = status === 'authenticated' && identities === null
  const ask = useCallback(async () => {
    setAsking(true)
    await refresh()
    setAsking(false)
  }, [refresh])
  useEffect(() => {
    if (isUnknown) ask()
  }, [isUnknown, ask])
  return { identities, isAsking, ask }
}
