import { assetNeedsProxy, filePathOf, toLocalMediaUrl, withSlashes } from '@/common/media'
import type { MediaInterpretation, MediaItem } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'

/** What the file says of itself, in the words of an interpretation. */
export const ownInterpretation = ({ traits, fps }: MediaItem) => ({
  alphaMode: 'straight',
  fieldOrder: traits?.fields ?? 'progressive',
  conformFrameRate: fps,
})

function isOwn(how: MediaInterpretation, item: MediaItem): boolean {
  const own = ownInterpretation(item)
  return (
    (how.alphaMode ?? own.alphaMode) === own.alphaMode &&
    (how.fieldOrder ?? own.fieldOrder) === own.fieldOrder &&
    (!how.conformFrameRate || how.conformFrameRate === own.conformFrameRate) &&
    !how.inputColorSpace
  )
}

/** Beside the source, and another name for each reading, so that no page shows what it keeps of the last one. */
const interpretedPath = (source: string, { hasAlpha }: { hasAlpha?: boolean }) =>
  `${source.replace(/\.[^./\\]+$/, '')}_as${Date.now().toString(36)}${hasAlpha ? '.webm' : '.mp4'}`

/** Stores how a medium is meant, and lets a copy that is written so take its place everywhere. */
export async function interpretFootage(
  { dispatch, view }: EditorContextValue,
  item: MediaItem,
  interpretation: MediaInterpretation,
) {
  const mediaId = item.id
  const source = filePathOf(item.interpretedFrom || item.path || item.url)
  const change = (updates: Partial<MediaItem>) =>
    dispatch({ type: 'UPDATE_MEDIA', payload: { mediaId, updates } })
  const api = globalThis.desktopApi
  const folder = withSlashes(view.get().currentProjectPath ?? '')
  if (!api || !folder || item.type !== 'video') return change({ interpretation })
  if (!source.startsWith(`${folder}/`)) {
    globalToast.warning(
      `„${item.name}“ liegt nicht im Projekt. Hole es mit „Zusammenführen“ im Projekt-Manager hinein, dann lässt es sich neu interpretieren.`,
    )
    return
  }
  change({ interpretation })

  const use = async (path: string, facts: { duration?: number; fps?: number }) => {
    const { traits, width, height } = item
    const isCopy = path !== source
    const updates = {
      ...facts,
      ...(isCopy && { codec: traits?.hasAlpha ? 'vp9' : 'h264', pixelFormat: 'yuv420p' }),
    }
    const needsProxy = assetNeedsProxy({
      type: 'video',
      width,
      height,
      ...updates,
      ...(!isCopy && { traits }),
    })
    change({
      ...updates,
      path,
      url: toLocalMediaUrl(path),
      interpretedFrom: isCopy ? source : null,
      thumbnail: null,
      // Nobody else asks for a copy before the old one is gone.
      needsProxy,
      proxyPath: null,
      proxyStatus: needsProxy ? 'generating' : null,
    })
    await api.proxyAPI.delete(folder, mediaId)
    await api.assetAPI.update(folder, mediaId, {
      ...updates,
      local_path: path.slice(folder.length + 1),
      needs_proxy: needsProxy,
    })
    if (!needsProxy) return
    const queued = await api.proxyAPI.generate(folder, mediaId, path)
    if (!queued.success) change({ proxyStatus: 'failed' })
  }

  if (isOwn(interpretation, item)) {
    if (!item.interpretedFrom) return
    const facts = await api.ffmpeg.getMetadata(source)
    if (facts.success) await use(source, { duration: facts.duration, fps: facts.fps })
    return
  }
  dispatch({ type: 'VFR_CONFORM_START', payload: { mediaId } })
  const stop = api.ffmpegEncodeAPI.onConformVFRProgress(({ percent }) =>
    dispatch({ type: 'VFR_CONFORM_PROGRESS', payload: { mediaId, percent } }),
  )
  const output = interpretedPath(source, {
    hasAlpha: item.traits?.hasAlpha && interpretation.alphaMode !== 'ignore',
  })
  const answer = await api.ffmpegEncodeAPI
    .interpretFootage(source, output, interpretation)
    .catch((error: Error) => ({ success: false as const, error: error.message }))
  stop()
  if (!answer.success) {
    change({ interpretation: item.interpretation })
    dispatch({ type: 'VFR_CONFORM_ERROR', payload: { mediaId, error: answer.error } })
    globalToast.error(`${item.name} konnte nicht neu interpretiert werden: ${answer.error}`)
    return
  }
  change({ vfrConformStatus: null })
  await use(output, { duration: answer.duration, fps: answer.fps })
}
