import { useSyncExternalStore } from 'react'
import { isMultiWord, isSentenceLike } from '../../ai/parse/selectionKind'
import { getStagedWordHistory, type StagedWord } from '../../db/database'
import { getMdictInfo, onMdictInfoChange } from '../../dictionary/mdict/mdictClient'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'
import type { ReaderSettingValues } from '../appearance/readerSettings'
import type { ReaderCommands } from '../host/bridge'
import { loadLookupPreferences } from '../lookupPreferences'
import { LookupPanel } from '../panel/LookupPanel'
import { useDictionaryEntries } from '../panel/useDictionaryEntries'
import type { ShowToast } from '../screen/readerToast'
import { buildQuickCardPayload } from './quickCardPayload'
import { shownEntryOf } from './shownEntry'
import { useLookupAnalyses } from './useLookupAnalyses'
import { useLookupSpeech } from './useLookupSpeech'
import { useQuickCard } from './useQuickCard'
import type { SelectedText, SelectionControl } from './useSelection'

interface ReaderLookupProps {
  book: { id: number; title: string }
  control: SelectionControl
  settings: ReaderSettingValues
  commands: ReaderCommands
  frame: HTMLIFrameElement | null
  /** Where a word is saved that has no place of its own. */
  locationCfi: string
  showToast: ShowToast
  onJumpToExample: (example: StagedWord, originCfi: string) => void
}

const NOTHING_SELECTED: SelectedText = { text: '', contextText: '' }

/** The lookup panel with all that it shows and does for the selected text. */
export function ReaderLookup(props: ReaderLookupProps) {
  const { book, control, settings, commands, frame, showToast } = props
  const open = control.selection.phase === 'lookup'
  const { selected, nonce } =
    control.selection.phase === 'lookup'
      ? control.selection
      : { selected: NOTHING_SELECTED, nonce: 0 }
  const { text } = selected
  const isPhrase = isMultiWord(text)
  const cfi = selected.cfi ?? props.locationCfi

  const found = useDictionaryEntries(text, book.id, nonce)
  const shown = shownEntryOf(text, found)
  const analyses = useLookupAnalyses({
    selected,
    nonce,
    config: settings.lookupPanelConfig,
    candidates: shown.candidates,
    isDictionaryLoading: found.loading,
  })
  const offersCard = open && settings.quickCard && !isPhrase
  const quickCard = useQuickCard({
    payload: offersCard
      ? buildQuickCardPayload(book, { ...selected, cfi }, shown, analyses.aiResult ?? null)
      : null,
    resetKey: `${nonce}:${shown.word}`,
    notify: showToast,
  })
  const historyRecords = useExampleHistory(shown.word, book.id, selected)
  const mdictInfo = useSyncExternalStore(onMdictInfoChange, getMdictInfo)
  const speaks = settings.autoSpeak && !isPhrase && !found.loading
  useLookupSpeech(speaks ? shown.word : null, nonce, showToast)

  return (
    <>
      <LookupPanel
        {...analyses}
        open={open}
        selectionNonce={nonce}
        onClose={control.close}
        sentenceRect={selected.sentenceRect}
        pos={selected.pos}
        cfi={selected.cfi}
        placement={settings.lookupPanelPlacement}
        panelConfig={settings.lookupPanelConfig}
        iframeEl={frame}
        pageBg="var(--reader-applied-bg)"
        highlightColor={open ? lookupTint(frame) : undefined}
        showLookupHighlight={commands.showLookupHighlight}
        hideLookupHighlight={commands.hideLookupHighlight}
        clearNativeSelection={commands.clearNativeSelection}
        word={shown.word}
        inflection={text}
        selectedSentence={selected.contextText}
        headwordOverride={isPhrase ? '翻译' : undefined}
        hideSpeaker={isPhrase}
        aiOnly={isPhrase}
        isPhrase={isPhrase}
        hideMeaning={isSentenceLike(text)}
        entry={shown.entry}
        posGroups={shown.posGroups}
        phoneticOverride={shown.phonetic}
        loading={found.loading}
        notFound={found.notFound}
        historyRecords={historyRecords}
        currentBookId={book.id}
        onJumpToExample={(example) => props.onJumpToExample(example, cfi)}
        primaryCard={quickCard.primaryCard}
        undo={quickCard.undo}
        mdictInfo={mdictInfo}
      />
      <ConfirmDialog
        open={quickCard.confirming}
        title="再次制卡"
        message={`「${shown.word}」在这句话已制过卡，仍要再建一张？`}
        confirmLabel="再制一张"
        confirmColor="var(--primary)"
        onConfirm={quickCard.confirm}
        onCancel={quickCard.cancel}
      />
    </>
  )
}

/** The sentences in which the user has saved the word before. */
function useExampleHistory(word: string, bookId: number, selected: SelectedText): StagedWord[] {
  const { contextText, cfi } = selected
  const history = useLiveStoreQuery(
    async () => {
      if (!word) return null
      const { exampleScope } = await loadLookupPreferences()
      const records = await getStagedWordHistory(
        word.toLowerCase(),
        bookId,
        contextText,
        exampleScope,
        cfi,
      )
      return { word, records }
    },
    [word, bookId, contextText, cfi],
    null,
  )
  return history?.word === word ? history.records : []
}

/** The page cannot see the screen's variables, so it is given the value. */
function lookupTint(frame: HTMLIFrameElement | null): string | undefined {
  return frame ? getComputedStyle(frame).getPropertyValue('--reader-lookup-tint') : undefined
}
