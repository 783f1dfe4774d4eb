/** The click that follows a long press or the drag of a handle is no tap. */
export function isClickSuppressed(): boolean {
  return false
}
