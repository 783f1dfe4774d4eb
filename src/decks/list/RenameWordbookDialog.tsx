/*
 * Asks for a new name of a word book and turns the database's answer into the result strings that
 * the name form expects.
 */
import { type Deck, renameWordbook } from '../../db/database'
import { ModalDialog } from '../../ui/overlays/ModalDialog'
import { WordbookNameForm } from '../../words/wordbook/WordbookNameForm'

interface RenameWordbookDialogProps {
  deck: Deck
  onRenamed: (name: string) => void
  onClose: () => void
}

export function RenameWordbookDialog({ deck, onRenamed, onClose }: RenameWordbookDialogProps) {
  async function rename(name: string) {
    const { ok, reason } = await renameWordbook(deck.id, name)
    // Just `duplicate` reaches the form as a reason of its own; other refusals become `failed`. In
    // both cases `onRenamed` is not called.
    if (!ok) return reason === 'duplicate' ? reason : 'failed'
    onRenamed(name)
    return 'saved'
  }
  return (
    <ModalDialog open title="重命名词书" onClose={onClose}>
      <WordbookNameForm
        initialName={deck.name}
        submitLabel="保存"
        failureText="重命名失败，请重试"
        save={rename}
        onClose={onClose}
      />
    </ModalDialog>
  )
}
