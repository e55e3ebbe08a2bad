import { generateId } from '@/common/basics'
import { toLocalMediaUrl } from '@/common/media'
import { type AssetRecord, assetHasAudio, type MediaItem, type MediaKind } from '@/common/project'
import { PICTURE_SECONDS } from '@/common/timeline'
import type { DesktopApi } from '@/host/bridge'
import type { EditorContextValue } from '@/ui/editor/state'
import { pathForFile } from '@/ui/shell/bridge'
import { globalToast } from '@/ui/shell/toast'
import { followGrowingFile } from './growing'
import { formatImportSize, IMPORT_SIZE_LIMITS, type ImportKind, importKindOf, importSizeClass } from './kinds'
import { probeAudioDuration, probeVideoFile } from './probe'

/** A file from a chooser or a drop, or one that the host's menu named by its path alone. */
export interface ImportSource {
  name: string
  type: string
  size: number
  path: string
  file?: File
}

type ImportEditor = Pick<EditorContextValue, 'dispatch' | 'getState' | 'view'>

/** The host copies two files at a time. */
const AT_ONCE = 2

const sourceOfFile = (file: File): ImportSource => ({
  name: file.name,
  type: file.type,
  size: file.size,
  path: pathForFile(file),
  file,
})

function isAccepted({ name, size }: ImportSource, kind: ImportKind): boolean {
  if (!(kind in IMPORT_SIZE_LIMITS)) {
    globalToast.warning(`${name}: Dieses Dateiformat wird nicht unterstützt.`)
    return false
  }
  const sizeClass = importSizeClass(kind, size)
  if (sizeClass === 'rejected') {
    const limit = formatImportSize(IMPORT_SIZE_LIMITS[kind]!.rejected)
    globalToast.error(
      `${name} ist ${formatImportSize(size)} groß – über dem Limit von ${limit}. Bitte vorab in einem externen Tool herunterskalieren.`,
    )
    console.warn('[MediaInputPanel] Rejecting oversized import:', name, size)
    return false
  }
  if (sizeClass === 'warn')
    globalToast.info(`${name} (${formatImportSize(size)}) – Proxy wird im Hintergrund generiert.`)
  return true
}

function itemOfAsset(uuid: string, asset: AssetRecord, folder: string, source: ImportSource): MediaItem {
  const inProject = (path: string) => `${folder.replaceAll('\\', '/')}/${path.replaceAll('\\', '/')}`
  const path = asset.local_path ? inProject(asset.local_path) : source.path
  const item: MediaItem = {
    id: uuid,
    assetUUID: uuid,
    name: source.name,
    type: asset.type,
    size: asset.size || source.size,
    duration: asset.type === 'image' ? PICTURE_SECONDS : (asset.duration ?? 0),
    width: asset.width || undefined,
    height: asset.height || undefined,
    fps: asset.fps || undefined,
    hasAudio: assetHasAudio(asset),
    thumbnail: null,
    path,
    url: toLocalMediaUrl(path),
    needsProxy: Boolean(asset.needs_proxy),
    proxyStatus: asset.needs_proxy ? ((asset.proxy_status as MediaItem['proxyStatus']) ?? 'pending') : null,
    displayUrl: asset.display_path ? toLocalMediaUrl(inProject(asset.display_path)) : null,
    originalPath: asset.display_path ? path : null,
  }
  const codec = asset.codec || asset.audio_codec
  if (codec) Object.assign(item, { codec })
  return item
}

/** Without a project folder a file stays where it is, or only in the page's memory. */
async function looseItem(source: ImportSource, type: MediaKind): Promise<MediaItem> {
  const { name, size, path, file } = source
  const id = generateId('m')
  const url = path ? toLocalMediaUrl(path)! : URL.createObjectURL(file!)
  const item: MediaItem = {
    id,
    assetUUID: id,
    name,
    type,
    size,
    duration: PICTURE_SECONDS,
    thumbnail: null,
    file,
    url,
    path: path || null,
    needsProxy: false,
    proxyStatus: null,
    displayUrl: null,
    originalPath: null,
  }
  if (type === 'audio') item.duration = await probeAudioDuration(url, name)
  if (type === 'video') {
    const { width, height, ...probed } = await probeVideoFile(url, name)
    Object.assign(item, probed, { width: width || undefined, height: height || undefined })
  }
  return item
}

async function register(
  api: DesktopApi | undefined,
  folder: string | null,
  source: ImportSource,
  type: MediaKind,
): Promise<MediaItem | null> {
  if (api && folder && source.path) {
    const facts = { type, duration: type === 'image' ? PICTURE_SECONDS : 0 }
    const answer = await api.assetAPI.import(folder, source.path, 'copy', facts)
    if (answer.success) {
      const { codec, audio_codec } = answer.metadata
      if (type !== 'image' && !codec && !audio_codec)
        globalToast.warning(
          `${source.name} lässt sich nicht lesen: Die Datei ist beschädigt oder wird noch geschrieben.`,
        )
      return itemOfAsset(answer.uuid, answer.metadata, folder, source)
    }
    console.warn('[MediaInputPanel] Asset import failed, using the file in place:', answer.error)
    globalToast.warning(`${source.name} konnte nicht ins Projekt kopiert werden: ${answer.error}`)
  }
  return looseItem(source, type)
}

async function markVariableFrameRate(
  api: DesktopApi,
  { dispatch }: ImportEditor,
  item: MediaItem,
  path: string,
) {
  const facts = await api.ffmpeg.getMetadata(path)
  if (!facts.success || !facts.isVFR) return
  console.warn(`[MediaInputPanel] VFR detected: ${item.name} (r_fps=${facts.fps}, avg_fps=${facts.avgFps})`)
  dispatch({ type: 'UPDATE_MEDIA', payload: { mediaId: item.id, updates: { isVFR: true } } })
}

async function conformSound(
  api: DesktopApi,
  { dispatch }: ImportEditor,
  { id: mediaId, name }: MediaItem,
  path: string,
  folder: string,
) {
  const need = await api.audioAPI.needsConform(path)
  if (!need.needsConform) return
  console.log(`[MediaInputPanel] Audio needs conforming: ${name} (${need.reason})`)
  dispatch({ type: 'AUDIO_CONFORM_START', payload: { mediaId, reason: need.reason ?? undefined } })
  const answer = await api.audioAPI.conform(mediaId, path, folder)
  if (answer.success)
    dispatch({
      type: 'AUDIO_CONFORM_COMPLETE',
      payload: { mediaId, conformedPath: answer.conformedPath },
    })
  else dispatch({ type: 'AUDIO_CONFORM_ERROR', payload: { mediaId, error: answer.error || 'Unknown error' } })
}

/** Tests that take their time run behind the import, so that many files are there at once. */
function examine(
  api: DesktopApi,
  editor: ImportEditor,
  item: MediaItem,
  path: string,
  folder: string | null,
) {
  const report = (error: unknown) => console.warn(`[MediaInputPanel] Examining ${item.name} failed:`, error)
  if (item.type === 'image') return
  if (item.type === 'video') markVariableFrameRate(api, editor, item, path).catch(report)
  void followGrowingFile(api, editor, item, path)
  if (folder) conformSound(api, editor, item, path, folder).catch(report)
}

/** Takes files into the project's media, in their order. A file that fails stops no other. */
export async function importSources(
  sources: readonly ImportSource[],
  editor: ImportEditor,
  onProgress: (done: number, total: number) => void = () => {},
): Promise<MediaItem[]> {
  const api = globalThis.desktopApi
  const folder = editor.view.get().currentProjectPath
  const accepted = sources.filter((source) => isAccepted(source, importKindOf(source)))
  const items: MediaItem[] = []
  const started: Promise<MediaItem | null>[] = []
  const start = (source: ImportSource) =>
    register(api, folder, source, importKindOf(source) as MediaKind).catch((error) => {
      console.error('[MediaInputPanel] Import failed:', source.name, error)
      globalToast.error(`${source.name} konnte nicht importiert werden.`)
      return null
    })
  for (let index = 0; index < accepted.length; index++) {
    onProgress(index, accepted.length)
    while (started.length < Math.min(accepted.length, index + AT_ONCE))
      started.push(start(accepted[started.length]!))
    const item = await started[index]
    if (!item) continue
    items.push(item)
    editor.dispatch({ type: 'ADD_MEDIA', payload: item })
    const { path } = accepted[index]!
    if (api && path) examine(api, editor, item, path, folder)
  }
  onProgress(accepted.length, accepted.length)
  return items
}

export const importMediaFiles = (
  files: Iterable<File>,
  editor: ImportEditor,
  onProgress?: (done: number, total: number) => void,
) => importSources([...files].map(sourceOfFile), editor, onProgress)
