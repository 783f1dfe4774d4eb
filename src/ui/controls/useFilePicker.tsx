import { useRef } from 'react'

interface FilePickerOptions {
  accept?: string
  multiple?: boolean
  /** Never called with an empty list. */
  onPick: (files: [File, ...File[]]) => void
}

/** The system's file dialog: render `input` anywhere and call `open` from a tap. */
export function useFilePicker({ accept, multiple, onPick }: FilePickerOptions) {
  const inputRef = useRef<HTMLInputElement>(null)
  const input = (
    <input
      ref={inputRef}
      type="file"
      hidden
      accept={fileInputAccept(accept)}
      multiple={multiple}
      onChange={({ currentTarget }) => {
        const [first, ...others] = currentTarget.files ?? []
        // Or picking the same file again would report no change.
        currentTarget.value = ''
        if (first) onPick([first, ...others])
      }}
    />
  )
  return { input, open: () => inputRef.current?.click() }
}

/**
 * What a file input may ask for on this device: nothing on Apple's phones, whose file dialog greys out
 * every file whose ending the system doesn't know.
 */
export function fileInputAccept(accept = ''): string {
  const { userAgent, maxTouchPoints } = navigator
  const isApplePhone =
    /iPhone|iPad|iPod/.test(userAgent) || (userAgent.includes('Mac OS') && maxTouchPoints > 1)
  return isApplePhone ? '' : accept
}
