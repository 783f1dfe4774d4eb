import { getMdictInfo, loadMdict } from './mdictClient'
import { getActiveMdictDict, loadMdictFiles } from './mdictStore'

let hasRun = false

/** Loads the active stored dictionary, once for the life of the page. Never fails. */
export async function bootstrapMdict(): Promise<void> {
  if (hasRun) return
  hasRun = true
  if (getMdictInfo()) return
  try {
    const record = await getActiveMdictDict()
    const files = record && (await loadMdictFiles(record))
    if (files) await loadMdict(files.mdx, files.mdd)
  } catch (error) {
    console.warn('[mdict] 启动载入失败（忽略）：', error)
  }
}

/** Lets `bootstrapMdict` run again, after the stored dictionaries have changed. */
export function resetMdictBootstrap(): void {
  hasRun = false
}
