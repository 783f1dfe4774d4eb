/*
 * Shows the imported dictionary with rows to import one, add its resource pack or remove it. The
 * hook useImportedDictionary holds the record and does the work; this component supplies two file
 * pickers and the prompt that the hook can open through its callback. Both pickers feed the same
 * hook, whose busy flag holds back all rows at once.
 */
import { useState } from 'react'
import type { MdictDictRecord } from '../../dictionary/mdict/mdictStore'
import { SettingsGroup, SettingsRow } from '../../ui/controls/SettingsRow'
import { useFilePicker } from '../../ui/controls/useFilePicker'
import { ConfirmDialog, HARMLESS } from '../../ui/overlays/ConfirmDialog'
import { formatCount } from '../../utils/text/formatCount'
import { useImportedDictionary } from './useImportedDictionary'

/** Lets the prompt go before the system's file dialog covers the page. */
const PICKER_DELAY_MS = 200

/**
 * Keys are typed unknown so that any stored value can be looked up; one that is not listed finds
 * nothing.
 */
const SCRIPT_LABELS = new Map<unknown, string>([
  ['cjk', '中文词条'],
  ['latin', '英文词条'],
  ['mixed', '中英混排词条'],
])

export function DictionaryGroup() {
  const [promptOpen, setPromptOpen] = useState(false)
  const { active, busy, importFiles, attachResources, remove } = useImportedDictionary(() =>
    setPromptOpen(true),
  )
  // Takes several files, so the dictionary and its resource packs can be picked together.
  const mdxPicker = useFilePicker({ accept: '.mdx,.mdd', multiple: true, onPick: importFiles })
  const mddPicker = useFilePicker({ accept: '.mdd', onPick: attachResources })
  // While busy the row shows a label and gets no onClick, so a second import cannot be started
  // from it.
  const pickerRow = (open: () => void, busyLabel: string) =>
    busy ? { control: busyLabel } : { chevron: true, onClick: open }

  return (
    <div className="group">
      <SettingsGroup label="词典">
        <SettingsRow
          icon="import"
          title="导入 MDX 词典"
          sub={active ? describeDictionary(active) : '先选 .mdx，随后可再补 .mdd 资源包'}
          {...pickerRow(mdxPicker.open, '导入中…')}
        />
        {active && !active.hasResources && (
          <SettingsRow
            icon="plus"
            title="补充 .mdd 资源包"
            sub="图片、样式、字体都在这里；不补则词典原文只有纯文字"
            {...pickerRow(mddPicker.open, '处理中…')}
          />
        )}
        {active && (
          <SettingsRow
            icon="trash"
            title="移除已导入词典"
            sub="只删本地这份，不影响内置词典"
            subTone="danger"
            onClick={busy ? undefined : remove}
          />
        )}
      </SettingsGroup>
      {mdxPicker.input}
      {mddPicker.input}
      <ConfirmDialog
        {...HARMLESS}
        open={promptOpen}
        title="要补上 .mdd 资源包吗？"
        message={
          <>
            这本词典的样式表、图片和字体都打包在 <b>.mdd</b> 里。
            <br />
            没有它，词典原文只有纯文字，排版也是浏览器默认样式。
          </>
        }
        confirmLabel="现在补上"
        cancelLabel="稍后再说"
        onConfirm={() => {
          // The prompt has to close first; the picker follows 200 ms later.
          setPromptOpen(false)
          setTimeout(mddPicker.open, PICKER_DELAY_MS)
        }}
        onCancel={() => setPromptOpen(false)}
      />
    </div>
  )
}

/**
 * Joins name, word count, script and resources into one line; the last two appear only when they
 * apply.
 */
function describeDictionary({
  name,
  wordCount,
  headwordScript,
  hasResources,
}: MdictDictRecord): string {
  const resources = hasResources ? ' · 含资源' : ''
  return `${name} · ${formatCount(wordCount)}词${headwordScriptSuffix(headwordScript)}${resources}`
}

function headwordScriptSuffix(script: unknown): string {
  // "latin" adds " · 英文词条", while an unknown script adds nothing, not even the separator.
  const label = SCRIPT_LABELS.get(script)
  return label ? ` · ${label}` : ''
}
