/*
 * Shows the offline speech models as rows and lets the user fetch, pick or delete them. The fixed
 * model list is joined by id with the sizes, the model in use and the progress that
 * `useVoiceModels` reports, and each row picks its look from these. Choosing acts at once, while a
 * tap on download or delete only stores the model in page state; that opens a dialog, whose
 * confirmation calls the hook.
 */
import { useState } from 'react'
import { useBackTarget } from '../../../platform/navigation/hardwareBack'
import { ROUTES } from '../../../platform/navigation/routes'
import { Button, IconButton } from '../../../ui/controls/Button'
import { SubPageHeader } from '../../../ui/controls/PageHeader'
import { SettingsGroup, SettingsRow } from '../../../ui/controls/SettingsRow'
import { ConfirmDialog } from '../../../ui/overlays/ConfirmDialog'
import { SkeletonGate } from '../../../ui/skeletons/SkeletonGate'
import { SettingsPageSkeleton } from '../../../ui/skeletons/settings'
import { formatByteSize } from '../../../utils/byteSize'
import type { ModelDownloadProgress } from './localModels'
import { LOCAL_TTS_MODELS, type LocalTtsModel } from './localTtsSettings'
import { useVoiceModels } from './useVoiceModels'
import './ttsModels.css'

/** Downloads, chooses and deletes the models that speak without the network. */
export function TtsModelSettingsPage() {
  const { goBack } = useBackTarget({ fallback: ROUTES.settingsReading })
  const { models, progress, error, choose, download, remove } = useVoiceModels()
  // The stored model is both the dialog's open flag and its content, so null means closed.
  const [toDownload, setToDownload] = useState<LocalTtsModel | null>(null)
  const [toDelete, setToDelete] = useState<LocalTtsModel | null>(null)
  // Falls back to the "not downloaded" label while `models` is still loading as well as when no
  // listed model is in use.
  const nameInUse = LOCAL_TTS_MODELS.find(({ id }) => id === models?.inUse)?.name ?? '未下载'
  // The initial 0 matters: with no sizes the array is empty, and `reduce` without a start value
  // would throw.
  const usedBytes = [...(models?.sizes.values() ?? [])].reduce((sum, size) => sum + size, 0)

  return (
    <div className="page">
      <SubPageHeader title="语音模型" onBack={goBack} />
      <main className="page-body column">
        <SkeletonGate route silent ready={!!models} skeleton={<SettingsPageSkeleton rows={4} />}>
          <SettingsGroup label="离线模型">
            {LOCAL_TTS_MODELS.map((model) => (
              <ModelRow
                key={model.id}
                model={model}
                sizeBytes={models?.sizes.get(model.id)}
                inUse={model.id === models?.inUse}
                progress={progress?.model === model.id ? progress : undefined}
                onChoose={() => choose(model.id)}
                onDownload={() => setToDownload(model)}
                onDelete={() => setToDelete(model)}
              />
            ))}
          </SettingsGroup>
          <p className="group-note">
            当前使用：{nameInUse}。已占用 {formatModelMb(usedBytes)}。
            <br />
            模型仅保存在本机，可随时删除；删除后听书会自动回退云端 / 系统语音。
          </p>
          {error && (
            <p className="group-note tts-models-error" role="alert">
              {error}
            </p>
          )}
        </SkeletonGate>
      </main>
      {toDownload && (
        <ConfirmDialog
          open
          title="下载语音模型"
          message={`将下载 ${toDownload.name}，约 ${toDownload.sizeMb}MB。建议在 Wi-Fi 下下载。`}
          confirmLabel="下载"
          confirmColor="var(--primary)"
          onConfirm={() => {
            setToDownload(null)
            download(toDownload.id)
          }}
          onCancel={() => setToDownload(null)}
        />
      )}
      {toDelete && (
        <ConfirmDialog
          open
          title="删除语音模型"
          message={`将删除 ${toDelete.name} 的本地文件，下次使用需重新下载。`}
          confirmLabel="删除"
          onConfirm={() => {
            // As with the download, the dialog closes first and the captured model is still there
            // to pass on.
            setToDelete(null)
            remove(toDelete.id)
          }}
          onCancel={() => setToDelete(null)}
        />
      )}
    </div>
  )
}

interface ModelRowProps {
  model: LocalTtsModel
  /** Undefined for a model that is not installed. */
  sizeBytes?: number
  inUse: boolean
  /** Given while the model downloads. */
  progress?: ModelDownloadProgress
  onChoose: () => void
  onDownload: () => void
  onDelete: () => void
}

/**
 * The order of the returns decides the look: progress comes before size, so a model that is
 * downloading offers no buttons even if a size is known for it.
 */
function ModelRow({ model, sizeBytes, inUse, progress, ...actions }: ModelRowProps) {
  const heading = { title: model.name, badge: model.id === 'nano' ? '推荐' : undefined }
  if (progress) {
    const { received, total } = progress
    // A total of 0 gives 0% instead of dividing by zero, and the cap keeps an overshoot at 100.
    // With 30 of 120 bytes received it is 25%.
    const percent = total > 0 ? Math.min(100, Math.round((received / total) * 100)) : 0
    const sub = `下载中 ${percent}%（${formatModelMb(received)}/${formatModelMb(total)}）`
    return <SettingsRow {...heading} sub={sub} control={<span className="num">{percent}%</span>} />
  }
  // Compares with undefined and not for falsiness, so a reported size of 0 would still count as
  // installed.
  if (sizeBytes === undefined) {
    const control = (
      <Button small aria-label={`下载 ${model.name}`} onClick={actions.onDownload}>
        下载
      </Button>
    )
    return <SettingsRow {...heading} sub={`${model.sizeMb}MB · 未下载`} control={control} />
  }
  // The model in use loses only its "use" button; it can still be deleted.
  const control = (
    <span className="tts-models-actions">
      {!inUse && (
        <Button small aria-label={`使用 ${model.name}`} onClick={actions.onChoose}>
          使用
        </Button>
      )}
      <IconButton icon="trash" size={20} label={`删除 ${model.name}`} onClick={actions.onDelete} />
    </span>
  )
  const sub = `${formatModelMb(sizeBytes)} · ${inUse ? '使用中' : '已下载'}`
  return <SettingsRow {...heading} sub={sub} control={control} />
}

/**
 * With both ends set to MB, received and total are shown in the same unit, and the empty gap
 * matches the `sizeMb` texts written by hand.
 */
function formatModelMb(bytes: number): string {
  return formatByteSize(bytes, { smallest: 'MB', largest: 'MB', gap: '' })
}
