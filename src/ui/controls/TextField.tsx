import { type ComponentProps, useId } from 'react'
import { Icon } from '../icons/Icon'

interface TextFieldProps extends ComponentProps<'input'> {
  label: string
  /** What is wrong with the value; marks the field as invalid. */
  error?: string
}

export function TextField({ label, error, ...rest }: TextFieldProps) {
  const errorId = useId()
  return (
    <label className="field">
      <span>{label}</span>
      <input
        className="input"
        aria-invalid={error ? true : undefined}
        aria-describedby={error ? errorId : undefined}
        {...rest}
      />
      {error && (
        <small id={errorId} className="field-error" role="alert">
          {error}
        </small>
      )}
    </label>
  )
}

interface SearchFieldProps {
  /** Shown while the field is empty; also its accessible name, unless `label` gives one. */
  placeholder: string
  label?: string
  readOnly?: boolean
  value: string
  onChange: (value: string) => void
  /** Names the button that empties the field. */
  clearLabel?: string
  autoFocus?: boolean
}

export function SearchField({
  placeholder,
  label = placeholder,
  readOnly,
  value,
  onChange,
  clearLabel = '清空搜索',
  autoFocus,
}: SearchFieldProps) {
  return (
    <div className="search">
      <Icon name="search" size={20} />
      <input
        // biome-ignore lint/a11y/noAutofocus: for a field that the user has just asked for
        autoFocus={autoFocus}
        type="text"
        inputMode="search"
        enterKeyHint="search"
        autoComplete="off"
        autoCorrect="off"
        autoCapitalize="none"
        spellCheck={false}
        placeholder={placeholder}
        aria-label={label}
        readOnly={readOnly}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
      {value && (
        <button
          type="button"
          className="search-clear"
          aria-label={clearLabel}
          onClick={() => onChange('')}
        >
          <Icon name="close" size={16} />
        </button>
      )}
    </div>
  )
}
