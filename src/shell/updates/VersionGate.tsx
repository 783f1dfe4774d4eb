import { type ReactNode, useEffect, useState } from 'react'
import { nativeBridge } from '../nativeBridge'
import { ForceUpdateScreen } from './ForceUpdateScreen'
import { checkForcedUpdate, type UpdateInfo } from './updateFeed'

/** Lets the app in once it is clear that this build may still run; in a browser that is at once. */
export function VersionGate({ children }: { children: ReactNode }) {
  const [verdict, setVerdict] = useState<{ update: UpdateInfo | null } | null>(() =>
    nativeBridge.isNative() ? null : { update: null },
  )
  useEffect(() => {
    if (nativeBridge.isNative()) checkForcedUpdate().then((update) => setVerdict({ update }))
  }, [])
  if (!verdict) return <VersionCheckBlank />
  return verdict.update ? <ForceUpdateScreen info={verdict.update} /> : children
}

function VersionCheckBlank() {
  return <div className="version-blank" role="status" aria-label="正在检查版本" />
}
