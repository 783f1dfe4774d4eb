import { type FormEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { TextField } from '../../ui/controls/TextField'
import './wordbook.css'

interface WordbookNameFormProps {
  /** Saving needs a name that differs from this one. */
  initialName?: string
  submitLabel: string
  failureText: string
  /** Gets the trimmed name. */
  save: (name: string) => Promise<'saved' | 'duplicate' | 'failed'>
  onClose: () => void
  /** Further fields below the name. */
  children?: ReactNode
}

/** The form that names a wordbook, for a new one and for renaming. It closes once it has saved. */
export function WordbookNameForm({
  initialName = '',
  submitLabel,
  failureText,
  save,
  onClose,
  children,
}: WordbookNameFormProps) {
  const [text, setText] = useState(initialName)
  const [error, setError] = useState<string>()
  const [busy, setBusy] = useState(false)
  const name = text.trim()
  const canSave = name !== '' && name !== initialName.trim() && !busy

  const inputRef = useRef<HTMLInputElement>(null)
  // Not `autoFocus`: the menu that opened the form gives its focus back after that.
  useEffect(() => {
    inputRef.current?.focus()
    inputRef.current?.select()
  }, [])

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (!canSave) return
    setBusy(true)
    const outcome = await save(name).catch(() => 'failed')
    setBusy(false)
    if (outcome === 'saved') onClose()
    else setError(outcome === 'duplicate' ? '已存在同名词书，换个名字试试' : failureText)
  }

  return (
    <form className="wordbook-form" onSubmit={submit}>
      <TextField
        ref={inputRef}
        label="词书名称"
        placeholder="例：CET-6 核心词表"
        autoComplete="off"
        value={text}
        error={error}
        onChange={({ target }) => {
          setText(target.value)
          setError(undefined)
        }}
      />
      {children}
      <footer>
        <Button onClick={onClose}>取消</Button>
        <Button type="submit" variant="primary" disabled={!canSave}>
          {submitLabel}
        </Button>
      </footer>
    </form>
  )
}
