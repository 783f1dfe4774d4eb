import { TextArea } from '../../ui/controls/TextArea'
import { WordLinkPanel, type WordLinkPanelProps } from './WordLinkPanel'

interface LinksAndNotesSectionProps extends Omit<WordLinkPanelProps, 'selfWord'> {
  word: string
  /** The word's own note. */
  content: string
  onContentChange: (content: string) => void
}

/** A word's links with its note below, for a staged word and for a card. */
export function LinksAndNotesSection({
  word,
  content,
  onContentChange,
  ...panel
}: LinksAndNotesSectionProps) {
  return (
    <div className="card link-panel">
      <WordLinkPanel selfWord={word} {...panel} />
      <hr />
      <TextArea
        label="笔记"
        placeholder="写点笔记…"
        value={content}
        onChange={({ target }) => onContentChange(target.value)}
      />
    </div>
  )
}
