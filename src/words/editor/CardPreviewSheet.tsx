/*
 * Renders a preview from the edited word and its chosen senses, without storing anything. The same
 * definitions go into the summary HTML and into the detail content, so both parts agree. Links and
 * the note come from `linkInfo` when there is one.
 */
import { CardBackDetail } from '../../cards/back/CardBackDetail'
import { useCardBackSections } from '../../cards/back/useCardBackSections'
import { CardRenderer } from '../../cards/face/CardRenderer'
import {
  buildSummaryHtml,
  type CardLinkInfo,
  definitionOf,
  pronunciationFileName,
  type StagedWord,
} from '../../db/database'
import { ModalDialog } from '../../ui/overlays/ModalDialog'
import type { ChosenSense } from './cardifyDrafts'

interface CardPreviewSheetProps {
  /**
   * Only the text is required; the other fields may be absent.
   */
  word: Pick<StagedWord, 'word'> & Partial<StagedWord>
  senses: ChosenSense[]
  linkInfo?: CardLinkInfo
  onClose: () => void
}

/** The back of the card that these senses would make. */
export function CardPreviewSheet({
  word: edited,
  senses,
  linkInfo,
  onClose,
}: CardPreviewSheetProps) {
  const sections = useCardBackSections()
  const { word, phonetic, inflection, exampleSentence, bookTitle } = edited
  // Shared by the renderer, the summary and the detail, so that word, phonetic and sound file
  // match in all three.
  const head = { word, phonetic, soundFilename: pronunciationFileName(word) }
  // A sense of nothing but spaces is left out.
  const definitions = senses.filter(({ text }) => text.trim()).map(definitionOf)
  const detail = {
    ...head,
    definitions,
    inflection,
    contextSentence: exampleSentence || undefined,
    source: bookTitle,
    wordLinks: linkInfo?.groups ?? [],
    notes: linkInfo?.note,
  }
  return (
    <ModalDialog open fixedHeight label="卡片预览" onClose={onClose}>
      <CardRenderer
        {...head}
        isNuvik
        isSummaryCard
        html={buildSummaryHtml({ ...head, definitions })}
        detailContent={<CardBackDetail data={detail} {...sections} />}
      />
    </ModalDialog>
  )
}
