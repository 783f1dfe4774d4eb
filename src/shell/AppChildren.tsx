import {
  BackupIntentRoute,
  BookIntentRoute,
  CardPackIntentRoute,
} from './incomingFiles/IntentRoutes'
import { MigrationCheck } from './migration/MigrationCheck'
import { TabRootBack } from './navigation/TabRootBack'
import { PageTextsWatcher } from './pageTexts/pageTextStore'
import { BetaWelcomeDialog } from './updates/BetaWelcomeDialog'
import { StartupUpdateCheck } from './updates/StartupUpdateCheck'
import { UpdatePrompt } from './updates/UpdatePrompt'
import { RouteView } from './view/RouteView'

/** What lives inside the router, in the order in which it starts. */
export function AppChildren() {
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
    </>
  )
}
