import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from 'react'
import { flattenSensesWithExamples } from '../../dictionary/senses'
import { useModalFocus } from '../../ui/overlays/modalFocus'
import { deriveAiDisplay } from './ai/aiDisplay'
import { GrammarColumn } from './GrammarColumn'
import { HandleHoleOverlay } from './HandleHoleOverlay'
import { LookupBody, type LookupTab } from './LookupBody'
import { LookupHead } from './LookupHead'
import type { LookupPanelProps } from './lookupPanelProps'
import { usePanelLayout } from './usePanelLayout'
import './lookupPanel.css'

const FULL_SCREEN: CSSProperties = { left: 0, top: 0, width: '100%', height: '100%' }

/** The card over the reading screen that explains a selection. It only shows what it is given. */
export function LookupPanel(props: LookupPanelProps) {
  const { open, cfi, highlightColor } = props

  const highlight = useEffectEvent((place: string, color: string | undefined) => {
    props.showLookupHighlight?.(place, color)
    props.clearNativeSelection?.()
  })
  useEffect(() => {
    if (open && cfi) highlight(cfi, highlightColor)
  }, [open, cfi, highlightColor])

  const wasOpen = useRef(false)
  const exit = useEffectEvent(() => {
    props.hideLookupHighlight?.()
    props.onExited?.()
  })
  useEffect(() => {
    if (wasOpen.current && !open) exit()
    wasOpen.current = open
  }, [open])

  return open ? <OpenPanel {...props} /> : null
}

function OpenPanel(lookup: LookupPanelProps) {
  const { selectionNonce, grammar } = lookup
  const { box, holes, entered, headRef, contentRef } = usePanelLayout(lookup)

  const [chosen, setChosen] = useState({ selectionNonce, tab: null as LookupTab | null })
  const activeTab = chosen.selectionNonce === selectionNonce ? chosen.tab : null
  const chooseTab = (tab: LookupTab | null) => setChosen({ selectionNonce, tab })
  const shownGrammar = activeTab === 'grammar' ? grammar : null

  const close = () => lookup.onClose?.()
  const leaveGrammar = shownGrammar ? () => chooseTab(null) : undefined
  // The tap left the focus in the book's frame, from where no key would reach the panel.
  const panelRef = useRef<HTMLElement>(null)
  const onKeyDown = useModalFocus(panelRef, true, leaveGrammar ?? close)

  const senses = flattenSensesWithExamples(lookup.posGroups, lookup.entry?.x)
  const ai = deriveAiDisplay(lookup, senses[0]?.text)

  return (
    <>
      <HandleHoleOverlay
        holes={holes}
        position="absolute"
        zIndex={25}
        enabled={entered}
        onClick={close}
      />
      <section
        ref={panelRef}
        tabIndex={-1}
        onKeyDown={onKeyDown}
        className="lookup-panel"
        aria-label="查词"
        data-entered={entered}
        data-full={Boolean(shownGrammar)}
        style={
          {
            ...(shownGrammar ? FULL_SCREEN : box),
            '--lookup-ground': lookup.pageBg,
          } as CSSProperties
        }
      >
        <div ref={headRef}>
          <LookupHead lookup={lookup} ai={ai} onBack={leaveGrammar} />
        </div>
        <div className="lookup-body">
          <div ref={contentRef} className="lookup-content">
            {shownGrammar ? (
              <GrammarColumn grammar={shownGrammar} panelEntered={entered} />
            ) : (
              <LookupBody
                lookup={lookup}
                ai={ai}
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
