import { useState } from 'react'
import type { StagedWord } from '../../db/database'
import { useCloseOnBack } from '../../platform/navigation/hardwareBack'
import { StagedWordDetailModal } from './StagedWordDetailModal'

/** A read-only look at a linked word: render `modal`, and leave the back button to it while it is open. */
export function usePeekedWord() {
  const [word, setWord] = useState<StagedWord | null>(null)
  const [guarded, setGuarded] = useState(false)
  const close = () => setWord(null)
  useCloseOnBack(word !== null && !guarded, close)
  const modal = (
    <StagedWordDetailModal
      peek
      word={word}
      onClose={close}
      onOpenWord={setWord}
      onBackGuardChange={setGuarded}
    />
  )
  return { modal, isOpen: word !== null, show: setWord }
}
