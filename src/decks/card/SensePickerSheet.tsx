/*
 * Lets a user choose anew which dictionary senses a card has. The sheet passes all but its open
 * flag to an inner picker, which looks the word up and shows the candidates as toggle rows. Below
 * them stand selected senses that the dictionary does not list, so that they can only be lost by a
 * deliberate tap. Changes stay in the picker's own selection until the button at the bottom hands
 * it to the caller and closes the sheet.
 */
import { useCallback, useState } from 'react'
import type { CardDefinition } from '../../db/database'
import { lookupSenseCandidates } from '../../dictionary/senseCandidates'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'
import { Sheet } from '../../ui/overlays/Sheet'
import { useLoaded } from '../../ui/useLoaded'
import { flattenDictSenses, indexOfDefinition, toggleDefinition } from './cardEditState'
import { SenseLine } from './SenseLine'

interface SensePickerProps {
  word: string
  /** The card's senses, with which the selection starts. */
  defs: CardDefinition[]
  onConfirm: (defs: CardDefinition[]) => void
  onClose: () => void
}

/** Picks a card's senses again from the dictionary. */
export function SensePickerSheet({ open, ...picker }: SensePickerProps & { open: boolean }) {
  return (
    <Sheet open={open} onClose={picker.onClose} title="重新选择释义" className="card-sense-picker">
      <SensePicker {...picker} />
    </Sheet>
  )
}

function SensePicker({ word, defs, onConfirm, onClose }: SensePickerProps) {
  // The prop only seeds the state: a later change of `defs` does not reach a picker that is
  // already mounted.
  const [selection, setSelection] = useState(defs)
  // A failed lookup counts as an empty result, so the card's own senses can still be managed. The
  // callback changes only with the word.
  const lookUp = useCallback(
    () => lookupSenseCandidates(word).then(flattenDictSenses, () => []),
    [word],
  )
  const { value: candidates } = useLoaded(lookUp, 'senseCandidates')
  // Stays empty until the candidates are there, or every selected sense would briefly pass for one
  // that the dictionary lacks. With no candidates at all, the whole selection ends up here.
  const kept = candidates ? selection.filter((def) => indexOfDefinition(candidates, def) < 0) : []
  // Compares exactly, unlike `toggleDefinition`, because the row shows an entry of the selection
  // itself.
  const drop = ({ pos, text }: CardDefinition) =>
    setSelection(selection.filter((def) => def.pos !== pos || def.text !== text))

  return (
    <>
      <div className="scroll-view">
        {!candidates?.length && (
          <p className="t-sub muted">
            {candidates ? '词典查不到该词，仅可管理现有条目' : '加载词典候选…'}
          </p>
        )}
        {candidates?.map((def, at) => (
          <SenseOptionRow
            key={at}
            def={def}
            on={indexOfDefinition(selection, def) >= 0}
            onClick={() => setSelection(toggleDefinition(selection, def))}
          />
        ))}
        {kept.length > 0 && <h3 className="t-small muted">保留条目（词典未收录，可取消）</h3>}
        {kept.map((def, at) => (
          <SenseOptionRow key={at} def={def} on muted onClick={() => drop(def)} />
        ))}
      </div>
      <Button
        variant="primary"
        block
        onClick={() => {
          onConfirm(selection)
          onClose()
        }}
      >
        完成
      </Button>
    </>
  )
}

interface SenseOptionRowProps {
  def: CardDefinition
  on: boolean
  muted?: boolean
  onClick: () => void
}

function SenseOptionRow({ def, on, muted, onClick }: SenseOptionRowProps) {
  return (
    <button
      type="button"
      className="card-sense-option"
      aria-pressed={on}
      data-muted={muted ? '' : undefined}
      onClick={onClick}
    >
      <SenseLine def={def} />
      <Icon name="check" size={20} />
    </button>
  )
}
