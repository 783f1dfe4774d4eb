import { startController } from './controller/start'

/**
 * The page controller for pages without the app. Loading it opens the book that the page's URL
 * names; the page hears of it through its `hostBridge` and steers it by the functions it gets.
 */
startController()
