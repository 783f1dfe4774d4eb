import { useEffect, useEffectEvent } from 'react'
import { useNavigate } from 'react-router-dom'
import { nativeBridge } from '../../platform/nativeBridge'
import { pathOfUrl } from '../../platform/navigation/routeStore'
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

/** Reads the URL, since the shown page follows it with a delay. */
function isAtHome(): boolean {
  return (pathOfUrl(location.href) || '/') === ROUTES.flashcardHome
}
