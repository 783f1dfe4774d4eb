import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { GrammarPanel } from '../../ai/grammar/GrammarPanel'
import { watchSize } from '../../ui/watchSize'
import type { LookupAnalysis } from './lookupRecords'

interface GrammarColumnProps {
  grammar: NonNullable<LookupAnalysis['grammar']>
  panelEntered: boolean
}

/** The panel's two borders and its side padding. */
const WIDTH_AROUND_COLUMN = 2 + 2 * 16

/** The grammar view inside the full-screen panel; it asks for each sentence by itself. */
export function GrammarColumn({
  grammar: { onRequest, ...grammar },
  panelEntered,
}: GrammarColumnProps) {
  const sentence = grammar.sentence.trim()
  const wantsRequest = grammar.configured && grammar.status === 'idle' && sentence !== ''
  const key = wantsRequest ? `${grammar.sentenceOptions?.index ?? 0}\0${sentence}` : null
  const requestedKey = useRef<string | null>(null)
  const request = useEffectEvent(() => onRequest?.())
  useEffect(() => {
    if (key === null || key === requestedKey.current) return
    requestedKey.current = key
    request()
  }, [key])

  // The column has its final width at once, so its lines don't re-wrap while the panel grows.
  const columnRef = useRef<HTMLDivElement>(null)
  const [width, setWidth] = useState<number>()
  useLayoutEffect(() => {
    const screen = columnRef.current?.closest<HTMLElement>('.lookup-panel')?.offsetParent
    if (!screen) return
    return watchSize(() => setWidth(screen.clientWidth - WIDTH_AROUND_COLUMN), screen)
  }, [])

  return (
    <div ref={columnRef} className="lookup-grammar" style={{ width }}>
      <GrammarPanel {...grammar} hideSourceSentence panelEntered={panelEntered} />
    </div>
  )
}
