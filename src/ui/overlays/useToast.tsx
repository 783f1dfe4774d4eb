import { useEffect, useRef, useState } from 'react'
import { createStore } from '../../utils/store'
import { useStore } from '../../utils/useStore'
import { Toast, type ToastProps } from './Toast'

export type ToastOptions = Omit<ToastProps, 'message' | 'onDismiss'> & {
  /** Called once, when the toast has gone or another has taken its place. */
  onDismiss?: () => void
}

interface ToastRequest extends ToastOptions {
  id: number
  /** Null while the toast is asked to go. */
  message: string | null
}

const current = createStore<ToastRequest | null>(null)
let lastId = 0

/** Shows a toast that outlives the screen, in place of the one showing; returns what hides it. */
export function showToast(message: string, options: ToastOptions = {}): () => void {
  const id = ++lastId
  replaceToast({ ...options, id, message })
  return () => {
    const toast = current.get()
    if (toast?.id === id) current.set({ ...toast, message: null })
  }
}

/** Toasts that belong to a screen and go with it. Both functions keep their identity. */
export function useToast() {
  const hideLast = useRef(() => {})
  const [toast] = useState(() => ({
    show(message: string, options?: ToastOptions): void {
      hideLast.current = showToast(message, options)
    },
    hide: (): void => hideLast.current(),
  }))
  useEffect(() => toast.hide, [toast])
  return toast
}

/** Draws the current toast. The app mounts one, above all screens. */
export function ToastHost() {
  const toast = useStore(current)
  if (!toast) return null
  const { id, ...props } = toast
  const dismiss = () => {
    if (current.get()?.id === id) replaceToast(null)
  }
  return <Toast key={id} {...props} onDismiss={dismiss} />
}

function replaceToast(next: ToastRequest | null): void {
  const replaced = current.get()
  current.set(next)
  replaced?.onDismiss?.()
}
