/*
 * Renders the app into the `root` element of the page.
 */
import '../engine/src/shared/standIns'
import { createRoot } from 'react-dom/client'
import './ui/styles/index.css'
import { App } from './shell/App'

createRoot(document.getElementById('root')!).render(<App />)
