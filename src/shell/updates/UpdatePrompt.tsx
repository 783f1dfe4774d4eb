/*
 * Offers a newer build in a sheet. Once update info arrives, an effect waits, checks that this
 * build was not the last one offered and that the beta welcome is not due, and then keeps a
 * snapshot from which the sheet is drawn. Closing the sheet or going to the download records the
 * build as offered. An immersive page merely hides the sheet and records nothing.
 */
import { useEffect, useState } from 'react'
import { useLocation, useNavigate } from 'react-router-dom'
import { ROUTES } from '../../platform/navigation/routes'
import { useInstalledLabel } from '../../platform/updates/packageFacts'
import type { UpdateInfo } from '../../platform/updates/updateFeed'
import { useUpdateInfo } from '../../platform/updates/updateInfo'
import { Button } from '../../ui/controls/Button'
import { Sheet } from '../../ui/overlays/Sheet'
import { formatMegabytes } from '../../utils/byteSize'
import { factLine } from '../../utils/text/factLine'
import { isImmersive } from '../view/transitions'
import './updates.css'

/**
 * Counts from the moment a build becomes known, not from the start of the app.
 */
const UPDATE_PROMPT_DELAY_MS = 2000

/** Offers each newer build once, and not in the middle of reading or studying. */
export function UpdatePrompt() {
  const info = useUpdateInfo()
  const { pathname, search } = useLocation()
  const navigate = useNavigate()
  // Null until a first offer is made. A closed offer keeps its info, so the sheet still has its
  // content while it is closing.
  const [offer, setOffer] = useState<{ info: UpdateInfo; open: boolean } | null>(null)
  const versionCode = info?.versionCode

  // biome-ignore lint/correctness/useExhaustiveDependencies: a build that is fetched again is no news
  useEffect(() => {
    if (!info) return
    let wanted = true
    const timer = setTimeout(async () => {
      // A failed lookup counts as not due and records nothing, so the build can still be offered
      // in a later run.
      const isDue = await isPromptDue(info).catch(() => false)
      if (wanted && isDue) setOffer({ info, open: true })
    }, UPDATE_PROMPT_DELAY_MS)
    return () => {
      wanted = false
      clearTimeout(timer)
      // Closes the sheet of the build before. If the code goes from 100 to 101, the offer for 100
      // closes and 101 goes through a delay and check of its own; with no offer yet, the state
      // stays null.
      setOffer((shown) => shown && { ...shown, open: false })
    }
  }, [versionCode])

  if (!offer) return null
  // Records the build in the snapshot, which is the one the user saw, even if newer info has come
  // in since.
  const close = () => {
    setOffer({ ...offer, open: false })
    rememberPrompt(offer.info).catch(() => {})
  }
  // The offer stays open underneath while the path is immersive, so the sheet returns when the
  // user leaves that page.
  return (
    <UpdatePromptSheet
      open={offer.open && !isImmersive(pathname)}
      info={offer.info}
      onLater={close}
      onGoDownload={() => {
        // Going to the download counts as an answer too, so the same build is not offered again.
        close()
        navigate(ROUTES.settingsAbout, { state: { from: pathname + search } })
      }}
    />
  )
}

interface UpdatePromptSheetProps {
  open: boolean
  info: UpdateInfo
  onLater: () => void
  onGoDownload: () => void
}

function UpdatePromptSheet({ open, info, onLater, onGoDownload }: UpdatePromptSheetProps) {
  const currentLabel = useInstalledLabel()
  // The installed label may not be known yet; it is then left out, and an empty result drops the
  // whole line.
  const meta = factLine(currentLabel && `当前 ${currentLabel}`, formatMegabytes(info.size))
  return (
    <Sheet
      open={open}
      title={`发现新版本 v${info.versionName}`}
      className="update-sheet"
      onClose={onLater}
    >
      {meta && <p className="update-meta">{meta}</p>}
      {info.releaseNotes && (
        <div className="update-notes">
          <p>{info.releaseNotes}</p>
        </div>
      )}
      <div className="update-sheet-actions">
        <Button className="update-later" onClick={onLater}>
          稍后
        </Button>
        <Button variant="primary" onClick={onGoDownload}>
          去下载
        </Button>
      </div>
    </Sheet>
  )
}

/**
 * Compares with the last offered code for equality, not order: after 100, another 100 is held back
 * while 101 passes. The welcome is looked up only if that test passes, and while it is due the
 * build stays unrecorded.
 */
async function isPromptDue({ versionCode }: UpdateInfo): Promise<boolean> {
  const { getPromptedVersionCode, isBetaWelcomeDue } = await import(
    '../../platform/updates/checkForUpdate'
  )
  return (await getPromptedVersionCode()) !== versionCode && !(await isBetaWelcomeDue())
}

async function rememberPrompt({ versionCode }: UpdateInfo): Promise<void> {
  const { setPromptedVersionCode } = await import('../../platform/updates/checkForUpdate')
  await setPromptedVersionCode(versionCode)
}
