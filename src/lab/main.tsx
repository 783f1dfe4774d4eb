/*
 * Mounts the vocabulary lab in the page's root element, which must exist.
 */
import { createRoot } from 'react-dom/client'
import '../ui/styles/index.css'
import { VocabLab } from './VocabLab'

createRoot(document.getElementById('root')!).render(<VocabLab />)
