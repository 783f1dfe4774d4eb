let notifiedAt = 0

/** When a file from outside was last delivered to a screen, in milliseconds; 0 before the first. */
export function lastFileNotifyAt(): number {
  return notifiedAt
}

export function markFileNotify(now = Date.now()): void {
  notifiedAt = now
}
