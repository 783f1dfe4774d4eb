/*
 * Turns a file delivery into navigation: each component subscribes to one channel while mounted
 * and renders nothing, leaving the file pending for the screen.
 */
import { useEffect, useEffectEvent } from 'react'
import { useNavigate } from 'react-router-dom'
import { ROUTES } from '../navigation/routes'
import { onBackupFile, onBookFile, onCardPackFile } from './fileBus'

/** A file opened with the app leads to the screen that takes it. */
export function CardPackIntentRoute() {
  return useIntentRoute(onCardPackFile, ROUTES.flashcardHome)
}

export function BackupIntentRoute() {
  return useIntentRoute(onBackupFile, ROUTES.settingsData)
}

export function BookIntentRoute() {
  return useIntentRoute(onBookFile, ROUTES.bookshelf)
}

function useIntentRoute(subscribe: typeof onBookFile, path: string): null {
  const navigate = useNavigate()
  // Sees the latest `navigate` without resubscribing, since a new subscription would be handed the
  // pending file again and navigate once more.
  const open = useEffectEvent(() => {
    navigate(path)
  })
  useEffect(() => subscribe(() => open()), [subscribe])
  return null
}
