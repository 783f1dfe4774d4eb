import { toDataUrl } from '../../../engine/src/shared/files/dataUrl'
import { inertType } from '../../../engine/src/shared/files/inertType'

const SVG_TYPE = /^image\/svg\+xml\b/i

/**
 * A URL for a file from outside that runs no script in the app's origin, not even when it is
 * opened in a tab of its own. Release it with `URL.revokeObjectURL`.
 */
export async function createInertUrl(bytes: BlobPart, type: string): Promise<string> {
  // A drawing needs its type to be shown, so it gets a data URL, which has no origin.
  if (SVG_TYPE.test(type)) return toDataUrl(new Blob([bytes], { type: 'image/svg+xml' }))
  return URL.createObjectURL(new Blob([bytes], { type: inertType(type) }))
}
