/*
 * Shows a list of options in a sheet as buttons, with a check on the one that equals `value`. The
 * host holds the state: a tap only reports through `onSelect`, and the mark moves when the new
 * `value` comes back.
 */
import { Button } from '../controls/Button'
import { Icon } from '../icons/Icon'
import { Sheet } from './Sheet'

interface OptionPickerSheetProps<Value extends string | number> {
  open: boolean
  title: string
  options: readonly { value: Value; label: string }[]
  value: Value
  /** A choice applies at once and leaves the sheet open, so it can be seen and changed again. */
  onSelect: (value: Value) => void
  onClose: () => void
}

/**
 * Option values are the React keys, so they must be unique; a `value` found in no option leaves
 * all unmarked.
 */
export function OptionPickerSheet<Value extends string | number>({
  open,
  title,
  options,
  value,
  onSelect,
  onClose,
}: OptionPickerSheetProps<Value>) {
  return (
    <Sheet open={open} title={title} onClose={onClose}>
      <div className="options">
        {options.map((option) => (
          <button
            key={option.value}
            type="button"
            className="option"
            aria-pressed={option.value === value}
            onClick={() => onSelect(option.value)}
          >
            {option.label}
            {option.value === value && <Icon name="check" size={20} />}
          </button>
        ))}
      </div>
      <Button block onClick={onClose}>
        完成
      </Button>
    </Sheet>
  )
}
