import {
  addStagedWordFromDictionary,
  db,
  getNewestStagedWord,
  type LinkedWordRef,
  type StagedWord,
} from '../../db/database'

/** Shows the saved word behind a link; one that was never saved is saved from the dictionary first. */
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

async function findLinkedWord({ word, toId }: LinkedWordRef): Promise<StagedWord | undefined> {
  const saved = (toId && (await db.stagedWords.get(toId))) || (await getNewestStagedWord(word))
  if (saved) return saved
  const id = await addStagedWordFromDictionary(word)
  return id === null ? undefined : db.stagedWords.get(id)
}
