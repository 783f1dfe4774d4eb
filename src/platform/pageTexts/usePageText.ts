import { pageText } from './pageText'
import { usePageTexts } from './pageTextStore'

/** Returns the reader of one page's texts: the server's where it has one, else the built-in. */
export function usePageText(page: string): (key: string, defaultText: string) => string {
  const config = usePageTexts()
  return (key, defaultText) => pageText(config, page, key, defaultText)
}
