/*
 * Shows a modal dialog that asks for a wordbook's name and an optional description and creates the
 * book in the database. The description is state of the inner component, while the name, its
 * checks and the busy state belong to WordbookNameForm. That form calls back with the trimmed
 * name, and the returned outcome decides whether it closes or shows an error.
 */
import { useState } from 'react'
import { createWordbook, type Deck } from '../../db/database'
import { TextArea } from '../../ui/controls/TextArea'
import { ModalDialog } from '../../ui/overlays/ModalDialog'
import { WordbookNameForm } from './WordbookNameForm'

export type WordbookChoice = Pick<Deck, 'id' | 'name'>

interface NewWordbookFormProps {
  open: boolean
  onClose: () => void
  onCreated?: (wordbook: WordbookChoice) => void
}

/** The dialog that creates a wordbook; it starts empty at every opening. */
export function NewWordbookForm({ open, ...props }: NewWordbookFormProps) {
  return (
    <ModalDialog open={open} title="新建词书" onClose={props.onClose}>
      <NewWordbookFields {...props} />
    </ModalDialog>
  )
}

function NewWordbookFields({ onClose, onCreated }: Omit<NewWordbookFormProps, 'open'>) {
  const [description, setDescription] = useState('')
  // A rejected createWordbook is not caught here: WordbookNameForm turns it into 'failed' and
  // shows failureText.
  async function create(name: string) {
    const { id, created } = await createWordbook(name, description.trim())
    if (!created) return 'duplicate'
    // Reported before the dialog closes, as the form calls onClose only after 'saved' has come
    // back.
    onCreated?.({ id, name })
    return 'saved'
  }
  return (
    <WordbookNameForm
      submitLabel="创建"
      failureText="创建失败，请重试"
      save={create}
      onClose={onClose}
    >
      <div className="field">
        <span>描述（可选）</span>
        <TextArea
          label="描述（可选）"
          placeholder="例：大学英语六级大纲词汇"
          rows={2}
          value={description}
          onChange={({ target }) => setDescription(target.value)}
        />
      </div>
      <p className="t-small muted">建好后可搜索或粘贴词表批量生成卡片，释义自动查内置词典。</p>
    </WordbookNameForm>
  )
}
