/*
 * Offers to hide a found file, or the whole folder it lies in, from the scan list. Either choice
 * becomes an exclusion of type file or dir and goes to the caller, which does the storing.
 */
import type { ScannedBookFile } from '../../platform/nativeBridge'
import { Button } from '../../ui/controls/Button'
import { Sheet } from '../../ui/overlays/Sheet'
import { lastPathSegment, parentDirOf, type ScanExclusion } from './scanExclusions'

interface ScanExcludeSheetProps {
  open: boolean
  file: ScannedBookFile
  onExclude: (exclusion: ScanExclusion) => void
  onClose: () => void
}

export function ScanExcludeSheet({ open, file, onExclude, onClose }: ScanExcludeSheetProps) {
  // Where this is empty, the folder button is left out and only the file itself can be excluded.
  const folder = parentDirOf(file)
  // Closes first, so the sheet is gone whether or not the caller's work succeeds; the caller
  // reports the outcome.
  const exclude = (exclusion: ScanExclusion) => {
    onClose()
    onExclude(exclusion)
  }
  return (
    <Sheet open={open} title={file.name} className="scan-exclude" onClose={onClose}>
      <p className="t-small muted">{file.relativePath}</p>
      <Button block onClick={() => exclude({ type: 'file', value: file.relativePath })}>
        排除这本书
      </Button>
      {folder && (
        <Button
          block
          aria-label={`排除「${lastPathSegment(folder)}」文件夹`}
          onClick={() => exclude({ type: 'dir', value: folder })}
        >
          <span className="scan-exclude-folder">
            排除「<span className="one-line">{lastPathSegment(folder)}</span>」文件夹
          </span>
        </Button>
      )}
      <Button block variant="plain" onClick={onClose}>
        取消
      </Button>
      <p className="t-note muted">排除只隐藏列表，不会删除本机文件</p>
    </Sheet>
  )
}
