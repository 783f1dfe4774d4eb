/*
 * Fills the reader's space while no book can be shown, with a spinner during loading and otherwise
 * a message whose button leads back.
 */
import { useBackTarget } from '../../platform/navigation/hardwareBack'
import { ROUTES } from '../../platform/navigation/routes'
import { Button } from '../../ui/controls/Button'
import { Spinner } from '../../ui/controls/Progress'
import { StateMessage } from '../../ui/controls/StateMessage'
import type { ReaderTheme } from '../appearance/pageThemes'

interface ReaderNoticeProps {
  theme: ReaderTheme
  kind: 'loading' | 'missing' | 'failed'
  /**
   * Used by the message branch only; without it the title stands alone.
   */
  message?: string
}

/** What stands in the place of a book that is not there, or not yet. */
export function ReaderNotice({ theme, kind, message }: ReaderNoticeProps) {
  // Called before the branch on `kind`, since a hook has to run on each render, even though the
  // spinner comes without a button.
  const { goBack } = useBackTarget({ fallback: ROUTES.bookshelf })
  return (
    <div className="reader-root reader-notice" data-reader-theme={theme}>
      {kind === 'loading' ? (
        <Spinner />
      ) : (
        <StateMessage
          kind={kind === 'failed' ? 'error' : 'empty'}
          title={kind === 'failed' ? 'Failed to load book' : 'Book not found'}
          text={message || undefined}
        >
          <Button small onClick={goBack}>
            返回
          </Button>
        </StateMessage>
      )}
    </div>
  )
}
