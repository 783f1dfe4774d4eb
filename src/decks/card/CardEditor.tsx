import { type Ref, useEffect, useImperativeHandle, useState } from 'react'
import { type Card, cardWordOf, db, updateCard } from '../../db/database'
import { Button } from '../../ui/controls/Button'
import { SubPageHeader } from '../../ui/controls/PageHeader'
import { StateMessage } from '../../ui/controls/StateMessage'
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'
import { useToast } from '../../ui/overlays/useToast'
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

type Draft =
  | { phase: 'loading' | 'unreadable' }
  | { phase: 'editing' | 'saving'; state: CardEditState; cleanKey: string }

/** Changes the senses, links and note of a card that the app made. */
export function CardEditor({ card, onExit, onSaved, ref }: CardEditorProps) {
  const [draft, setDraft] = useDraft(card)
  const [layer, setLayer] = useState<'picker' | 'discard' | null>(null)
  const peek = usePeekedWord()
  const { meta } = useLinkTypes()
  const toast = useToast()
  const notify = (text: string) => toast.show(text, { anchor: 'below-header' })
  const word = cardWordOf(card)
  const loaded = 'state' in draft ? draft : null

  const change = (changes: Partial<CardEditState>) =>
    setDraft((now) => ('state' in now ? { ...now, state: { ...now.state, ...changes } } : now))
  const setPhase = (phase: 'editing' | 'saving') =>
    setDraft((now) => ('state' in now ? { ...now, phase } : now))

  function requestLeave() {
    if (loaded && editStateKey(loaded.state) !== loaded.cleanKey) setLayer('discard')
    else onExit()
  }
  useImperativeHandle(ref, () => ({ requestLeave }))

  async function save(state: CardEditState) {
    if (state.defs.length === 0) return notify('至少保留一条释义')
    setPhase('saving')
    try {
      onSaved(await storeEdits(card.id, (stored) => serializeEditedCard(state, stored, meta)))
    } catch (error) {
      console.error('[CardEditor]', error)
      setPhase('editing')
      notify('保存失败')
    }
  }

  return (
    <div className="page card-editor">
      <SubPageHeader title="编辑卡片" onBack={requestLeave} />
      <div className="page-body">
        {draft.phase === 'loading' && <p className="state muted">加载中…</p>}
        {draft.phase === 'unreadable' && <StateMessage kind="error" title="卡片不存在或已删除" />}
        {loaded && (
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
                <Button small look="plain" onClick={() => setLayer('picker')}>
                  重新选择 ›
                </Button>
              </header>
              {loaded.state.defs.map((def, at) => (
                <SenseLine key={at} def={def} />
              ))}
              {loaded.state.defs.length === 0 && (
                <p className="t-sub muted">尚未选择释义（保存前至少保留 1 条）</p>
              )}
            </section>
            <CardLinksAndNote
              word={word}
              state={loaded.state}
              onChange={change}
              onOpenWord={peek.show}
              onToast={notify}
            />
          </div>
        )}
      </div>
      {loaded && (
        <>
          <div className="dock">
            <Button
              look="primary"
              block
              disabled={loaded.phase === 'saving'}
              onClick={() => save(loaded.state)}
            >
              {loaded.phase === 'saving' ? '保存中…' : '保存'}
            </Button>
          </div>
          <SensePickerSheet
            open={layer === 'picker'}
            word={word}
            defs={loaded.state.defs}
            onConfirm={(defs) => change({ defs })}
            onClose={() => setLayer(null)}
          />
        </>
      )}
      {peek.modal}
      <ConfirmDialog
        open={layer === 'discard'}
        title="放弃修改？"
        message="有未保存的修改，退出后不保留。"
        cancelLabel="继续编辑"
        confirmLabel="放弃"
        onCancel={() => setLayer(null)}
        onConfirm={() => {
          setLayer(null)
          onExit()
        }}
      />
    </div>
  )
}

/** Starts from the stored card, which may be newer than the one the host holds. */
function useDraft(card: Card) {
  const [draft, setDraft] = useState<Draft>({ phase: 'loading' })
  const [opened] = useState(card)
  useEffect(() => {
    db.cards
      .get(opened.id)
      .then((stored) => {
        const state = cardToEditState(stored ?? opened)
        setDraft({ phase: 'editing', state, cleanKey: editStateKey(state) })
      })
      .catch(() => setDraft({ phase: 'unreadable' }))
  }, [opened])
  return [draft, setDraft] as const
}

/** Reads the card again: its pronunciation may have been repaired since the editor opened. */
function storeEdits(id: number, changesTo: (stored: Card) => Partial<Card> | null): Promise<Card> {
  return db.transaction('rw', db.cards, async () => {
    const stored = await db.cards.get(id)
    const changes = stored && changesTo(stored)
    if (!changes) throw new Error(`Card ${id} is gone`)
    await updateCard(id, changes)
    return { ...stored, ...changes }
  })
}
