import { useCallback } from 'react'
import { useLoaded } from '../../ui/useLoaded'

/** A cover picture once it is decoded: undefined while it loads, null without one or if broken. */
export function useCoverImage(url: string | undefined): HTMLImageElement | null | undefined {
  const load = useCallback(async () => (url ? decodeCover(url).catch(() => null) : null), [url])
  const { value: image } = useLoaded(load, 'coverImage')
  return url ? image : null
}

/** Without CORS: the picture is only drawn, and a host that forbids reading it may still show it. */
async function decodeCover(url: string): Promise<HTMLImageElement> {
  const image = Object.assign(new Image(), { src: url })
  await image.decode()
  return image
}
