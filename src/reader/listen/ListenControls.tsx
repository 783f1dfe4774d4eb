/*
 * Connects one `Listening` object to the panel, the voice sheet and the sign-in prompt, and keeps
 * no state itself. Moving between sentences, stopping and changing rate or voice go straight to
 * `loop`; the play button, saving a sentence and resuming go through `listening`. Since `overlay`
 * holds one value at a time, the sheet and the prompt cannot both be open.
 */
import { ConfirmDialog } from '../../ui/overlays/ConfirmDialog'
import { TtsPanel } from './TtsPanel'
import { TtsVoicePicker } from './TtsVoicePicker'
import type { Listening } from './useListening'

interface ListenControlsProps {
  listening: Listening
  /** Of the place on screen, which follows the voice. */
  chapterTitle: string
  theme: string
}

/** All that listening lays over the page: its panel, the voice sheet and the sign-in prompt. */
export function ListenControls({ listening, chapterTitle, theme }: ListenControlsProps) {
  // `closeOverlay` serves both the sheet and the prompt. The methods of `loop` are passed on
  // unbound below, so they must work without their object as `this`.
  const { loop, overlay, closeOverlay } = listening
  return (
    <>
      <TtsPanel
        snapshot={listening.snapshot}
        chapterTitle={chapterTitle}
        voiceIndex={listening.voiceIndex}
        onTogglePlay={listening.press}
        onNext={loop.nextSentence}
        onPrev={loop.prevSentence}
        onStop={loop.stop}
        onRateChange={loop.setRate}
        onOpenVoices={() => listening.setOverlay('voices')}
        onSaveSentence={listening.saveSentence}
        onResumeFromProgress={listening.hasProgress ? listening.resumeFromProgress : undefined}
        onDismissResume={loop.clearProgress}
      />
      <TtsVoicePicker
        open={overlay === 'voices'}
        theme={theme}
        currentIndex={listening.voiceIndex}
        onPick={loop.setVoice}
        onClose={closeOverlay}
      />
      <ConfirmDialog
        open={overlay === 'signIn'}
        title="登录后使用听书"
        message="该功能只对登录用户开放"
        singleButton
        confirmLabel="去登录"
        confirmColor="var(--primary)"
        onConfirm={listening.goToSignIn}
        onCancel={closeOverlay}
      />
    </>
  )
}
