const STORAGE_KEY = 'nuvik_device_id'

/** Names this installation to the server; made on first use. */
export function getDeviceId(): string {
  try {
    const stored = localStorage.getItem(STORAGE_KEY)
    if (stored) return stored
    const made = newDeviceId()
    localStorage.setItem(STORAGE_KEY, made)
    return made
  } catch {
    return 'unknown-device'
  }
}

function newDeviceId(): string {
  // Pages that are not served securely have no UUID source.
  if (typeof crypto.randomUUID === 'function') return crypto.randomUUID()
  return `dev-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 10)}`
}
