/*
 * Puts a lookup's word and analysis into a card over the page, with an overlay that closes it on a
 * tap outside. `usePanelLayout` supplies the position, the holes for the handles and the refs for
 * the head and the content. The one state kept here is the chosen tab; the senses and the AI
 * display are derived in each render and handed down. Opening grammar swaps the body for
 * `GrammarColumn` and stretches the card over the screen.
 */
import { type CSSProperties, useRef, useState } from 'react'
import { sensesInOrder } from '../../dictionary/senses'
import { useModalFocus } from '../../ui/overlays/modalFocus'
import { deriveAiDisplay } from './ai/aiDisplay'
import { GrammarColumn } from './GrammarColumn'
import { HandleHoleOverlay } from './HandleHoleOverlay'
import { LookupBody, type LookupTab } from './LookupBody'
import { LookupHead } from './LookupHead'
import type { LookupAnalysis, LookupPlace, LookupWord } from './lookupRecords'
import { usePanelLayout } from './usePanelLayout'
import './lookupPanel.css'

interface LookupPanelProps {
  /** Grows with every new selection; a change closes the open chip. */
  nonce: number
  place: LookupPlace
  word: LookupWord
  analysis: LookupAnalysis
  onClose: () => void
}

const FULL_SCREEN: CSSProperties = { left: 0, top: 0, width: '100%', height: '100%' }

/** The card over the reading screen that explains a selection. It only shows what it is given. */
export function LookupPanel({ nonce, place, word, analysis, onClose }: LookupPanelProps) {
  const { box, holes, entered, headRef, contentRef } = usePanelLayout(place)

  const [chosen, setChosen] = useState({ nonce, tab: null as LookupTab | null })
  // A tab chosen under an older nonce counts as none, so no effect is needed to reset it: 'senses'
  // chosen at nonce 4 is gone in the first render with nonce 5.
  const activeTab = chosen.nonce === nonce ? chosen.tab : null
  const chooseTab = (tab: LookupTab | null) => setChosen({ nonce, tab })
  // Without grammar data this is null and the normal body shows, even if grammar is the chosen
  // tab.
  const shownGrammar = activeTab === 'grammar' ? analysis.grammar : null

  // While grammar is open, this stands in for `onClose` in the modal focus and turns the head's
  // close button into a back button.
  const leaveGrammar = shownGrammar ? () => chooseTab(null) : undefined
  // The tap left the focus in the book's frame, from where no key would reach the panel.
  const panelRef = useRef<HTMLElement>(null)
  const modalHandlers = useModalFocus(panelRef, true, leaveGrammar ?? onClose)

  const senses = sensesInOrder(word.posGroups)
  const display = deriveAiDisplay(analysis.ai, senses[0]?.text)

  return (
    <>
      <HandleHoleOverlay
        holes={holes}
        position="absolute"
        zIndex={25}
        enabled={entered}
        onClick={onClose}
      />
      <section
        ref={panelRef}
        tabIndex={-1}
        {...modalHandlers}
        className="lookup-panel"
        aria-label="查词"
        data-entered={entered}
        data-full={Boolean(shownGrammar)}
        style={shownGrammar ? FULL_SCREEN : box}
      >
        <div ref={headRef}>
          <LookupHead word={word} ai={analysis.ai} onClose={onClose} onBack={leaveGrammar} />
        </div>
        <div className="lookup-body">
          <div ref={contentRef} className="lookup-content">
            {shownGrammar ? (
              <GrammarColumn grammar={shownGrammar} panelEntered={entered} />
            ) : (
              <LookupBody
                word={word}
                analysis={analysis}
                display={display}
                senses={senses}
                activeTab={activeTab}
                onTabChange={chooseTab}
              />
            )}
          </div>
        </div>
      </section>
    </>
  )
}
