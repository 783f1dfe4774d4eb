import { navigateTo } from '../../platform/navigation/routeStore'
import { ROUTES } from '../../platform/navigation/routes'

/** Travels to the discover screen in the route state after a download. */
export interface BookstoreNotice {
  bookId: number
  title: string
}

export function openVocabTest(returnTo: string): void {
  navigateTo(`${ROUTES.vocabTest}?returnTo=${encodeURIComponent(returnTo)}`)
}
