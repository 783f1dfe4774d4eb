interface Choice<Value extends string | number> {
  value: Value
  label: string
  /** For assistive technology, where the label does not say enough. */
  name?: string
  disabled?: boolean
}

interface ChoiceProps<Value extends string | number> {
  /** What is chosen here, for assistive technology. */
  label: string
  choices: readonly Choice<Value>[]
  value: Value
  onChange: (value: Value) => void
}

/**
 * A few choices side by side in one track; the chosen one is raised. A tap on it is reported too,
 * since it may only be the choice nearest to a stored value.
 */
export function SegmentedControl<Value extends string | number>(props: ChoiceProps<Value>) {
  return <Choices {...props} className="segmented" />
}

/** Filters over a list: words with a line under the chosen one. */
export function FilterTabs<Value extends string | number>(props: ChoiceProps<Value>) {
  const change = (value: Value) => value !== props.value && props.onChange(value)
  return <Choices {...props} onChange={change} className="tabs" />
}

function Choices<Value extends string | number>({
  label,
  choices,
  value,
  onChange,
  className,
}: ChoiceProps<Value> & { className: string }) {
  return (
    <fieldset className={className} aria-label={label}>
      {choices.map((choice) => (
        <button
          key={choice.value}
          type="button"
          aria-pressed={choice.value === value}
          aria-disabled={choice.disabled}
          aria-label={choice.name}
          onClick={() => {
            if (!choice.disabled) onChange(choice.value)
          }}
        >
          {choice.label}
        </button>
      ))}
    </fieldset>
  )
}
