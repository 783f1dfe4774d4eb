/*
 * Edits the daily cap through a text field, a wheel and an automatic switch. `cap` is the value
 * last saved and `typed` the draft in the field; they differ only until the draft is committed.
 * Leaving the field commits it, and unmounting stores a valid draft that was not committed. The
 * wheel saves at each rest but is confirmed once, when it closes.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { DEFAULT_DAILY_CAP } from '../../db/settingKeys'
import { IconButton } from '../../ui/controls/Button'
import { SettingsGroup, SettingsRow, SwitchRow } from '../../ui/controls/SettingsRow'
import { useToast } from '../../ui/overlays/useToast'
import { DailyCapPickerSheet } from './DailyCapPickerSheet'
import { type DailyCap, saveDailyCap } from './dailyCap'

/** The cap on new cards: typed, picked on a wheel, or left to the app. */
export function DailyCapGroup({ initial }: { initial: DailyCap }) {
  const [cap, setCap] = useState(initial)
  /** The number in the field, 0 while it is empty. */
  const [typed, setTyped] = useState(initial.cards)
  const [wheelOpen, setWheelOpen] = useState(false)
  const toast = useToast()
  // Set by a rejected entry, cleared by a confirmed save and read by the wheel button; a ref
  // because nothing rendered depends on it.
  const errorShown = useRef(false)

  // Brings draft and saved value together, so a following `commit` finds no difference and stays
  // silent.
  const save = (next: DailyCap) => {
    setCap(next)
    setTyped(next.cards)
    saveDailyCap(next)
  }
  const confirmSaved = (cards: number) => {
    errorShown.current = false
    toast.show(`已保存：每天 ${cards} 张`, { anchor: 'center', tone: 'ok', durationMs: 1400 })
  }
  // With a cap of 20, a typed 50 is saved and confirmed, while an emptied field counts as 0 and
  // returns to 20 with an error.
  const commit = () => {
    if (typed === cap.cards) return
    if (typed > 0) {
      save({ automatic: false, cards: typed })
      return confirmSaved(typed)
    }
    setTyped(cap.cards)
    errorShown.current = true
    toast.show('请输入 1–999 张', { anchor: 'center', tone: 'error', durationMs: 2000 })
  }
  // The back key leaves the page without taking the focus from the field.
  const saveTyped = useEffectEvent(() => {
    // While automatic, the field is disabled and both numbers are equal, so leaving the page does
    // not switch to a manual cap.
    if (typed > 0 && typed !== cap.cards) saveDailyCap({ automatic: false, cards: typed })
  })
  // The cleanup belongs to the first effect, yet the effect event lets it see the latest `typed`
  // and `cap`.
  useEffect(() => () => saveTyped(), [])

  const field = (
    <>
      <input
        className="input cap-field"
        type="text"
        inputMode="numeric"
        maxLength={3}
        aria-label="每日新卡上限"
        placeholder={cap.automatic ? '自动' : String(DEFAULT_DAILY_CAP)}
        disabled={cap.automatic}
        value={cap.automatic || typed === 0 ? '' : typed}
        onChange={({ target }) => setTyped(Number(target.value.replace(/\D/g, '').slice(0, 3)))}
        onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
        onBlur={commit}
      />
      {!cap.automatic && '张'}
      <IconButton
        icon="wheel"
        label="滑动选择每日上限"
        disabled={cap.automatic}
        onClick={() => {
          // Pressing the button takes the focus from the field, so `commit` may just have raised
          // this error; it would otherwise stay over the wheel.
          if (errorShown.current) toast.hide()
          setWheelOpen(true)
        }}
      />
    </>
  )
  return (
    <>
      <SettingsGroup label="每日新卡">
        <SettingsRow icon="target" title="每日上限" control={field} />
        <SwitchRow
          icon="refresh"
          title="自动计算"
          sub="根据近期学习情况自动安排"
          checked={cap.automatic}
          onChange={(automatic) => save({ automatic, cards: typed || DEFAULT_DAILY_CAP })}
        />
      </SettingsGroup>
      {wheelOpen && (
        <DailyCapPickerSheet
          value={typed || DEFAULT_DAILY_CAP}
          onChange={(cards) => save({ automatic: false, cards })}
          onClose={(cards, changed) => {
            setWheelOpen(false)
            // The number itself was already saved through `onChange`; this is only the message.
            if (changed) confirmSaved(cards)
          }}
        />
      )}
    </>
  )
}
