import { useEffect, useEffectEvent } from 'react'
import { useNavigate } from 'react-router-dom'
import { nativeBridge } from '../../platform/nativeBridge'
import { pathOfAddress } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'
import { isLegacyAppInstalled, isMigrationDismissed } from './legacyApp'

/** Leads to the migration guide when the app opens on its home page beside its former edition. */
export function MigrationCheck(): null {
  const navigate = useNavigate()
  const openGuide = useEffectEvent(() => {
    navigate(ROUTES.migrate, { replace: true })
  })
  useEffect(() => {
    if (!nativeBridge.isNative() || !isAtHome() || isMigrationDismissed()) return
    let wanted = true
    isLegacyAppInstalled().then((installed) => {
      if (installed && wanted && isAtHome()) openGuide()
    })
    return () => {
      wanted = false
    }
  }, [])
  return null
}

/** The address knows first where the user or a file opened with the app has gone; the page follows. */
function isAtHome(): boolean {
  return (pathOfAddress(location.href) || '/') === ROUTES.flashcardHome
}
