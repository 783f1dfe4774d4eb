import { createRoot } from 'react-dom/client'

createRoot(document.getElementById('root')!).render(<h1 lang="en">Vantrel</h1>)
