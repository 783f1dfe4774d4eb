/*
 * Lists the excluded files and folders, each with a button to undo it, and one button to clear
 * them all. It holds no state: both actions go to the caller, and are disabled while locked.
 */
import { Button } from '../../ui/controls/Button'
import { SettingsRow } from '../../ui/controls/SettingsRow'
import type { ScanExclusion } from './scanExclusions'

interface ScanExclusionListProps {
  exclusions: ScanExclusion[]
  /** An import runs. */
  locked: boolean
  onRestore: (exclusion: ScanExclusion) => void
  onClear: () => void
}

export function ScanExclusionList({
  exclusions,
  locked,
  onRestore,
  onClear,
}: ScanExclusionListProps) {
  // With nothing excluded, the button for clearing goes too, as there is nothing to clear.
  if (exclusions.length === 0) {
    return <p className="state t-sub muted">还没有排除任何文件或文件夹</p>
  }
  // Each key joins type and value, so a file and a folder of the same path would still be told
  // apart.
  return (
    <>
      <div className="scan-exclusion-note t-small muted">
        排除只隐藏列表，不会删除本机文件
        <Button small variant="plain" disabled={locked} onClick={onClear}>
          清空全部
        </Button>
      </div>
      <div className="inset-grouped">
        {exclusions.map((entry) => (
          <SettingsRow
            key={`${entry.type}:${entry.value}`}
            icon={entry.type === 'dir' ? 'folder' : 'file'}
            title={<span className="one-line">{entry.value}</span>}
            sub={entry.type === 'dir' ? '文件夹' : '文件'}
            control={
              <Button small disabled={locked} onClick={() => onRestore(entry)}>
                撤销
              </Button>
            }
          />
        ))}
      </div>
    </>
  )
}
