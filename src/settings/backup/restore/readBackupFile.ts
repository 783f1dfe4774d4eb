/*
 * Opens the archive and lets the manifest decide between two layouts: `format` marks the one that
 * must also hold state.json, `app` the legacy one. The archive is handed on still packed, for the
 * restore to read its files from.
 */
import { isRecord, textOrEmpty } from '../../../utils/json'
import { BACKUP_FORMAT, type BackupContents, type BackupState } from '../backupFormat'
import { damagedBackupError, normalizeBackupState, normalizeManifest } from '../backupValidation'
import { type BackupArchive, openArchive } from '../backupZip'

export interface ParsedBackup {
  manifest: BackupContents
  /** Absent in the legacy layout. */
  state?: BackupState
  zip: BackupArchive
}

const LEGACY_APP = 'Nuvik'

/** Opens a backup and tells its layout; changes nothing. */
export async function readBackupFile(file: Blob): Promise<ParsedBackup> {
  const zip = await openArchive(file)
  const parsed = await zip.readJson('manifest.json')
  if (parsed === undefined) throw new Error('不是有效的 Vantrel 备份文件（缺少 manifest.json）')
  // JSON that is no object becomes an empty record, which fits neither layout and so ends in the
  // last error.
  const manifest = isRecord(parsed) ? parsed : {}

  if (manifest.format === BACKUP_FORMAT) {
    const state = await zip.readJson('state.json')
    if (state === undefined) throw new Error('备份文件缺少 state.json')
    if (!isRecord(state)) throw damagedBackupError('state.json')
    return { manifest: normalizeManifest(manifest), state: normalizeBackupState(state), zip }
  }
  // Leaving `state` out is what sends restoreBackup down the legacy path.
  if (manifest.app === LEGACY_APP) return { manifest: normalizeManifest(manifest), zip }
  throw new Error(`不是 Vantrel 备份文件（检测到: ${textOrEmpty(manifest.app) || '未知'}）`)
}
