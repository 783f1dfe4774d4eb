import { db, getNewestStagedWord, type LinkedWordRef, type StagedWord } from '../../db/database'
import { addStagedWordFromDictionary } from '../../dictionary/senseCandidates'

/** Shows the staged word behind a link; one that was never saved is saved from the dictionary first. */
export async function openLinkedWord(
  link: LinkedWordRef,
  onOpenWord: (word: StagedWord) => void,
  onToast: (text: string) => void,
): Promise<void> {
  try {
    const word = await findLinkedWord(link)
    if (word) onOpenWord(word)
    else onToast('词典未收录')
  } catch (error) {
    console.error('[openLinkedWord]', error)
    onToast('操作失败')
  }
}

/** The staged word that a link points to; without that one, the newest of the same text. */
export async function findSavedLinkedWord({
  word,
  toId,
}: LinkedWordRef): Promise<StagedWord | undefined> {
  return (toId && (await db.stagedWords.get(toId))) || getNewestStagedWord(word)
}

async function findLinkedWord(link: LinkedWordRef): Promise<StagedWord | undefined> {
  const saved = await findSavedLinkedWord(link)
  if (saved) return saved
  const id = await addStagedWordFromDictionary(link.word)
  return id === null ? undefined : db.stagedWords.get(id)
}
