/*
 * Runs the deletion of cards, with or without a question first, and supplies the dialog for it. A
 * pending question is the only state: setting it shows the dialog, and confirming or cancelling
 * clears it. Each successful deletion ends in `onDeleted`, each failed one in a toast with the
 * list left as it was.
 */
import { useState } from 'react'
import { deleteCards, wouldArchiveCard } from '../../db/database'
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'
import { useToast } from '../../ui/overlays/useToast'
import { formatCount } from '../../utils/text/formatCount'

type Question =
  { kind: 'one'; cardId: number; isMastered: boolean } | { kind: 'batch'; cardIds: number[] }

interface CardListActions {
  deleteCard: (cardId: number) => Promise<void>
  reload: () => void
  onDeleted: (cardIds: number[]) => void
}

/** The three ways to delete cards from a deck's page; render `dialog` for the two that ask first. */
export function useCardDeletion({ deleteCard, reload, onDeleted }: CardListActions) {
  const [question, setQuestion] = useState<Question | null>(null)
  const toast = useToast()

  function reportFailure(error: unknown) {
    console.error('[DeckPage]', error)
    toast.show('删除失败，请重试', { tone: 'error' })
  }

  function deleteAtOnce(cardId: number) {
    // As the second argument of `then`, the handler reports a failed deletion but not an error
    // thrown by `onDeleted`.
    deleteCard(cardId).then(() => onDeleted([cardId]), reportFailure)
  }

  function confirm(asked: Question) {
    setQuestion(null)
    if (asked.kind === 'one') return deleteAtOnce(asked.cardId)
    // The batch goes straight to the database, past the list, so the list must be reloaded.
    // `deleteCard` takes its card out of the list itself.
    deleteCards(asked.cardIds).then(() => {
      onDeleted(asked.cardIds)
      reload()
    }, reportFailure)
  }

  return {
    deleteAtOnce,
    askForOne(cardId: number) {
      // The dialog waits for this answer, because a mastered card is hidden rather than deleted
      // and needs other wording.
      wouldArchiveCard(cardId).then(
        (isMastered) => setQuestion({ kind: 'one', cardId, isMastered }),
        reportFailure,
      )
    },
    askForBatch: (cardIds: number[]) => setQuestion({ kind: 'batch', cardIds }),
    dialog: question && (
      <ConfirmDialog
        open
        {...wordingOf(question)}
        onConfirm={() => confirm(question)}
        onCancel={() => setQuestion(null)}
      />
    ),
  }
}

function wordingOf(question: Question) {
  if (question.kind === 'one' && question.isMastered) {
    const message = '这张卡片已掌握，将隐藏起来。学习记录和词汇量不受影响。'
    return { title: '确认隐藏', message, confirmLabel: '隐藏' }
  }
  const message =
    question.kind === 'one'
      ? '确定要删除这张卡片吗？此操作不可撤销。'
      : `确定要删除这 ${formatCount(question.cardIds.length)} 张卡片吗？已掌握的卡片将隐藏（学习记录保留），未掌握卡片将被删除，此操作不可撤销。`
  return { title: '确认删除', message, confirmLabel: '删除' }
}
