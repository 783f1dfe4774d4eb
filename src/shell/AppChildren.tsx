/*
 * Gathers the app's router-dependent parts as siblings: handlers for incoming files, the back
 * handling of tab roots, startup checks, the page view, dialogs and the toast host. They get no
 * props and pass nothing to each other here.
 */
import {
  BackupIntentRoute,
  BookIntentRoute,
  CardPackIntentRoute,
} from '../platform/incomingFiles/IntentRoutes'
import { PageTextsWatcher } from '../platform/pageTexts/pageTextStore'
import { ToastHost } from '../ui/overlays/useToast'
import { MigrationCheck } from './migration/MigrationCheck'
import { BetaWelcomeDialog } from './updates/BetaWelcomeDialog'
import { StartupUpdateCheck } from './updates/StartupUpdateCheck'
import { UpdatePrompt } from './updates/UpdatePrompt'
import { RouteView } from './view/RouteView'
import { TabRootBack } from './view/TabRootBack'

/** What lives inside the router, in the order in which it starts. */
export function AppChildren() {
  // React runs the effects of siblings from first to last, so moving an element changes what
  // starts before what.
  return (
    <>
      <CardPackIntentRoute />
      <BackupIntentRoute />
      <BookIntentRoute />
      <TabRootBack />
      <MigrationCheck />
      <PageTextsWatcher />
      <RouteView />
      <BetaWelcomeDialog />
      <StartupUpdateCheck />
      <UpdatePrompt />
      <ToastHost />
    </>
  )
}
