/*
 * Lets the user pick a fold style for a text book and shows what it would do before anything is
 * saved. While the dialog is open, each choice decodes and splits the book again to get a chapter
 * count. Saving writes the style to the book record, drops the book's caches and reports the
 * previewed count to the caller.
 */
import { useCallback, useState } from 'react'
import {
  type Book,
  bookDataToArrayBuffer,
  copyBookFile,
  db,
  dropBookCaches,
  type TxtFoldStyle,
  txtFoldStyleOf,
  txtRuleVersionOf,
} from '../../db/database'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'
import { ModalDialog } from '../../ui/overlays/ModalDialog'
import { useLoaded } from '../../ui/useLoaded'
import { errorMessage } from '../../utils/errorMessage'
import { formatCount } from '../../utils/text/formatCount'
import { decodeBookText, parseTxtBook } from '../../utils/txt/txtChapters'
import './txtResplitDialog.css'

interface TxtResplitDialogProps {
  open: boolean
  book: Book
  onClose: () => void
  /** `count` is the number of chapters, 0 when the preview failed. */
  onSaved: (count: number) => void
}

/**
 * A failure is a value of its own, distinct from undefined, which stands for a preview still in
 * progress.
 */
type ResplitPreview =
  { ok: true; count: number; allSynthetic: boolean } | { ok: false; message: string }

/**
 * The keys are the values stored as the book's fold style; "as const" keeps them as literal types,
 * so setFoldStyle accepts them.
 */
const TXT_FOLD_STYLE_OPTIONS = [
  { key: 'auto', label: '自动识别', description: '按行宽特征判断是否合并（默认，适合多数书籍）' },
  {
    key: 'merge',
    label: '合并硬折行',
    description: '每个空行块内多行合成一段（段落被拆成多行时用）',
  },
  { key: 'preserve', label: '保留原样', description: '每行独立成段（诗歌 / 列表 / 特殊排版）' },
] as const

/** Lets the user choose how a text book's lines become paragraphs. */
export function TxtResplitDialog({ open, book, onClose, onSaved }: TxtResplitDialogProps) {
  const [foldStyle, setFoldStyle] = useState(txtFoldStyleOf(book))
  const [saving, setSaving] = useState<'running' | 'failed'>()
  // A closed dialog passes no book, so the text isn't decoded until it is opened.
  const preview = useResplitPreview(open ? book : undefined, foldStyle)
  // Forgets an old failure on closing, so the next opening starts without its message.
  if (!open && saving === 'failed') setSaving(undefined)

  async function save(): Promise<void> {
    setSaving('running')
    try {
      // The copy is awaited before the update begins, so a copy that fails leaves the record as it
      // was. Style and copied fields are then written together.
      await db.books.update(book.id, { txtFoldStyle: foldStyle, ...(await copyBookFile(book.id)) })
      // Only after the write: caches dropped earlier could be filled again from the old style.
      dropBookCaches(book.id)
      setSaving(undefined)
      onSaved(preview?.ok ? preview.count : 0)
    } catch (error) {
      console.error('[TxtResplitDialog] Failed to save the fold style:', error)
      setSaving('failed')
    }
  }

  // Saving waits for the preview to end but not for it to succeed. After a failed one the style
  // can still be stored, and onSaved gets 0.
  const footer = (
    <div className="resplit-buttons">
      <Button disabled={saving === 'running'} onClick={onClose}>
        取消
      </Button>
      <Button variant="primary" disabled={!preview || saving === 'running'} onClick={save}>
        保存并重算
      </Button>
    </div>
  )
  return (
    <ModalDialog
      open={open}
      title="重新解析目录"
      footer={footer}
      footerSeparator={false}
      onClose={onClose}
    >
      <p className="t-small muted">按新规则重新切分章节，原文与阅读记录不受影响</p>
      <div>
        {TXT_FOLD_STYLE_OPTIONS.map(({ key, label, description }) => (
          <button
            key={key}
            type="button"
            className="option resplit-option"
            aria-pressed={key === foldStyle}
            onClick={() => setFoldStyle(key)}
          >
            <span>
              {label}
              <small className="t-note muted">{description}</small>
            </span>
            {key === foldStyle && <Icon name="check" size={20} />}
          </button>
        ))}
      </div>
      <div className="resplit-result t-sub num" role="status">
        <PreviewText preview={preview} />
        {saving === 'failed' && <p className="resplit-failure">操作失败，请重试</p>}
      </div>
    </ModalDialog>
  )
}

function PreviewText({ preview }: { preview: ResplitPreview | undefined }) {
  if (!preview) return <p className="muted">正在重算…</p>
  if (!preview.ok) return <p className="resplit-failure">重算失败：{preview.message}</p>
  return (
    <>
      <p>
        识别结果：共 <b>{formatCount(preview.count)}</b> 章
        {preview.allSynthetic && (
          <span className="phrase t-small sec">（本书无章节标记，按长度聚合）</span>
        )}
      </p>
      {preview.allSynthetic && (
        <p className="resplit-warning t-small">
          提示：伪章书的章节边界随风格变化，阅读位置可能回到靠前章节
        </p>
      )}
    </>
  )
}

/** Undefined while it is being worked out. */
function useResplitPreview(book: Book | undefined, foldStyle: TxtFoldStyle) {
  // Memoised so that the loader changes only with the book or the style, not with every render.
  const load = useCallback(
    async () => (book ? previewResplit(book, foldStyle) : undefined),
    [book, foldStyle],
  )
  return useLoaded(load, 'TxtResplitDialog').value
}

async function previewResplit(book: Book, foldStyle: TxtFoldStyle): Promise<ResplitPreview> {
  try {
    // Decoding and splitting share the book's own rule version, so the preview follows the rules
    // that belong to this book.
    const ruleVersion = txtRuleVersionOf(book)
    const { text } = decodeBookText(await bookDataToArrayBuffer(book.data), ruleVersion)
    const { chapters } = parseTxtBook(text, { fallbackTitle: book.title, foldStyle, ruleVersion })
    // One chapter with a real heading is enough to make this false. With no chapters at all it is
    // true.
    const allSynthetic = chapters.every(({ synthetic }) => synthetic)
    return { ok: true, count: chapters.length, allSynthetic }
  } catch (error) {
    // Returned and not thrown, so that the dialog can show the reason and leave the save button
    // usable.
    return { ok: false, message: errorMessage(error, '解析失败') }
  }
}
