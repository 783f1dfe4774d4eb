/*
 * Imports a local dictionary, adds its resource file or removes it, and reports the outcome in a
 * toast. The three operations run through `change`, which holds the busy flag, resets the
 * bootstrap after success and brings the stored dictionary back after a failure. The dictionary
 * shown comes from a live query on the store, so no operation sets it by hand.
 */
import { useState } from 'react'
import { bootstrapMdict, resetMdictBootstrap } from '../../dictionary/mdict/mdictBootstrap'
import { loadMdict, unloadMdict } from '../../dictionary/mdict/mdictClient'
import { LOCKED_FILE } from '../../dictionary/mdict/mdictProtocol'
import {
  attachMdictMdd,
  getActiveMdictDict,
  importMdictDict,
  removeMdictDict,
} from '../../dictionary/mdict/mdictStore'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { useToast } from '../../ui/overlays/useToast'
import { errorMessage } from '../../utils/errorMessage'
import { formatCount } from '../../utils/text/formatCount'

/** The active MDict dictionary, and importing, completing and removing it. */
export function useImportedDictionary(onResourcesMissing: () => void) {
  const active = useLiveStoreQuery(getActiveMdictDict, [], null)
  const [busy, setBusy] = useState(false)
  const toast = useToast()
  const report = (tone: 'ok' | 'error', message: string) =>
    toast.show(message, { tone, anchor: 'center', durationMs: 3600 })

  // Errors of `work` end here as a toast, which is why the callers start it without awaiting it.
  const change = async (failureLabel: string, work: () => Promise<void>) => {
    setBusy(true)
    try {
      await work()
      resetMdictBootstrap()
    } catch (error) {
      const message = errorMessage(error)
      // An encrypted file is recognised by its message being exactly LOCKED_FILE; other messages
      // are shown as they are.
      const reason = message === LOCKED_FILE ? '这本词典已加密，无法导入' : message
      report('error', `${failureLabel}：${reason}`)
      // Awaited, so `busy` stays true until the former dictionary has been loaded again.
      await reloadStoredDictionary()
    } finally {
      setBusy(false)
    }
  }

  return {
    active,
    busy,
    // The .mdx file is required and the .mdd file optional: without one, `null` is passed on.
    importFiles(files: File[]) {
      const mdx = findFile(files, '.mdx')
      if (!mdx) return report('error', '请选择 .mdx 文件')
      change('导入失败', async () => {
        const { name, wordCount, hasResources } = await importMdictDict(
          mdx,
          findFile(files, '.mdd'),
          loadMdict,
        )
        // Without resources the success toast is left out and the caller is told instead.
        if (hasResources)
          report('ok', `已导入《${name}》${formatCount(wordCount)} 词，划词面板已可用`)
        else onResourcesMissing()
      })
    },
    attachResources(files: File[]) {
      const mdd = findFile(files, '.mdd')
      if (!mdd) return report('error', '请选择 .mdd 文件')
      // Resources can only be added to an existing dictionary, so with none active nothing
      // happens.
      if (!active) return
      change('补充失败', async () => {
        await attachMdictMdd(active, mdd, loadMdict)
        report('ok', '资源包已补上，图片与样式现在可用')
      })
    },
    remove() {
      if (!active) return
      change('移除失败', async () => {
        await removeMdictDict(active.id)
        // An earlier import of another name becomes the active one again.
        await reloadStoredDictionary()
        report('ok', '已移除本地导入的词典')
      })
    },
  }
}

/** Trying a file loads it into the worker, in place of the dictionary that is stored. */
function reloadStoredDictionary(): Promise<void> {
  unloadMdict()
  resetMdictBootstrap()
  return bootstrapMdict()
}

function findFile(files: File[], extension: string): File | null {
  // The first match wins and case is ignored: `Words.MDX` is found by '.mdx'.
  return files.find(({ name }) => name.toLowerCase().endsWith(extension)) ?? null
}
