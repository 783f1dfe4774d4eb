import type { ReactNode } from 'react'
import { StateMessage } from '../ui/controls/StateMessage'
import { SkeletonGate } from '../ui/skeletons/SkeletonGate'
import { SettingsPageSkeleton } from '../ui/skeletons/settings'
import { useLoaded } from '../ui/useLoaded'

interface StoredSettingsProps<Stored> {
  /** Must keep its identity. */
  load: () => Promise<Stored>
  skeletonRows: number
  children: (stored: Stored) => ReactNode
}

/** The body of a settings page: a skeleton, then the rows for the stored values or an error. */
export function StoredSettings<Stored>({
  load,
  skeletonRows,
  children,
}: StoredSettingsProps<Stored>) {
  const [stored, , failed] = useLoaded(load)
  if (failed) return <StateMessage kind="error" title="加载失败" text="请返回后重试" />
  return (
    <SkeletonGate
      route
      ready={stored !== null}
      skeleton={<SettingsPageSkeleton rows={skeletonRows} />}
    >
      {stored !== null && children(stored)}
    </SkeletonGate>
  )
}
