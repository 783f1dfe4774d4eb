/*
 * Turns the current selection into a lookup: the dictionary's meaning picks the entry shown, and
 * that entry feeds the analysis, the card, the saved examples and the speech. The hooks run on
 * every render, open or not, because React needs them in a fixed order; while closed they work on
 * an empty selection. `nonce` tells one lookup from the next, so that selecting the same word
 * again still counts as new. Highlighting and speech are side effects kept in their own hooks,
 * which undo them when the lookup ends.
 */
import { useEffect, useEffectEvent, useId, useRef, useSyncExternalStore } from 'react'
import { isMultiWord } from '../../ai/parse/selectionKind'
import { wholeAnswer } from '../../ai/parse/wordAnalysis'
import { getStagedWordHistory, type StagedWord } from '../../db/database'
import { getMdictInfo, onMdictInfoChange } from '../../dictionary/mdict/mdictClient'
import { plainSpelling } from '../../dictionary/plainSpelling'
import {
  playWordPronunciation,
  stopPronunciationFor,
  subscribePronunciationErrors,
} from '../../dictionary/pronunciationPlayer'
import { useLiveStoreQuery } from '../../platform/useLiveStoreQuery'
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'
import type { ReaderSettingValues } from '../appearance/readerSettings'
import type { ReaderCommands } from '../host/bridge'
import { loadLookupPreferences } from '../lookupPreferences'
import { LookupPanel } from '../panel/LookupPanel'
import { useDictionaryMeaning } from '../panel/useDictionaryMeaning'
import type { ShowToast } from '../screen/readerToast'
import { buildQuickCardPayload } from './quickCardPayload'
import { shownEntryOf } from './shownEntry'
import { useLookupAnalysis } from './useLookupAnalysis'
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

/**
 * Shared by all closed renders, so hooks that compare `selected` by reference see no change
 * between them.
 */
const NOTHING_SELECTED: SelectedText = { text: '', contextText: '' }

/** The lookup panel with all that it shows and does for the selected text. */
export function ReaderLookup(props: ReaderLookupProps) {
  const { book, control, settings, commands, frame, showToast } = props
  const open = control.selection.phase === 'lookup'
  const { selected, nonce } =
    control.selection.phase === 'lookup'
      ? control.selection
      : { selected: NOTHING_SELECTED, nonce: 0 }
  const { text, contextText } = selected
  const isPhrase = isMultiWord(text)
  // The fallback place serves the card and the return from an example. The highlight and the
  // example history get `selected.cfi` itself, since the reader's location is not where the word
  // stands.
  const cfi = selected.cfi ?? props.locationCfi

  const found = useDictionaryMeaning(plainSpelling(text, contextText), contextText, book.id, nonce)
  const shown = shownEntryOf(text, found.meaning)
  const analysis = useLookupAnalysis({
    selected,
    nonce,
    config: settings.lookupPanelConfig,
    candidates: shown.candidates,
    isDictionaryLoading: found.loading,
  })
  const offersCard = open && settings.quickCard && !isPhrase
  // A null payload means no card is offered: the panel is closed, the setting is off or the text
  // is a phrase. The reset key changes with a new lookup and also when the dictionary settles on
  // another headword within the same one.
  const quickCard = useQuickCard({
    payload: offersCard
      ? buildQuickCardPayload(book, { ...selected, cfi }, shown, wholeAnswer(analysis.ai))
      : null,
    resetKey: `${nonce}:${shown.word}`,
    notify: showToast,
  })
  const examples = useExampleHistory(shown.word, book.id, selected)
  const mdictInfo = useSyncExternalStore(onMdictInfoChange, getMdictInfo)
  // Speech waits for the dictionary, because `shown.word` may change once the meaning arrives and
  // the speech hook does not start again for a changed word.
  const speaks = settings.autoSpeak && !isPhrase && !found.loading
  useLookupSpeech(speaks ? shown.word : null, nonce, showToast)
  useLookupHighlight(open, selected.cfi, frame, commands)

  return (
    <>
      {open && (
        <LookupPanel
          nonce={nonce}
          place={{
            frame,
            sentenceRect: selected.sentenceRect,
            pos: selected.pos,
            rule: settings.lookupPanelPlacement,
          }}
          word={{
            ...shown,
            inflection: text,
            sentence: contextText,
            isPhrase,
            loading: found.loading,
            retry: found.retry,
            mdictInfo,
            examples: {
              records: examples,
              bookId: book.id,
              // The place of the current lookup goes along with the example as the origin of the
              // jump.
              onJump: (example) => props.onJumpToExample(example, cfi),
            },
            card: quickCard.card,
          }}
          analysis={analysis}
          onClose={control.close}
        />
      )}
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
  const { text, contextText, cfi } = selected
  const history = useLiveStoreQuery(
    async () => {
      if (!word) return null
      const { exampleScope } = await loadLookupPreferences()
      // Earlier versions saved "called" under that form.
      const spellings = [word, text]
      const records = await getStagedWordHistory(spellings, bookId, contextText, exampleScope, cfi)
      return { word, records }
    },
    [word, text, bookId, contextText, cfi],
    null,
  )
  // The result carries the word it was fetched for, so records of the previous word are not shown
  // under a new one while its query runs.
  return history?.word === word ? history.records : []
}

/** Marks the selection in the book in place of the browser's own marking while the panel is open. */
function useLookupHighlight(
  open: boolean,
  cfi: string | undefined,
  frame: HTMLIFrameElement | null,
  commands: ReaderCommands,
): void {
  // The page cannot see the screen's variables, so it is given the value.
  const tint =
    open && frame ? getComputedStyle(frame).getPropertyValue('--reader-lookup-tint') : undefined
  // Without a place there is nothing to mark, so the browser's own selection is left standing as
  // the only sign of what was looked up.
  useEffect(() => {
    if (!open || !cfi) return
    commands.showLookupHighlight(cfi, tint)
    commands.clearNativeSelection()
  }, [open, cfi, tint, commands])

  // Hiding is sent only on the change from open to closed. A first render that is closed sends
  // nothing, and neither does a move from one open lookup to the next.
  const wasOpen = useRef(false)
  useEffect(() => {
    if (wasOpen.current && !open) commands.hideLookupHighlight()
    wasOpen.current = open
  }, [open, commands])
}

const FAILURE_TOAST_MS = 2600

/** Speaks `word` once for each lookup, as soon as there is one, and stops when the lookup ends. */
function useLookupSpeech(word: string | null, nonce: number, showToast: ShowToast): void {
  const owner = useId()
  // An effect event reads the latest word without making it a dependency. If "called" turned into
  // "call" during one lookup, the effect would not run again and speak twice.
  const speak = useEffectEvent(() => {
    if (word) void playWordPronunciation(word.trim(), owner, { silent: true })
  })
  const hasWord = Boolean(word)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same word is spoken for each lookup
  useEffect(() => {
    if (!hasWord) return
    speak()
    // Runs when the nonce changes, the word disappears or the component unmounts. The owner id is
    // the one given when playing, which ties the stop to this component's own request.
    return () => stopPronunciationFor(owner)
  }, [hasWord, nonce, owner])

  useEffect(
    () =>
      subscribePronunciationErrors(() =>
        showToast('发音获取失败，点击重试', null, FAILURE_TOAST_MS),
      ),
    [showToast],
  )
}
