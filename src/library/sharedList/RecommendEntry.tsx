import { useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { Spinner } from '../../ui/controls/Progress'
import { useDelayedSpinner } from '../../ui/delayedIndicator'
import { Icon } from '../../ui/icons/Icon'
import { usePartOnDemand } from '../../ui/usePartOnDemand'

/** Brings the lemmatiser with it, which the shelf itself doesn't need. */
const loadSheet = async () => (await import('./RecommendBooksSheet')).RecommendBooksSheet

/** The shelf's button "推荐" with its sheet; `onResult` gets the outcome as a text for the user. */
export function RecommendEntry({ onResult }: { onResult: (text: string) => void }) {
  const { Part: RecommendBooksSheet, isLoading, request } = usePartOnDemand(loadSheet)
  const [isOpen, setOpen] = useState(false)
  const showsSpinner = useDelayedSpinner(isLoading, { alwaysDelay: true })
  const open = async () => {
    if (!isLoading && (await request())) setOpen(true)
  }
  const finish = (recommended: number, failed: number) => {
    setOpen(false)
    onResult(
      failed > 0
        ? `已推荐 ${recommended} 本，${failed} 本失败`
        : `已推荐 ${recommended} 本到众荐书目`,
    )
  }
  return (
    <>
      <Button small variant="plain" className="shelf-recommend" onClick={open}>
        推荐
        {showsSpinner ? <Spinner /> : <Icon name="share" size={16} />}
      </Button>
      {RecommendBooksSheet && (
        <RecommendBooksSheet open={isOpen} onClose={() => setOpen(false)} onDone={finish} />
      )}
    </>
  )
}
