import { useEffect, useEffectEvent } from 'react'
import { useLocation, useNavigate } from 'react-router-dom'
import { nativeBridge } from '../nativeBridge'
import { ROUTES } from '../navigation/routes'
import { isLegacyAppInstalled, isMigrationDismissed } from './legacyApp'

/** Leads to the migration guide when the app opens on its home page beside its former edition. */
export function MigrationCheck() {
  const { pathname } = useLocation()
  const navigate = useNavigate()
  const isDue = useEffectEvent(
    () => nativeBridge.isNative() && pathname === ROUTES.flashcardHome && !isMigrationDismissed(),
  )
  const openGuide = useEffectEvent(() => {
    navigate(ROUTES.migrate, { replace: true })
  })
  useEffect(() => {
    if (!isDue()) return
    let wanted = true
    isLegacyAppInstalled().then((installed) => {
      if (installed && wanted) openGuide()
    })
    return () => {
      wanted = false
    }
  }, [])
  return null
}
