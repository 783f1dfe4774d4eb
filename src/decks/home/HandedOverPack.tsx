import { useEffect, useEffectEvent, useState } from 'react'
import { clearPendingCardPack, onCardPackFile } from '../../platform/incomingFiles/fileBus'
import { useCloseOnRouteChange } from '../../platform/navigation/closeOnRouteChange'
import { usePartOnDemand } from '../../ui/usePartOnDemand'

const loadDialog = async () => (await import('../pack/ApkgImportDialog')).ApkgImportDialog

/** Opens the import dialog for a card pack that was opened with the app. */
export function HandedOverPack({ inView }: { inView: boolean }) {
  const [pack, setPack] = useState<{ file: File; name: string } | null>(null)
  const { Part: ApkgImportDialog, request } = usePartOnDemand(loadDialog)
  const close = () => {
    setPack(null)
    clearPendingCardPack()
  }
  const open = useEffectEvent(async (file: File, name: string) => {
    setPack({ file, name })
    if (!(await request())) close()
  })
  useEffect(() => onCardPackFile((file, name) => open(file, name)), [])
  // Only leaving closes it: on a slow phone the way here can take longer than the hook's grace.
  useCloseOnRouteChange(pack !== null && inView, close)
  return (
    pack &&
    ApkgImportDialog && (
      <ApkgImportDialog
        open
        externalFile={pack.file}
        externalFileName={pack.name}
        onClose={close}
      />
    )
  )
}
