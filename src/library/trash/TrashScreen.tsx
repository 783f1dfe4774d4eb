/*
 * Shows the trashed books and lets the user restore them, delete them or change how long they are
 * kept. `useBookTrash` holds the list and does the work, while the screen keeps just the overlay
 * that is open. Restoring goes straight to the hook, but deleting one book or emptying the trash
 * passes through a confirmation first. While the list loads, the books, the empty message and the
 * dock are held back.
 */
import { useState } from 'react'
import type { Book } from '../../db/database'
import { goBackTo } from '../../platform/navigation/browserHistory'
import { useHardwareBack } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { StateMessage } from '../../ui/controls/StateMessage'
import { Icon } from '../../ui/icons/Icon'
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'
import { OptionPickerSheet } from '../../ui/overlays/OptionPickerSheet'
import { formatCount } from '../../utils/text/formatCount'
import { TrashEntry } from './TrashEntry'
import { TRASH_RETENTION_OPTIONS, trashSummary } from './trashFigures'
import { useBookTrash } from './useBookTrash'
import './trashScreen.css'

/**
 * One value for the three overlays means that two can't be open together. A purge carries its
 * book, so the dialog needn't look it up in a list that may have changed.
 */
type Overlay = { kind: 'retention' } | { kind: 'empty' } | { kind: 'purge'; book: Book }

export function TrashScreen() {
  const { items, days, loading, restore, purge, emptyAll, setDays } = useBookTrash()
  const [overlay, setOverlay] = useState<Overlay>()
  // Shared by the sheet and both dialogs. Choosing a retention period just calls `setDays`;
  // closing the sheet is left to its `onClose`.
  const close = () => setOverlay(undefined)
  const retention = TRASH_RETENTION_OPTIONS.find(({ value }) => value === days)?.label
  // The same destination as the header's back button, so both ways out agree.
  useHardwareBack(ROUTES.settingsData)

  // The summary is inert during loading, so the retention sheet can't be opened before the hook
  // has its data. Below it, exactly one of the loading text, the empty message and the list
  // appears. The purge dialog is mounted just for its own kind, because its message reads
  // `overlay.book`; the other two overlays stay mounted and follow `open`.
  return (
    <div className="page">
      <SubPageHeader title="回收站" onBack={() => goBackTo(ROUTES.settingsData)} />
      <main className="page-body trash-body">
        <div className="column">
          <section className="trash-summary inset-grouped" inert={loading}>
            <button
              type="button"
              className="row"
              aria-label={`保留期，当前 ${retention}`}
              onClick={() => setOverlay({ kind: 'retention' })}
            >
              <span className="row-main row-title">保留期</span>
              <span className="row-value">{retention}</span>
              <Icon name="chevron" className="chevron" />
            </button>
            <p className="t-small muted num">{trashSummary(items, days)}</p>
          </section>
          {loading && <p className="state t-sub muted">加载中…</p>}
          {!loading && items.length === 0 && (
            <StateMessage icon="trash" title="回收站是空的" text="从书架移除的书籍会先放在这里" />
          )}
          {!loading && items.length > 0 && (
            <ul className="inset-grouped">
              {items.map((book) => (
                <TrashEntry
                  key={book.id}
                  book={book}
                  retentionDays={days}
                  onRestore={() => restore(book)}
                  onPurge={() => setOverlay({ kind: 'purge', book })}
                />
              ))}
            </ul>
          )}
        </div>
      </main>
      {!loading && items.length > 0 && (
        <div className="dock">
          <Button block variant="danger" onClick={() => setOverlay({ kind: 'empty' })}>
            清空回收站
          </Button>
        </div>
      )}

      <OptionPickerSheet
        open={overlay?.kind === 'retention'}
        title="保留期"
        options={TRASH_RETENTION_OPTIONS}
        value={days}
        onSelect={setDays}
        onClose={close}
      />
      {overlay?.kind === 'purge' && (
        <ConfirmDialog
          open
          title="彻底删除"
          message={`彻底删除《${overlay.book.title}》？书籍数据与笔记将被清除，无法恢复；已生成的卡片不受影响。`}
          confirmLabel="彻底删除"
          onConfirm={() => {
            // Closing first is fine for the next line: `overlay` is the constant of this render
            // and still holds the book after the state is cleared.
            close()
            purge(overlay.book)
          }}
          onCancel={close}
        />
      )}
      <ConfirmDialog
        open={overlay?.kind === 'empty'}
        title="清空回收站"
        message={`将彻底删除 ${formatCount(items.length)} 本书的数据与笔记，无法恢复；已生成的卡片不受影响。`}
        confirmLabel="清空"
        onConfirm={() => {
          // The dialog goes at once, as nothing here waits for the trash to be emptied.
          close()
          emptyAll()
        }}
        onCancel={close}
      />
    </div>
  )
}
