import { lazy, Suspense, useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/icons/Icon'

/** Brings the lemmatiser with it, which the shelf itself doesn't need. */
const RecommendBooksSheet = lazy(async () => ({
  default: (await import('./RecommendBooksSheet')).RecommendBooksSheet,
}))

/** The shelf's button "推荐" with its sheet; `onResult` gets the outcome as a text for the user. */
export function RecommendEntry({ onResult }: { onResult: (text: string) => void }) {
  const [sheet, setSheet] = useState<'unused' | 'open' | 'closed'>('unused')
  const finish = (recommended: number, failed: number) => {
    setSheet('closed')
    onResult(
      failed > 0
        ? `已推荐 ${recommended} 本，${failed} 本失败`
        : `已推荐 ${recommended} 本到众荐书目`,
    )
  }
  return (
    <>
      <Button small variant="plain" className="shelf-recommend" onClick={() => setSheet('open')}>
        推荐
        <Icon name="share" size={16} />
      </Button>
      {sheet !== 'unused' && (
        <Suspense>
          <RecommendBooksSheet
            open={sheet === 'open'}
            onClose={() => setSheet('closed')}
            onDone={finish}
          />
        </Suspense>
      )}
    </>
  )
}
