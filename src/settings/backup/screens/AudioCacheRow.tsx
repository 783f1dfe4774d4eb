/*
 * Shows how much space the cached read-aloud audio takes and clears it once the user confirms. The
 * figures are read through `refresh` again after a clearing and after a restored backup, not
 * adjusted here.
 */
import { useEffect, useState } from 'react'
import { onBackupRestored } from '../../../db/restoreEvent'
import { Button } from '../../../ui/controls/Button'
import { SettingsRow } from '../../../ui/controls/SettingsRow'
import { ConfirmDialog } from '../../../ui/overlays/ConfirmDialog'
import { useLoaded } from '../../../ui/useLoaded'
import { formatByteSize } from '../../../utils/byteSize'

/**
 * Imported on the first call; later calls resolve with the same module.
 */
const loadCache = () => import('../../../reader/listen/speech/sentenceAudioCache')

/** The size of the audio that read-aloud has cached, and the way to clear it. */
export function AudioCacheRow({ onNotice }: { onNotice: (text: string) => void }) {
  const { value: stats, retry: refresh } = useLoaded(readStats, 'settings')
  // React runs what `onBackupRestored` returns as the cleanup, when the row unmounts or `refresh`
  // changes.
  useEffect(() => onBackupRestored(refresh), [refresh])
  const [isAsking, setAsking] = useState(false)

  async function clear(): Promise<void> {
    setAsking(false)
    try {
      const deleted = await (await loadCache()).clearSentenceAudioCache()
      refresh()
      onNotice(deleted > 0 ? `已清理 ${deleted} 段听书音频` : '听书缓存已是空的')
    } catch {
      onNotice('清理失败，请稍后重试')
    }
  }

  // Counts as 0 until the stats arrive, while the button that opens the dialog is still disabled.
  const used = formatByteSize(stats?.usedBytes ?? 0)
  return (
    <>
      <SettingsRow
        icon="speaker"
        title="听书缓存"
        sub={stats ? `${used} / ${formatByteSize(stats.limitBytes)}` : '统计中…'}
        control={
          <Button small disabled={!stats?.usedBytes} onClick={() => setAsking(true)}>
            清空
          </Button>
        }
      />
      <ConfirmDialog
        open={isAsking}
        title="清空听书缓存？"
        message={`将删除本机已缓存的听书音频（${used}）。已下载的书不受影响；重听时需要重新联网合成。`}
        confirmLabel="清空"
        onConfirm={clear}
        onCancel={() => setAsking(false)}
      />
    </>
  )
}

/**
 * A failed import or read gives zeros, so the row shows an empty cache with its button disabled.
 */
function readStats() {
  return loadCache()
    .then((cache) => cache.getSentenceCacheStats())
    .catch(() => ({ usedBytes: 0, limitBytes: 0 }))
}
