import { createRoot } from 'react-dom/client'
import './shell/look/index.css'

createRoot(document.getElementById('root')!).render(<h1 lang="en">Vantrel</h1>)
