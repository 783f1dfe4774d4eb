import { useState } from 'react'
import type { StagedWord } from '../../db/database'
import { StagedWordDetailModal } from './StagedWordDetailModal'

/** Shows a linked word without its actions: render `modal`. */
export function usePeekedWord() {
  const [word, setWord] = useState<StagedWord | null>(null)
  const modal = (
    <StagedWordDetailModal peek word={word} onClose={() => setWord(null)} onOpenWord={setWord} />
  )
  return { modal, show: setWord }
}
