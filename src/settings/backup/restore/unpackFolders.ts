import type { BackupArchive } from '../backupZip'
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
  for (const [at, name] of zip.names.entries()) {
    const folder = folders.find((folder) => name.startsWith(`${folder}/`))
    if (!folder) continue
    report(0, `校验备份文件 ${at + 1}/${zip.names.length}`)
    unpacked.get(folder)!.set(name.slice(folder.length + 1), await zip.read(name))
  }
  return Object.fromEntries(unpacked) as Record<Folder, UnpackedFiles>
}
