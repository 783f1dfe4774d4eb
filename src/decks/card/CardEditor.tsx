/*
 * Edits a draft of one card and writes it to the store only on saving. The draft is loaded from
 * the database, changed through partial updates from the sense picker and the links panel, and
 * compared by key with its loaded state when the user wants to leave. Saving turns the draft into
 * changes against the card as stored at that moment and hands the merged card to the host, which
 * then takes the editor away.
 */
import { type Ref, useCallback, useImperativeHandle, useState } from 'react'
import { type Card, cardWordOf, db, editCard } from '../../db/database'
import { Button } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { StateMessage } from '../../ui/controls/StateMessage'
import { DiscardDialog } from '../../ui/overlays/DiscardDialog'
import { useToast } from '../../ui/overlays/useToast'
import { useLoaded } from '../../ui/useLoaded'
import { highlightWordParts } from '../../utils/text/textMarks'
import { usePeekedWord } from '../../words/detail/usePeekedWord'
import { WordHeading } from '../../words/detail/WordHeading'
import { useLinkTypes } from '../../words/links/useLinkTypes'
import { CardLinksAndNote } from './CardLinksAndNote'
import {
  type CardEditState,
  cardToEditState,
  editStateKey,
  serializeEditedCard,
} from './cardEditState'
import { SenseLine } from './SenseLine'
import { SensePickerSheet } from './SensePickerSheet'
import './cardEditor.css'

/**
 * Lets the surrounding sheet close the editor by the same path as the back button.
 */
export interface CardEditorHandle {
  /** Leaves, asking first when there are unsaved changes. */
  requestLeave: () => void
}

interface CardEditorProps {
  card: Card
  onExit: () => void
  onSaved: (card: Card) => void
  ref?: Ref<CardEditorHandle>
}

interface Draft {
  phase: 'editing' | 'saving'
  state: CardEditState
  /**
   * Key of the state as loaded; a draft whose key equals it has nothing to save.
   */
  cleanKey: string
}

/** Changes the senses, links and note of a card that the app made. */
export function CardEditor({ card, onExit, onSaved, ref }: CardEditorProps) {
  const { value: draft, failed, setValue: setDraft } = useDraft(card)
  // One value for both overlays, so the picker and the discard question can't be open together.
  const [layer, setLayer] = useState<'picker' | 'discard' | null>(null)
  const peek = usePeekedWord()
  const { meta } = useLinkTypes()
  const toast = useToast()
  const notify = (text: string) => toast.show(text, { anchor: 'below-header' })
  const word = cardWordOf(card)

  // Merges into the latest draft, not the rendered one, so two changes in a row both count. Before
  // the draft is loaded it does nothing.
  const change = (changes: Partial<CardEditState>) =>
    setDraft((now) => now && { ...now, state: { ...now.state, ...changes } })
  const setPhase = (phase: 'editing' | 'saving') => setDraft((now) => now && { ...now, phase })

  function requestLeave() {
    // Without a draft, while loading or after a failed load, there is nothing to lose and the
    // editor leaves at once.
    if (draft && editStateKey(draft.state) !== draft.cleanKey) setLayer('discard')
    else onExit()
  }
  // Has no dependency list, so the handle is renewed with each render and `requestLeave` compares
  // the current draft.
  useImperativeHandle(ref, () => ({ requestLeave }))

  async function save(state: CardEditState) {
    // Checked before the phase changes, so the save button stays usable after the message.
    if (state.defs.length === 0) return notify('至少保留一条释义')
    setPhase('saving')
    try {
      // The phase stays `saving` after success, which keeps the button disabled until the host
      // removes the editor.
      onSaved(await storeEdits(card.id, (stored) => serializeEditedCard(state, stored, meta)))
    } catch (error) {
      console.error('[CardEditor]', error)
      // The draft itself is kept, so the user can try again without redoing the edits.
      setPhase('editing')
      notify('保存失败')
    }
  }

  return (
    <div className="page card-editor">
      <SubPageHeader title="编辑卡片" onBack={requestLeave} />
      <div className="page-body">
        {!draft && !failed && <p className="state muted">加载中…</p>}
        {failed && <StateMessage kind="error" title="卡片不存在或已删除" />}
        {draft && (
          <div className="column">
            <section className="card">
              <WordHeading word={word} phonetic={card.phonetic} />
              {card.contextSentence && (
                <p className="sec" lang="en">
                  {highlightWordParts(card.contextSentence, word)}
                </p>
              )}
              <header className="card-editor-senses">
                <h2 className="t-lead">释义</h2>
                <Button small variant="plain" onClick={() => setLayer('picker')}>
                  重新选择 ›
                </Button>
              </header>
              {draft.state.defs.map((def, at) => (
                <SenseLine key={at} def={def} />
              ))}
              {draft.state.defs.length === 0 && (
                <p className="t-sub muted">尚未选择释义（保存前至少保留 1 条）</p>
              )}
            </section>
            <CardLinksAndNote
              word={word}
              state={draft.state}
              onChange={change}
              onOpenWord={peek.show}
              onToast={notify}
            />
          </div>
        )}
      </div>
      {draft && (
        <>
          <div className="dock">
            <Button
              variant="primary"
              block
              disabled={draft.phase === 'saving'}
              onClick={() => save(draft.state)}
            >
              {draft.phase === 'saving' ? '保存中…' : '保存'}
            </Button>
          </div>
          <SensePickerSheet
            open={layer === 'picker'}
            word={word}
            defs={draft.state.defs}
            onConfirm={(defs) => change({ defs })}
            onClose={() => setLayer(null)}
          />
        </>
      )}
      {peek.modal}
      <DiscardDialog open={layer === 'discard'} onStay={() => setLayer(null)} onDiscard={onExit} />
    </div>
  )
}

/** Starts from the stored card, which may be newer than the one the host holds. */
function useDraft(card: Card) {
  // Keeps the card of the first render, so a new object from the host doesn't change `read` and
  // the draft under edit isn't tied to it.
  const [opened] = useState(card)
  const read = useCallback(async (): Promise<Draft> => {
    // If the card is no longer stored, the draft starts from the host's copy; saving then fails in
    // `storeEdits`.
    const state = cardToEditState((await db.cards.get(opened.id)) ?? opened)
    return { phase: 'editing', state, cleanKey: editStateKey(state) }
  }, [opened])
  return useLoaded(read, 'CardEditor')
}

/** Reads the card again: its pronunciation may have been repaired since the editor opened. */
function storeEdits(id: number, changesTo: (stored: Card) => Partial<Card> | null): Promise<Card> {
  // Reading and writing share one transaction, so no other write to the card can fall between them
  // and be overwritten by stale values.
  return db.transaction('rw', db.cards, async () => {
    const stored = await db.cards.get(id)
    const changes = stored && changesTo(stored)
    // Reached when the card is missing or `changesTo` returns null. The throw aborts the
    // transaction and ends in the catch of `save`.
    if (!changes) throw new Error(`Card ${id} is gone`)
    return { ...stored, ...(await editCard(id, changes)) }
  })
}
