import { lazy, Suspense, useEffect, useState } from 'react'
import { clearPendingCardPack, onCardPackFile } from '../../platform/incomingFiles/fileBus'
import { useCloseOnRouteChange } from '../../platform/navigation/closeOnRouteChange'

const ApkgImportDialog = lazy(async () => ({
  default: (await import('../pack/ApkgImportDialog')).ApkgImportDialog,
}))

/** Opens the import dialog for a card pack that was opened with the app. */
export function HandedOverPack({ inView }: { inView: boolean }) {
  const [pack, setPack] = useState<{ file: File; name: string } | null>(null)
  useEffect(() => onCardPackFile((file, name) => setPack({ file, name })), [])
  const close = () => {
    setPack(null)
    clearPendingCardPack()
  }
  // Only leaving closes it: on a slow phone the way here can take longer than the hook's grace.
  useCloseOnRouteChange(pack !== null && inView, close)
  return (
    pack && (
      <Suspense>
        <ApkgImportDialog
          open
          externalFile={pack.file}
          externalFileName={pack.name}
          onClose={close}
        />
      </Suspense>
    )
  )
}
