/*
 * Lists the cloud voices in a sheet and marks the current one. The position in `CLOUD_TTS_VOICES`
 * identifies a voice here, so the caller's `currentIndex` and the index given to `onPick` must
 * refer to that same list and order.
 */
import { Icon } from '../../ui/icons/Icon'
import { Sheet } from '../../ui/overlays/Sheet'
import { CLOUD_TTS_VOICES } from './speech/cloudSpeech'
import './ttsPanel.css'

interface TtsVoicePickerProps {
  open: boolean
  /** The page theme, whose paper the sheet takes. */
  theme: string
  currentIndex: number
  onPick: (index: number) => void
  onClose: () => void
}

export function TtsVoicePicker({
  open,
  theme,
  currentIndex,
  onPick,
  onClose,
}: TtsVoicePickerProps) {
  return (
    <Sheet
      open={open}
      onClose={onClose}
      title="选择音色"
      closeLabel="关闭音色选择"
      className="tts-voices"
      readerTheme={theme}
    >
      <div data-tts-voice-sheet="">
        {CLOUD_TTS_VOICES.map(({ id, name }, index) => (
          <button
            key={id}
            type="button"
            className="option"
            aria-pressed={index === currentIndex}
            onClick={() => {
              // The sheet does not close itself on a choice; the caller's `open` changes only
              // through `onClose`. Picking the current voice again also reports it.
              onPick(index)
              onClose()
            }}
          >
            {name}
            {index === currentIndex && <Icon name="check" size={20} />}
          </button>
        ))}
      </div>
    </Sheet>
  )
}
