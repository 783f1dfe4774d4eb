import { useEffect, useState } from 'react'

/** A cover picture once it is decoded: undefined while it loads, null without one or if broken. */
export function useCoverImage(url: string | undefined): HTMLImageElement | null | undefined {
  const [loaded, setLoaded] = useState<{ url: string; image: HTMLImageElement | null }>()
  useEffect(() => {
    if (!url) return
    let isCurrent = true
    decodeCover(url)
      .catch(() => null)
      .then((image) => isCurrent && setLoaded({ url, image }))
    return () => {
      isCurrent = false
    }
  }, [url])
  if (!url) return null
  return loaded?.url === url ? loaded.image : undefined
}

/** Without CORS: the picture is only drawn, and a host that forbids reading it may still show it. */
async function decodeCover(url: string): Promise<HTMLImageElement> {
  const image = Object.assign(new Image(), { src: url })
  await image.decode()
  return image
}
