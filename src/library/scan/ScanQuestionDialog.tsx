/*
 * Puts the scan's pending question to the user, one dialog for each kind, and turns the answer
 * into a call on the scan. The dialogs are open for as long as they are rendered, so a question
 * disappears when the caller stops passing it.
 */
import { usePageText } from '../../platform/pageTexts/usePageText'
import { ConfirmDialog, HARMLESS } from '../../ui/overlays/ConfirmDialog'
import { formatCount } from '../../utils/text/formatCount'
import type { ScanQuestion } from './scanState'
import type { BookScan } from './useLocalBookScan'

export function ScanQuestionDialog({ question, scan }: { question: ScanQuestion; scan: BookScan }) {
  const text = usePageText('bookScan')
  switch (question.kind) {
    case 'permission':
      return (
        <ConfirmDialog
          {...HARMLESS}
          open
          title="允许 Vantrel 访问所有文件？"
          message="扫描本地书籍需要在全盘范围查找 EPUB / TXT 文件。点「去开启」后在系统页面打开「所有文件访问」开关，返回本页会自动开始扫描。"
          confirmLabel="去开启"
          onConfirm={scan.requestPermission}
          onCancel={scan.dismissQuestion}
        />
      )
    // The files travel in the question and go back with the answer, so what gets recognised is the
    // very set whose size the message names.
    case 'pdf':
      return (
        <ConfirmDialog
          {...HARMLESS}
          open
          title={text('ocrConfirmTitle', '确认识别这些 PDF？')}
          message={`${formatCount(question.files.size)} 份 PDF，共 ${formatCount(question.pages)} 页`}
          confirmLabel="开始识别"
          onConfirm={() => scan.confirmOcrImport(question.files)}
          onCancel={scan.dismissQuestion}
        />
      )
    // Cancelling doesn't dismiss this one: it means skipping. The import runs either way, and the
    // flag tells whether books in the trash are restored.
    case 'trash':
      return (
        <ConfirmDialog
          {...HARMLESS}
          open
          title="恢复回收站中的书籍？"
          message={`勾选中 ${formatCount(question.count)} 本在回收站。恢复会把它们移回书架（源文件已删除的用本地文件补回）。`}
          confirmLabel="恢复"
          cancelLabel="跳过"
          onConfirm={() => scan.importSelection({ restoreTrashed: true })}
          onCancel={() => scan.importSelection({ restoreTrashed: false })}
        />
      )
  }
}
