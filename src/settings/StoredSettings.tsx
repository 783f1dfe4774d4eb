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
  const { value: stored, failed } = useLoaded(load, 'settings')
  if (failed) return <StateMessage kind="error" title="加载失败" text="请返回后重试" />
  return (
    <SkeletonGate
      route
      ready={stored !== undefined}
      skeleton={<SettingsPageSkeleton rows={skeletonRows} />}
    >
      {stored !== undefined && children(stored)}
    </SkeletonGate>
  )
}
