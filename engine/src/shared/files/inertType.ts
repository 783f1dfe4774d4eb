const INERT_TYPE = /^((audio|video|font|image)\/[\w.-]+|text\/(css|plain|vtt))\s*(;[^,]*)?$/i

/**
 * The type under which unchecked bytes may get an object URL. Such a URL has the app's origin, and
 * opened as a page it runs script under a markup type, or under none, which the browser would guess.
 */
export function inertType(type = ''): string {
  return INERT_TYPE.test(type) ? type : 'application/octet-stream'
}
