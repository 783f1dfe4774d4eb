import { useEffect, useRef, useState } from 'react'
import { type EntryDocument, loadEntryDocument } from './entryDocument'
import type { MdictInfo } from './mdictProtocol'
import './dictHtmlView.css'

type View = { html: string } | { notice: string }

const LOADING: View = { notice: '正在读取词典原文…' }
/** Pictures and fonts arrive after the document. */
const MEASURE_DELAYS_MS = [0, 60, 250, 800]

interface DictHtmlViewProps {
  word: string
  /** The word as it stands in the text, for a dictionary that lists only "TV" or "went". */
  selectedForm: string
  info: MdictInfo
}

/** A word's entry as the user's MDict dictionary draws it. */
export function DictHtmlView({ word, selectedForm, info }: DictHtmlViewProps) {
  const [view, setView] = useState(LOADING)
  useEffect(() => {
    let isCurrent = true
    let shown: EntryDocument | null = null
    setView(LOADING)
    loadEntryDocument([word, selectedForm], info.hasResources).then(
      (entry) => {
        if (!isCurrent) return entry?.release()
        shown = entry
        setView(entry ?? { notice: '该词典未收录这个词' })
      },
      ({ message }: Error) => {
        if (isCurrent)
          setView({ notice: message ? `词典原文读取失败：${message}` : '词典原文读取失败' })
      },
    )
    return () => {
      isCurrent = false
      shown?.release()
    }
  }, [word, selectedForm, info])

  if ('html' in view) return <EntryFrame key={view.html} html={view.html} />
  return (
    <p className="sec" role="status">
      {view.notice}
    </p>
  )
}

/** Grows to the height of its content. */
function EntryFrame({ html }: { html: string }) {
  const frameRef = useRef<HTMLIFrameElement>(null)
  useEffect(() => {
    const timers = MEASURE_DELAYS_MS.map((delay) =>
      setTimeout(() => fitToContent(frameRef.current), delay),
    )
    return () => timers.forEach(clearTimeout)
  }, [])
  return (
    <div className="dict-html">
      {/* Same origin lets us measure it, and is safe only as long as scripts are never allowed. */}
      <iframe
        ref={frameRef}
        title="词典原文"
        sandbox="allow-same-origin"
        srcDoc={html}
        onLoad={({ currentTarget }) => fitToContent(currentTarget)}
      />
    </div>
  )
}

function fitToContent(frame: HTMLIFrameElement | null): void {
  const page = frame?.contentDocument
  if (!frame || !page?.body) return
  // A document is never shorter than its frame, so the former height must not count.
  const former = frame.style.height
  frame.style.height = '0'
  const height = Math.max(page.body.scrollHeight, page.documentElement.scrollHeight)
  frame.style.height = height > 0 ? `${Math.ceil(height) + 2}px` : former
}
