import { type ReactNode, useEffect, useState } from 'react'
import { nativeBridge } from '../../platform/nativeBridge'
import { checkForcedUpdate, type UpdateInfo } from '../../platform/updates/updateFeed'
import { ForceUpdateScreen } from './ForceUpdateScreen'

interface Verdict {
  /** What the user has to install before anything else. */
  update: UpdateInfo | null
}

/** Holds for the whole run: leaving the page of a failure must not wait for the feed again. */
let known: Verdict | null = null

/** Lets the app in once it is clear that this build may still run; in a browser that is at once. */
export function VersionGate({ children }: { children: ReactNode }) {
  const [verdict, setVerdict] = useState(() => (nativeBridge.isNative() ? known : { update: null }))
  useEffect(() => {
    if (verdict) return
    checkForcedUpdate().then((update) => {
      known = { update }
      setVerdict(known)
    })
  }, [verdict])
  if (!verdict) return <VersionCheckBlank />
  return verdict.update ? <ForceUpdateScreen info={verdict.update} /> : children
}

function VersionCheckBlank() {
  return <div className="version-blank" role="status" aria-label="正在检查版本" />
}
