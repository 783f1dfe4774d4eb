import { useState } from 'react'
import { createCardsInWordbook, type WordbookEntry } from '../../db/database'
import { showToast } from '../../ui/overlays/useToast'

/** The next word is typed right below the header. */
export const CLEAR_OF_FIELD = { anchor: 'below-controls' } as const

/** Makes cards in a wordbook and says how it went; `add` resolves to true when they were made. */
export function useAddWords(deckId: number) {
  const [adding, setAdding] = useState(false)
  async function add(entries: WordbookEntry[], successText: string): Promise<boolean> {
    setAdding(true)
    try {
      await createCardsInWordbook(deckId, entries)
      showToast(successText, CLEAR_OF_FIELD)
      return true
    } catch (error) {
      console.error('[useAddWords]', error)
      showToast('添加失败，请重试', { ...CLEAR_OF_FIELD, tone: 'error' })
      return false
    } finally {
      setAdding(false)
    }
  }
  return { adding, add }
}
