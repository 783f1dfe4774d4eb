import { type FormEvent, useState } from 'react'
import { buildSummaryHtml, type Card, cardWordOf, db, updateCard } from '../../db/database'
import { CardBackDetail } from '../../study/card/CardBackDetail'
import { CardRenderer } from '../../study/card/CardRenderer'
import { cardToBackDetail } from '../../study/card/cardBackData'
import { soundNamesIn } from '../../study/card/mediaNames'
import { Button } from '../../ui/controls/Button'
import { Sheet } from '../../ui/controls/Sheet'
import { TextField } from '../../ui/controls/TextField'
import { cardToEditState } from './cardEditState'
import './cardDetailSheet.css'

type Stage = 'view' | 'edit'

interface CardDetailSheetProps {
  /** Null closes the sheet. */
  card: Card | null
  initialStage?: Stage
  hideEdit?: boolean
  onClose: () => void
  onSaved?: (card: Card) => void
}

/** One card to look at, or its senses and note to change. */
export function CardDetailSheet({
  card,
  initialStage = 'view',
  hideEdit = false,
  onClose,
  onSaved,
}: CardDetailSheetProps) {
  // The card stays in the sheet while that leaves.
  const [shown, setShown] = useState({ card, stage: initialStage })
  if (card && card !== shown.card) setShown({ card, stage: initialStage })
  const { stage } = shown
  const drawn = card ?? shown.card

  return (
    <Sheet
      open={card !== null}
      onClose={onClose}
      title={stage === 'edit' ? '编辑卡片' : '卡片'}
      className="card-detail"
    >
      {drawn && stage === 'edit' && (
        <CardEditForm
          key={drawn.id}
          card={drawn}
          onSaved={(saved) => {
            onSaved?.(saved)
            onClose()
          }}
        />
      )}
      {drawn && stage === 'view' && (
        <>
          <CardView card={drawn} />
          {!hideEdit && drawn.back.includes('nuvik-summary') && (
            <Button block onClick={() => setShown({ card: drawn, stage: 'edit' })}>
              编辑卡片
            </Button>
          )}
        </>
      )}
    </Sheet>
  )
}

function CardView({ card }: { card: Card }) {
  return (
    <CardRenderer
      html={card.back}
      css={card.templateCss}
      word={cardWordOf(card)}
      phonetic={card.phonetic}
      isNuvik={card.guid === undefined}
      soundFilename={soundNamesIn(card.front)[0]}
      isSummaryCard={card.back.includes('nuvik-summary')}
      detailContent={<CardBackDetail data={cardToBackDetail(card)} />}
    />
  )
}

function CardEditForm({ card, onSaved }: { card: Card; onSaved: (card: Card) => void }) {
  const [defs, setDefs] = useState(() => cardToEditState(card).defs)
  const [notes, setNotes] = useState(card.notes ?? '')
  const [error, setError] = useState<string>()

  async function save(event: FormEvent) {
    event.preventDefault()
    try {
      // Its pronunciation may have been repaired since the form was opened.
      const stored = (await db.cards.get(card.id)) ?? card
      const changes = {
        definitions: JSON.stringify(defs),
        back: buildSummaryHtml({
          word: cardWordOf(stored),
          phonetic: stored.phonetic,
          soundFilename: soundNamesIn(stored.front)[0],
          definitions: defs,
        }),
        notes: notes.trim() || undefined,
      }
      await updateCard(card.id, changes)
      onSaved({ ...stored, ...changes })
    } catch (failure) {
      console.error('卡片保存失败', failure)
      setError('保存失败，请重试')
    }
  }

  return (
    <form className="card-edit" onSubmit={save}>
      {defs.map((definition, at) => (
        <TextField
          key={at}
          label={`释义 ${definition.pos}`}
          value={definition.text}
          onChange={({ target }) => setDefs(defs.with(at, { ...definition, text: target.value }))}
        />
      ))}
      <TextField
        label="笔记"
        value={notes}
        error={error}
        onChange={({ target }) => setNotes(target.value)}
      />
      <Button type="submit" look="primary" block>
        保存
      </Button>
    </form>
  )
}
