/*
 * Lists the packs and shelf books of a parsed backup with their sizes, then tells what a restore
 * will do. The presence of `state` decides the second part: with it come the study figures and a
 * note that existing data stays, without it a warning that an old backup replaces the device's
 * data. Everything is drawn from the props, and nothing is loaded or written here.
 */
import { isShelfBook } from '../../../db/database'
import { Banner } from '../../../ui/controls/Banner'
import { classNames } from '../../../utils/classNames'
import type { BackupSummary } from '../backupFormat'
import type { ParsedBackup } from '../restore/readBackupFile'
import { formatBackupFileSize } from './backupTexts'

/** What a backup holds, and what restoring it does to the data on the device. */
export function BackupOverview({ backup: { manifest, state } }: { backup: ParsedBackup }) {
  const packs = manifest.sourcePackages.map(({ filename, size }) => ({ name: filename, size }))
  // Entries that `isShelfBook` turns down are neither listed nor counted. An empty title falls
  // back to the file name.
  const books = manifest.sourceBooks
    .filter(isShelfBook)
    .map(({ title, filename, size }) => ({ name: title || filename, size }))
  return (
    <>
      <ul className="restore-list">
        <FileRows label="卡包文件" files={packs} />
        <FileRows label="电子书文件" files={books} />
      </ul>
      {state ? (
        <>
          <SummaryRows summary={state.summary} />
          <p className="restore-notice t-small">
            ℹ 导入将自动重建卡包和电子书，然后恢复学习进度。现有数据不会被清除。
          </p>
        </>
      ) : (
        <Banner tone="warning">
          这是旧版备份。导入将替换本机现有的牌组、卡片、复习记录、设置、书籍和媒体文件，且不可撤销。
        </Banner>
      )}
    </>
  )
}

/**
 * With no files, the label still shows a 0, without highlight. Names may repeat, so the position
 * serves as the key.
 */
function FileRows({ label, files }: { label: string; files: { name: string; size: number }[] }) {
  return (
    <>
      <RestoreStatRow label={label} value={files.length} highlight={files.length > 0} />
      {files.map(({ name, size }, at) => (
        <li key={at} className="restore-line restore-detail">
          <span className="one-line">{name}</span>
          <span className="num">{formatBackupFileSize(size)}</span>
        </li>
      ))}
    </>
  )
}

function SummaryRows({ summary }: { summary: BackupSummary }) {
  // The two indented rows break down the card count and are left out at zero: 120 cards with 100
  // matched and 0 native show 120 and 100 only.
  const { decks, cards, matchedCards, nativeCards, revlogCount } = summary
  return (
    <ul className="restore-summary">
      <RestoreStatRow label="牌组" value={decks} />
      <RestoreStatRow label="卡片" value={cards} />
      {matchedCards > 0 && (
        <RestoreStatRow indent label="  可精确匹配 (GUID)" value={matchedCards} />
      )}
      {nativeCards > 0 && <RestoreStatRow indent label="  自制卡片" value={nativeCards} />}
      <RestoreStatRow label="复习记录" value={revlogCount} />
    </ul>
  )
}

interface RestoreStatRowProps {
  label: string
  value: number
  indent?: boolean
  /**
   * Marks the number alone, whereas `indent` styles the whole line.
   */
  highlight?: boolean
}

function RestoreStatRow({ label, value, indent, highlight }: RestoreStatRowProps) {
  return (
    <li className={classNames('restore-line', indent && 'restore-detail')}>
      <span>{label}</span>
      <span className={classNames('num', highlight && 'restore-highlight')}>{value}</span>
    </li>
  )
}
