import { Button } from './Button'
import './resetButton.css'

interface ResetButtonProps {
  /** The first tap only arms the button; the second one resets. */
  armed: boolean
  /** Says what will be reset; shown while armed. */
  warning: string
  onArmedChange: (armed: boolean) => void
  onReset: () => void
}

/** Returns a settings page to its defaults after a confirming second tap. */
export function ResetButton({ armed, warning, onArmedChange, onReset }: ResetButtonProps) {
  const tap = () => {
    if (armed) onReset()
    onArmedChange(!armed)
  }
  return (
    <div className="reset-button">
      <Button block variant={armed ? 'primary' : 'soft'} onClick={tap}>
        {armed ? '确认恢复默认' : '恢复默认'}
      </Button>
      {armed && (
        <p className="t-sub muted">
          {warning}
          <Button small variant="plain" onClick={() => onArmedChange(false)}>
            取消
          </Button>
        </p>
      )}
    </div>
  )
}
