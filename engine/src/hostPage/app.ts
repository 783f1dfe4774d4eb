import type { Events } from '../protocol'

/** The app checks who sends; the origin of a frame can be opaque and cannot be named. */
export function postToApp(type: string, data?: unknown): void {
  window.parent.postMessage({ type, data }, '*')
}

export function reply<Name extends keyof Events>(name: Name, data: Events[Name]): void {
  postToApp(name, data)
}
