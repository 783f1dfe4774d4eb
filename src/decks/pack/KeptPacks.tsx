/*
 * Lists the stored card packs with size and age, and offers to import or delete each one.
 * Importing is left to the parent, while deleting is done here and then mirrored in the loaded
 * list without reading it again. A failed load shows the same text as an empty list.
 */
import { useState } from 'react'
import { deletePackage, getPackages, type PackageRecord } from '../../db/database'
import { Button, IconButton } from '../../ui/controls/Button'
import { useLoaded } from '../../ui/useLoaded'
import { formatByteSize } from '../../utils/byteSize'

type KeptPack = Pick<PackageRecord, 'id' | 'filename' | 'size' | 'importedAt'>

/** The packs that earlier imports have kept, to import again or to delete. */
export function KeptPacks({ onImport }: { onImport: (pack: KeptPack) => void }) {
  const { value: packs, failed, setValue: setPacks } = useLoaded(readKeptPacks, 'importApkg')
  const [deletingId, setDeletingId] = useState<number | null>(null)

  // The row goes once the database has deleted the pack. If that fails, the pack stays listed and
  // its button works again, since the id is reset in both cases.
  async function remove(packId: number) {
    setDeletingId(packId)
    try {
      await deletePackage(packId)
      setPacks((kept) => kept?.filter(({ id }) => id !== packId))
    } catch (error) {
      console.warn('[importApkg] The kept pack was not deleted:', error)
    }
    setDeletingId(null)
  }

  return (
    <section className="pack-import-kept">
      <h3 className="t-sub muted">本地卡包</h3>
      {!packs?.length && (
        <p className="t-sub muted">{packs || failed ? '暂无已导入的卡包' : '加载中...'}</p>
      )}
      <ul>
        {packs?.map((pack) => (
          <li key={pack.id}>
            <span className="row-main">
              <span id={`kept-pack-${pack.id}`} className="t-body one-line" title={pack.filename}>
                {pack.filename}
              </span>
              <span className="row-sub">
                {formatPackSize(pack.size)} · {formatPackAge(pack.importedAt)}
              </span>
            </span>
            <Button small aria-describedby={`kept-pack-${pack.id}`} onClick={() => onImport(pack)}>
              导入
            </Button>
            <IconButton
              icon="trash"
              size={20}
              label="删除卡包"
              aria-describedby={`kept-pack-${pack.id}`}
              disabled={deletingId === pack.id}
              onClick={() => remove(pack.id)}
            />
          </li>
        ))}
      </ul>
    </section>
  )
}

/** Newest first, without their bytes. */
async function readKeptPacks(): Promise<KeptPack[]> {
  // Copying four fields keeps the packs' contents out of the component's state. The parent fetches
  // them by id when a pack is imported.
  return (await getPackages())
    .map(({ id, filename, size, importedAt }) => ({ id, filename, size, importedAt }))
    .sort((a, b) => b.importedAt - a.importedAt)
}

function formatPackSize(bytes: number): string {
  return formatByteSize(bytes, { largest: 'MB' })
}

function formatPackAge(time: number): string {
  // A time slightly ahead of the clock would give negative minutes, so it counts as 0. Each unit
  // is rounded down: 59 minutes stay minutes, 90 minutes become 1 hour, and 47 hours become 1 day.
  const minutes = Math.max(0, Math.floor((Date.now() - time) / 60_000))
  if (minutes < 60) return `${minutes} 分钟前`
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return `${hours} 小时前`
  const days = Math.floor(hours / 24)
  // From 30 days on, the date is shown instead of an age.
  return days < 30 ? `${days} 天前` : new Date(time).toLocaleDateString('zh-CN')
}
