import { formatProgress } from '../../../utils/text/formatCount'
import { type BackupArchive, PARALLEL_READS } from '../backupZip'
import type { ReportStep } from './restoreSteps'

/** The files of one folder by their names in it, in archive order. Deleting one frees its bytes. */
export type UnpackedFiles = Map<string, Blob>

/**
 * Unpacks every file before anything is written, so that a damaged backup changes nothing. The
 * files are blobs, which the browser moves to disk when they take too much memory.
 */
export async function unpackFolders<Folder extends string>(
  zip: BackupArchive,
  folders: Folder[],
  report: ReportStep,
): Promise<Record<Folder, UnpackedFiles>> {
  const unpacked = new Map(folders.map((folder) => [folder, new Map<string, Blob>()]))
  const files = folders.flatMap((folder) =>
    zip.names.filter((name) => name.startsWith(`${folder}/`)).map((name) => ({ folder, name })),
  )
  for (let start = 0; start < files.length; start += PARALLEL_READS) {
    report(0, `校验备份文件 ${formatProgress(start, files.length)}`)
    const batch = files.slice(start, start + PARALLEL_READS)
    const contents = await Promise.all(batch.map(({ name }) => zip.read(name)))
    for (const [at, { folder, name }] of batch.entries()) {
      unpacked.get(folder)!.set(name.slice(folder.length + 1), contents[at]!)
    }
  }
  return Object.fromEntries(unpacked) as Record<Folder, UnpackedFiles>
}
