/*
 * Presents a word's links and steers the small panels around them: the add sheet, the menu of a
 * tapped link, the note editor and the type manager. A single state value says which of the first
 * three is open, and the manager has its own flag. A tap on a link opens the menu, whose entries
 * view the link, go on to the note editor or remove it. Links and notes come in as props and
 * changes go out through the handlers, so the display follows what the host passes back.
 */
import { useState } from 'react'
import { pairKeyString, type StagedWord, type WordLinksByType } from '../../db/database'
import { Button } from '../../ui/controls/Button'
import { TextArea } from '../../ui/controls/TextArea'
import { DialogPanel } from '../../ui/overlays/ModalDialog'
import { ModalFrame } from '../../ui/overlays/ModalFrame'
import { AddLinkSheet } from './AddLinkSheet'
import { LinkList, type TypedLink } from './LinkList'
import { LinkTypeManagerSheet } from './LinkTypeManagerSheet'
import { uniqueByWord } from './linkPicker'
import { openLinkedWord } from './openLinkedWord'
import './wordLinkPanel.css'

/** The panel stores nothing: its host decides what a change means. */
export interface LinkEditHandlers {
  /** A dictionary word has no `toId`. False refuses a link that exists. */
  onAddLink: (word: string, type: string, toId: number | null) => boolean
  /**
   * Names the link by word and type without a toId, so the host acts on the word within that type
   * and not on one excerpt.
   */
  onRemoveLink: (word: string, type: string) => void
  onEditNote: (word: string, type: string, text: string) => void
  onTypeDeleted: (type: string) => void
}

export interface WordLinkPanelProps extends LinkEditHandlers {
  selfWord: string
  groups: WordLinksByType
  pairNotesMap: ReadonlyMap<string, string>
  onOpenWord: (word: StagedWord) => void
  onToast: (text: string) => void
}

/**
 * One value instead of three flags keeps these panels from being open together. The anchor is
 * measured at the click, in viewport coordinates, and does not follow later scrolling.
 */
type SubPanel =
  | { kind: 'add'; anchor: DOMRect }
  | { kind: 'menu'; link: TypedLink; anchor: DOMRect }
  | { kind: 'note'; link: TypedLink }

/** Shows one word's links and lets the user add, open, annotate and remove them. */
export function WordLinkPanel(props: WordLinkPanelProps) {
  const { selfWord, groups, pairNotesMap, onToast } = props
  const [panel, setPanel] = useState<SubPanel | null>(null)
  // Kept apart from panel because the add sheet can open the manager too; when the manager closes,
  // the add sheet is still there with its state.
  const [managing, setManaging] = useState(false)
  const close = () => setPanel(null)
  // The list gets the links after uniqueByWord, while the add sheet receives groups as they are,
  // since its search compares the toId of every link to mark excerpts that are taken.
  const distinct = Object.entries(groups).map(([type, links]) => [type, uniqueByWord(links)])

  return (
    <>
      <header className="link-panel-head">
        <h2 className="t-lead">关联</h2>
        <Button small variant="plain" aria-label="管理关联类型" onClick={() => setManaging(true)}>
          管理
        </Button>
        <Button
          small
          onClick={({ currentTarget }) =>
            setPanel({ kind: 'add', anchor: currentTarget.getBoundingClientRect() })
          }
        >
          添加关联
        </Button>
      </header>
      <LinkList
        selfWord={selfWord}
        groups={Object.fromEntries(distinct)}
        pairNotesMap={pairNotesMap}
        onPick={(link, button) =>
          setPanel({ kind: 'menu', link, anchor: button.getBoundingClientRect() })
        }
      />
      {panel?.kind === 'menu' && (
        <LinkMenu
          word={panel.link.word}
          anchor={panel.anchor}
          onClose={close}
          onView={() => openLinkedWord(panel.link, props.onOpenWord, onToast)}
          onEditNote={() => setPanel({ kind: 'note', link: panel.link })}
          onRemove={() => props.onRemoveLink(panel.link.word, panel.link.type)}
        />
      )}
      {panel?.kind === 'note' && (
        <PairNoteEditor
          caption={`「${selfWord}」与「${panel.link.word}」的关联注释`}
          note={pairNotesMap.get(pairKeyString(selfWord, panel.link.word, panel.link.type)) ?? ''}
          onConfirm={(text) => props.onEditNote(panel.link.word, panel.link.type, text)}
          onClose={close}
        />
      )}
      {panel?.kind === 'add' && (
        <AddLinkSheet
          anchor={panel.anchor}
          selfWord={selfWord}
          groups={groups}
          onAddLink={props.onAddLink}
          onToast={onToast}
          onManageTypes={() => setManaging(true)}
          onClose={close}
        />
      )}
      <LinkTypeManagerSheet
        open={managing}
        onClose={() => setManaging(false)}
        onTypeDeleted={props.onTypeDeleted}
      />
    </>
  )
}

interface LinkMenuProps {
  word: string
  anchor: DOMRect
  onClose: () => void
  onView: () => void
  onEditNote: () => void
  onRemove: () => void
}

/**
 * Stands in for the menu's real height, which is not measured. If the entries or their styles make
 * the menu taller, this has to grow too, or the menu runs past the bottom margin.
 */
const MENU_HEIGHT = 116

function LinkMenu({ word, anchor, onClose, onView, onEditNote, onRemove }: LinkMenuProps) {
  // Keeps 12px free on the left and leaves at least 128px of width on the right. In a window 360
  // wide, a link at 300 puts the menu at 220, and maxWidth becomes 360 - 220 - 12 = 128.
  const left = Math.max(12, Math.min(anchor.left, innerWidth - 140))
  // Sits 4px below the link unless that is too low. In a window 640 high, a link ending at 600
  // would give 604, so the menu moves up to 640 - 116 - 12 = 512.
  const top = Math.min(anchor.bottom + 4, innerHeight - MENU_HEIGHT - 12)
  const item = (label: string, action: () => void, className?: string) => (
    <button
      type="button"
      className={className}
      onClick={() => {
        // Closing has to come first: the note entry sets the panel to the editor, and a close
        // after it would set the panel back to null.
        onClose()
        action()
      }}
    >
      <span className="one-line">{label}</span>
    </button>
  )
  return (
    <ModalFrame
      label={word}
      backdrop="link-backdrop"
      className="menu link-menu"
      style={{ left, top, maxWidth: innerWidth - left - 12 }}
      onClose={onClose}
    >
      {item(`查看「${word}」`, onView)}
      {item('编辑注释', onEditNote)}
      {item('删除关联', onRemove, 'danger')}
    </ModalFrame>
  )
}

interface PairNoteEditorProps {
  caption: string
  note: string
  onConfirm: (text: string) => void
  onClose: () => void
}

function PairNoteEditor({ caption, note, onConfirm, onClose }: PairNoteEditorProps) {
  // The note only seeds this state when the editor mounts. Typing stays local until it is
  // confirmed, so cancelling loses nothing but the draft. On focus the caret goes behind the last
  // character, ready to continue the note.
  const [text, setText] = useState(note)
  return (
    <DialogPanel label={caption} className="link-note-editor" onClose={onClose}>
      <div className="dialog-body">
        <h2 className="t-sub sec">{caption}</h2>
        <TextArea
          autoFocus
          label="关联注释"
          placeholder="记一句为什么这么关联…"
          value={text}
          onFocus={({ target }) => target.setSelectionRange(text.length, text.length)}
          onChange={({ target }) => setText(target.value)}
        />
      </div>
      <div className="dialog-foot">
        <button type="button" onClick={onClose}>
          取消
        </button>
        <button
          type="button"
          onClick={() => {
            // The text is handed over as typed, even when it is empty; what an empty note means is
            // left to the host.
            onConfirm(text)
            onClose()
          }}
        >
          确认
        </button>
      </div>
    </DialogPanel>
  )
}
