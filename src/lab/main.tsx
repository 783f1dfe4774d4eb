import { createRoot } from 'react-dom/client'
import '../ui/look/index.css'
import { VocabLab } from './VocabLab'

createRoot(document.getElementById('root')!).render(<VocabLab />)
