import type { BookFiles } from '../shared/files/zipLoader'
import { elementText, readOptionalXml } from './xml'

const FILES = [
  'META-INF/com.apple.ibooks.display-options.xml',
  'META-INF/com.kobobooks.display-options.xml',
]

interface DisplayOptions {
  isFixedLayout: boolean
  /** False when the first page stands alone instead of opening on a spread. */
  opensToSpread: boolean
}

/** Books made for particular shops say here what belongs in their package document. */
export async function readDisplayOptions(files: BookFiles): Promise<DisplayOptions> {
  let doc: Document | undefined
  for (const path of FILES) doc ??= await readOptionalXml(files, path)
  const options = [...(doc?.getElementsByTagNameNS('*', 'option') ?? [])]
  const option = (name: string) =>
    elementText(options.find((element) => element.getAttribute('name') === name))
  return {
    isFixedLayout: option('fixed-layout') === 'true',
    opensToSpread: option('open-to-spread') !== 'false',
  }
}
