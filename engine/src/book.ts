import { startController } from './controller/start'

/**
 * The page controller for pages without the app. Loading it opens the book that the page's URL
 * names. The page receives events through its `hostBridge` and calls the controller's global
 * functions.
 */
startController()
