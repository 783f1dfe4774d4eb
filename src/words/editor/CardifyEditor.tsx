/*
 * Lets the user pick dictionary senses or type new ones for a word, then hands the chosen basket
 * to the caller. `useSenseChoice` supplies the senses and holds the choice and its draft, while
 * `usePickChips` animates the chips in the bar below. Rows and chips meet through the sense's key:
 * it tells whether a row is chosen and lets a chip find its row. Making the card, skipping and
 * previewing are all left to callbacks.
 */
import { type ReactNode, useRef } from 'react'
import { StudyHeadCard } from '../../cards/face/StudyHeadCard'
import { type CardLinkInfo, normalizeSentence, pronunciationFileName } from '../../db/database'
import type { SenseCandidateGroup } from '../../dictionary/glossLines'
import { Button, IconButton } from '../../ui/controls/Button'
import { Spinner } from '../../ui/controls/Progress'
import { CardifyPickBar } from './CardifyPickBar'
import { CustomSenseEntry } from './CustomSenseEntry'
import type { ChosenSense } from './cardifyDrafts'
import type { PosSheetPayload } from './posChoices'
import { locatePickedSense, SenseRow } from './SenseRow'
import { type BasketItem, withExamples, withoutSense, withTypedSense } from './senseChoice'
import { usePickChips } from './usePickChips'
import { type EditedWord, useSenseChoice } from './useSenseChoice'
import { CarriedContent, SourceSentence } from './wordContext'
import './cardifyEditor.css'

interface CardifyEditorProps {
  /** An editor serves one word: another word needs another `key`. */
  word: EditedWord
  candidates?: SenseCandidateGroup[]
  /** The card is being made. */
  generating: boolean
  /** Chosen from the start, unless the word has a draft. */
  carriedItems?: ChosenSense[]
  linkInfo?: CardLinkInfo
  /** The normalised senses of this word that are on a card already. */
  cardifiedSenses?: ReadonlySet<string>
  /**
   * Replaced by a spinner while the card is being made.
   */
  confirmLabel?: string
  slotBeforeDefs?: ReactNode
  /** Stands above the buttons. */
  notice?: ReactNode
  /**
   * Receives the basket in the order of choosing; the button is disabled while that is empty.
   */
  onConfirmCard: (senses: ChosenSense[]) => void
  onPreview: (senses: ChosenSense[]) => void
  onOpenPosSheet: (payload: PosSheetPayload) => void
  /**
   * Without this or `onSkip`, the matching button is not drawn.
   */
  onDelete?: () => void
  onSkip?: () => void
  onViewInBook?: () => void
}

/** Where the user decides what one card will say. */
export function CardifyEditor(props: CardifyEditorProps) {
  const { word, generating, linkInfo, confirmLabel = '制作卡片', onDelete, onSkip } = props
  // `flatDefs` are the rows offered from the start and `customItems` those the user added. When
  // there are no `flatDefs`, the entry for a typed sense starts open.
  const { groups, flatDefs, nextCustomKey, choice, setChoice, saveDraft } = useSenseChoice(
    word,
    props.candidates,
    props.carriedItems ?? null,
  )
  const { basket, customItems } = choice
  // Gives `locatePickedSense` the element to work in when a chip is tapped.
  const bodyRef = useRef<HTMLDivElement>(null)
  const chips = usePickChips()

  function toggleSense(sense: BasketItem, textElement: HTMLElement) {
    // Compared by key, so the basket's item and the row's sense need not be the same object.
    const chosen = basket.find(({ key }) => key === sense.key)
    // A chip fades when its sense is taken back and flies in from the row's text when chosen; a
    // custom sense joins without the flight.
    if (chosen) chips.fadeOut(chosen)
    else if (!sense.custom) chips.flyIn(sense.key, textElement)
    // A new choice goes to the end: with A and B chosen, taking A back and choosing it again gives
    // B, A.
    setChoice({ ...choice, basket: chosen ? withoutSense(basket, sense.key) : [...basket, sense] })
  }

  // Removes a sense from the list and from the basket. If it stayed in the basket, it would still
  // reach the card with no row left to take it back.
  function deleteSense(sense: BasketItem) {
    const { key } = sense
    // A sense that was not chosen has no chip to fade.
    if (basket.some((item) => item.key === key)) chips.fadeOut(sense)
    // Both lists change in one call. Two calls, each spreading the same `choice`, would let the
    // second bring back what the first removed.
    setChoice({
      ...choice,
      basket: withoutSense(basket, key),
      customItems: withoutSense(customItems, key),
    })
  }

  /** The next word may share this draft, and its editor opens before this one has closed. */
  const afterSaving = (action: () => void) => () => {
    // Skipping and confirming come through here; deleting and previewing do not save first.
    saveDraft()
    action()
  }

  // The set of senses already on cards holds normalised text, so each row's text is normalised
  // before the lookup: "Run  Off" is found as "run off". While a card is being made, skipping and
  // confirming are disabled but the preview still opens.
  return (
    <div className="cardify-editor">
      <header className="column">
        <StudyHeadCard
          compact
          showMissingState={false}
          word={word.word}
          phonetic={word.phonetic}
          soundFilename={pronunciationFileName(word.word)}
        />
        {onDelete && <IconButton icon="trash" size={20} label="删除当前词" onClick={onDelete} />}
      </header>
      <div ref={bodyRef} className="cardify-editor-body scroll-view">
        <SourceSentence word={word} onViewInBook={props.onViewInBook} />
        {linkInfo && <CarriedContent linkInfo={linkInfo} />}
        {props.slotBeforeDefs}
        <CardifySection label="释义">
          <div className="inset-grouped cardify-senses">
            {[...flatDefs, ...customItems].map((sense) => (
              <SenseRow
                key={sense.key}
                sense={sense}
                chosen={basket.find(({ key }) => key === sense.key)}
                isCardified={props.cardifiedSenses?.has(normalizeSentence(sense.text))}
                onToggle={(textElement) => toggleSense(sense, textElement)}
                onEdit={(examples) => setChoice(withExamples(choice, sense.key, examples))}
                onDelete={() => deleteSense(sense)}
              />
            ))}
            <CustomSenseEntry
              groups={groups}
              pos={choice.customPos}
              text={choice.customText}
              startsOpen={flatDefs.length === 0 || choice.customText.trim() !== ''}
              onChange={(typed) => setChoice((latest) => ({ ...latest, ...typed }))}
              onAdd={() => setChoice(withTypedSense(choice, nextCustomKey()))}
              onOpenPosSheet={props.onOpenPosSheet}
            />
          </div>
        </CardifySection>
      </div>
      <footer className="column">
        <CardifyPickBar
          items={basket}
          leaving={chips.leaving}
          flyingKeys={chips.flyingKeys}
          stripRef={chips.stripRef}
          onLocate={(key) => locatePickedSense(bodyRef.current, key)}
        />
        {props.notice}
        <div className="cardify-editor-actions">
          {onSkip && (
            <Button variant="plain" disabled={generating} onClick={afterSaving(onSkip)}>
              跳过
            </Button>
          )}
          <Button onClick={() => props.onPreview(basket)}>预览</Button>
          <Button
            variant="primary"
            disabled={generating || basket.length === 0}
            onClick={afterSaving(() => props.onConfirmCard(basket))}
          >
            {generating ? <Spinner /> : confirmLabel}
          </Button>
        </div>
      </footer>
    </div>
  )
}

/**
 * Fixes the heading level and class, so that a section needs only its label and content.
 */
export function CardifySection({ label, children }: { label: string; children: ReactNode }) {
  return (
    <section>
      <h2 className="cardify-editor-label">{label}</h2>
      {children}
    </section>
  )
}
