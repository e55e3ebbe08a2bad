import { fewOf } from '@/common/async'
import { generateId, pick } from '@/common/basics'
import { type EditorAction, type OpenProject, syncedReducer } from '@/common/editing'
import { isDrawing, isShownByPages, mediaKindOf, toLocalMediaUrl } from '@/common/media'
import {
  type AssetRecord,
  type EditorState,
  listedMedia,
  type MediaItem,
  type MediaKind,
  mediaItemOfAsset,
  ROOT_BIN_ID,
} from '@/common/project'
import { inWords } from '@/common/reasons'
import { PICTURE_SECONDS } from '@/common/timeline'
import type { DesktopApi } from '@/host/bridge'
import { writeIntoProject } from '@/making/world/media'
import { applyActionsToProjectOnDisk, currentProject } from '@/making/world/projects'
import type { EditorContextValue } from '@/ui/editor/state'
import { loadImage } from '@/ui/pictures'
import { whileAtWork } from '@/ui/projects'
import { pathForFile } from '@/ui/shell/bridge'
import { globalToast } from '@/ui/shell/toast'
import { missingText, unheardText } from '../cards/texts'
import { externalMedia, gather, isInside } from '../places'
import { type ImportSource, importByFeatures } from './byFeatures'
import { openFolders } from './folders'
import { followGrowingFile, growthOf, LOOK_EVERY_MS, sizeOf } from './growing'
import { importProgress } from './ImportStatus'
import { formatImportSize, IMPORT_SIZE_LIMITS, type ImportKind, importKindOf, importSizeClass } from './kinds'
import { probeAudioDuration, probeVideoFile } from './probe'
import { markRemoved, noteImported } from './undone'

/** The host decides how many it takes in at a time; the next ones wait there already. */
const AT_ONCE = 8

const sourceOfFile = (file: File): ImportSource => ({
  ...pick(file, ['name', 'type', 'size']),
  path: pathForFile(file),
  file,
})

const KNOWN_OTHERWISE: [names: RegExp, form: string][] = [
  [/\.(ass|ssa|sub|sbv|ttml|dfxp|stl|scc|mcc|smi)$/i, 'Untertitel als SRT oder VTT'],
  [/\.(stl|blend|dae|ply|3ds|3mf|usdz?|c4d|max|skp|step|stp)$/i, '3D-Modelle als GLB'],
]

function isAccepted({ name, size, path }: ImportSource, kind: ImportKind, unfit: string[]): boolean {
  // Files of the page's memory have only their type to go by; the host goes by the name.
  if (!(kind in IMPORT_SIZE_LIMITS) || (path && !mediaKindOf(name))) {
    const forms = KNOWN_OTHERWISE.flatMap(([names, form]) => (names.test(name) ? [form] : []))
    const wanted = forms.join(', ') || 'die Datei als MP4, WAV oder PNG'
    unfit.push(`${name}: Dieses Dateiformat wird nicht unterstützt. Speichere ${wanted}.`)
    return false
  }
  const sizeClass = importSizeClass(kind, size)
  if (sizeClass === 'rejected') {
    const limit = formatImportSize(IMPORT_SIZE_LIMITS[kind]!.rejected)
    unfit.push(
      `${name} ist ${formatImportSize(size)} groß – über dem Limit von ${limit}. Bitte vorab in einem externen Tool herunterskalieren.`,
    )
    console.warn('[MediaInputPanel] Rejecting oversized import:', name, size)
    return false
  }
  if (sizeClass === 'warn')
    globalToast.info(`${name} (${formatImportSize(size)}) – Proxy wird im Hintergrund generiert.`)
  return true
}

function itemOfAsset(
  uuid: string,
  asset: AssetRecord,
  folder: string,
  { name, size }: ImportSource,
): MediaItem {
  const item = mediaItemOfAsset(uuid, { ...asset, size: asset.size || size }, folder, undefined)
  return {
    ...item,
    name: name.normalize(),
    duration: asset.type === 'image' ? PICTURE_SECONDS : item.duration,
    proxyStatus: asset.needs_proxy ? (item.proxyStatus ?? 'pending') : null,
    originalPath: asset.display_path ? item.path : null,
  }
}

/** Without a project folder a file stays where it is, or only in the page's memory. */
async function looseItem({ name, size, path, file }: ImportSource, type: MediaKind): Promise<MediaItem> {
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

/** A busy machine takes its time for a large photo. */
const PICTURE_WITHIN_MS = 60_000

async function isStillWritten(api: DesktopApi, path: string): Promise<boolean> {
  const [before, now] = await growthOf(api, path, LOOK_EVERY_MS)
  return now > before
}

/** No program draws more in one picture. */
const MOST_PIXELS = 2 ** 28

/** Why a file that was copied shows and plays nothing. */
function whyUnshown(path: string, { size, width, height }: AssetRecord): string {
  if (isDrawing(path)) return 'Die Zeichnung ist beschädigt oder zu aufwendig. Speichere sie als PNG.'
  if ((width ?? 0) * (height ?? 0) > MOST_PIXELS)
    return `Mit ${width} × ${height} Pixeln ist das Bild zu groß. Verkleinere es.`
  const reason = size ? 'beschädigt oder enthält weder Bild noch Ton' : 'leer'
  return `Die Datei ist ${reason}. Kopiere sie noch einmal von ihrer Quelle.`
}

/** Why nobody can read a file; null when it isn't the file that keeps it out of the project. */
async function whyUnreadable(api: DesktopApi, path: string): Promise<string | null> {
  const found = await api.fs.stat(path)
  if (!found.success) return inWords(found.error)
  const read = await api.ffmpeg.missingFrom(path)
  return !read.success && /EACCES|Permission denied/.test(read.error) ? inWords(`EACCES '${path}'`) : null
}

async function register(
  api: DesktopApi | undefined,
  editor: EditorContextValue,
  source: ImportSource,
  staysOutside: boolean,
  staying: string[],
): Promise<MediaItem> {
  const type = importKindOf(source) as MediaKind
  const folder = editor.view.get().currentProjectPath
  if (!api || !folder) return looseItem(source, type)
  // What comes out of a web page lies nowhere yet.
  const path = source.path || (await writeIntoProject(folder, source.file!, type, 'import'))
  const stays = (error: unknown) => {
    const reason = `weil es nicht ins Projekt kopiert werden konnte: ${inWords(error)}`
    staying.push(`${source.name} bleibt, wo es ist, ${reason}`)
  }
  // A file that has changed since then is another medium.
  const { uuids } = await api.assetAPI.ofFile(folder, path)
  let [known] = editor.getState().media.filter(({ id }) => uuids.includes(id))
  // Whoever has files copied by now means this one, too, if it has stayed on its card.
  if (known && !staysOutside && externalMedia([known], folder).length > 0)
    known = (await gather(api, editor, folder, known).catch(stays)) ?? known
  // It comes back into the list.
  if (known) return { ...known, removed: undefined }
  const facts = { type, duration: type === 'image' ? PICTURE_SECONDS : 0 }
  const isLinked = !source.path || (staysOutside && !isInside(path, folder))
  const mode = source.isPassing ? 'move' : isLinked ? 'link' : 'copy'
  const answer = await api.assetAPI.import(folder, path, mode, facts)
  if (answer.success) {
    const { codec, audio_codec } = answer.metadata
    const item = itemOfAsset(answer.uuid, answer.metadata, folder, source)
    const shows =
      type === 'image'
        ? (await loadImage(item.displayUrl || item.url!, PICTURE_WITHIN_MS)) !== null
        : codec || audio_codec || (await isStillWritten(api, path))
    if (shows) return item
    await api.assetAPI.remove(folder, answer.uuid, true)
    throw new Error(whyUnshown(path, answer.metadata))
  }
  console.warn('[MediaInputPanel] Asset import failed:', answer.error)
  const reason = answer.unreadable ? answer.error : await whyUnreadable(api, path)
  if (reason) throw new Error(reason)
  // Where it is, nobody would see it.
  if (!isShownByPages(path)) throw new Error(answer.error)
  stays(answer.error)
  return looseItem(source, type)
}

/** An import that is undone and done anew has it, too. */
export const note = ({ absorb }: EditorContextValue, mediaId: string, updates: Partial<MediaItem>) =>
  absorb((state) => syncedReducer(state, { type: 'UPDATE_MEDIA', payload: { mediaId, updates } }))

async function markVariableFrameRate(
  api: DesktopApi,
  editor: EditorContextValue,
  item: MediaItem,
  path: string,
) {
  const facts = await api.ffmpeg.getMetadata(path)
  if (!facts.success || !facts.isVFR) return
  console.warn(`[MediaInputPanel] VFR detected: ${item.name} (r_fps=${facts.fps}, avg_fps=${facts.avgFps})`)
  note(editor, item.id, { isVFR: true })
}

/** A copy that was broken off looks like a whole file until somebody comes to its end. */
async function tellWhatIsMissing(api: DesktopApi, editor: EditorContextValue, item: MediaItem, path: string) {
  const size = await sizeOf(api, path)
  const answer = await api.ffmpeg.missingFrom(path)
  // A recording may have ended while it was looked through.
  if (!answer.success || answer.from === null || (await growthOf(api, path))[1] > size) return
  const now = editor.getState().media.find(({ id }) => id === item.id) ?? item
  // Another file was linked in its place.
  if (now.path !== item.path) return
  globalToast.warning(`„${item.name}“: ${missingText({ ...item, missingFrom: answer.from })}`)
  note(editor, item.id, { missingFrom: answer.from })
}

/** Tests that take their time run behind the import, so that many files are there at once. */
export function examine(api: DesktopApi, editor: EditorContextValue, item: MediaItem, path: string) {
  const report = (error: unknown) => console.warn(`[MediaInputPanel] Examining ${item.name} failed:`, error)
  tellWhatIsMissing(api, editor, item, path).catch(report)
  if (item.type === 'image') return
  if (item.type === 'video') markVariableFrameRate(api, editor, item, path).catch(report)
  void followGrowingFile(api, editor, item, path)
}

function showKnown(known: readonly MediaItem[], { dispatch }: EditorContextValue, isAll: boolean) {
  const [first] = known
  if (!first) return
  globalToast.info(
    known.length === 1
      ? `„${first.name}“ ist schon im Projekt.`
      : `${known.length} dieser Dateien sind schon im Projekt.`,
  )
  if (isAll) dispatch({ type: 'REVEAL_IN_PROJECT', payload: { mediaId: first.id } })
}

/** The user's own bin whose media are shown. */
export const openBinId = ({ activeBinId, mediaBins }: EditorState): string | undefined =>
  mediaBins.find(({ id }) => id === activeBinId && id !== ROOT_BIN_ID)?.id

interface ImportOptions {
  /** The bin that they come into, in the same step. */
  binId?: string
  /** The step that it belongs to. */
  partOf?: string
}

/** What is being brought in, by project and file, until its import ends. */
const underWay = new Map<string, Promise<unknown>>()

/**
 * Takes files into the project's media, in their order, and answers these. A file that fails stops no other; one that
 * is there already, or will be, stays the one that it is.
 */
export function importSources(
  sources: readonly ImportSource[],
  editor: EditorContextValue,
  options: ImportOptions = {},
): Promise<MediaItem[]> {
  const folder = editor.view.get().currentProjectPath
  const keyOf = ({ path }: ImportSource) => `${folder}\n${path}`
  const earlier = new Map(underWay)
  const importing = whileAtWork(
    folder,
    (gone) =>
      importAll(sources, editor, options, { gone, broughtIn: (source) => earlier.get(keyOf(source)) }),
    'Ein Import läuft noch: Was noch nicht kopiert ist, fehlt dann im Projekt.',
  )
  const keys = sources.filter(({ path }) => path).map(keyOf)
  const ended = importing
    .catch(() => {})
    .then(() => {
      for (const key of keys) if (underWay.get(key) === ended) underWay.delete(key)
      if (underWay.size === 0) importProgress.set(null)
    })
  for (const key of keys) underWay.set(key, ended)
  return importing
}

interface Beside {
  /** When the project is gone. */
  gone: AbortSignal
  /** Ends with another import that has the same file. */
  broughtIn(source: ImportSource): Promise<unknown> | undefined
}

async function importAll(
  sources: readonly ImportSource[],
  editor: EditorContextValue,
  { binId, partOf = generateId('import') }: ImportOptions,
  { gone, broughtIn }: Beside,
): Promise<MediaItem[]> {
  const api = globalThis.desktopApi
  const project = currentProject.get()
  const folder = editor.view.get().currentProjectPath
  // For all of them: what is chosen meanwhile is meant for the next ones.
  const staysOutside = editor.getState().ingestSettings?.copyToProject === false
  const media = await importByFeatures(sources, editor)
  // Apart, so that many of one kind hide no other.
  const [unfit, refused, staying]: [string[], string[], string[]] = [[], [], []]
  const accepted = media.filter((source) => isAccepted(source, importKindOf(source), unfit))
  const items: MediaItem[] = []
  const known: MediaItem[] = []
  // However many files, one step: hundreds would push the cuts before them out of the history.
  const label = accepted.length > 1 ? `${accepted.length} Medien importieren` : undefined
  const takenBack = new AbortController()
  const step = {
    label,
    partOf,
    begunAt: Date.now(),
    onUndone: () => takenBack.abort(),
  }
  const started: Promise<MediaItem | null>[] = []
  const refuse = (name: string) => (error: unknown) => {
    console.error('[MediaInputPanel] Import failed:', name, error)
    refused.push(`${name} wurde nicht importiert: ${inWords(error)}`)
    return null
  }
  const start = async (source: ImportSource) => {
    await broughtIn(source)
    return register(api, editor, source, staysOutside, staying).catch(refuse(source.name))
  }
  for (let index = 0; index < accepted.length; index++) {
    importProgress.set({ done: index, total: accepted.length, folder })
    while (started.length < Math.min(accepted.length, index + AT_ONCE))
      started.push(start(accepted[started.length]!))
    const item = await started[index]
    // By now a new project may have its name.
    if (gone.aborted) return []
    if (takenBack.signal.aborted) {
      if (project) void leaveOut(project, started.slice(index))
      globalToast.info('Der Import ist beendet, weil du ihn zurückgenommen hast.')
      return []
    }
    if (!item) continue
    items.push(item)
    const intoBin: EditorAction[] = binId
      ? [{ type: 'MOVE_MEDIA_TO_BIN', payload: { mediaId: item.id, binId } }]
      : []
    if (listedMedia(editor.getState().media).some(({ id }) => id === item.id)) {
      known.push(item)
      if (binId) editor.apply(intoBin, step)
      continue
    }
    const actions: EditorAction[] = [...intoBin, { type: 'ADD_MEDIA', payload: item }]
    if (project?.signal.aborted) {
      // It was left meanwhile, and may be open again.
      await applyActionsToProjectOnDisk({
        projectPath: project.path,
        projectId: project.id,
        actions,
        ...step,
      }).catch((error) => {
        items.pop()
        refuse(item.name)(error)
      })
      continue
    }
    const { path, isPassing } = accepted[index]!
    // What was made for a clip is there already when that takes it, which is the step.
    if (isPassing) editor.absorb((state) => actions.reduce(syncedReducer, state))
    else editor.apply(actions, step)
    if (api && path && !isPassing) noteImported(item.id, path)
    if (api && item.path) examine(api, editor, item, (!isPassing && path) || item.path)
  }
  for (const files of [unfit, refused, staying])
    if (files.length > 0) globalToast.error(fewOf(files), files.length > 1 ? 0 : undefined)
  showKnown(known, editor, known.length === items.length)
  const unheard = unheardText(items.filter((item) => !known.includes(item)))
  if (unheard) globalToast.warning(unheard)
  return items
}

/** Copies that were under way when the user took their import back: they go like those of an undone one. */
async function leaveOut({ path, state }: OpenProject, started: readonly Promise<MediaItem | null>[]) {
  for (const item of await Promise.all(started))
    if (item && !state().media.some(({ id }) => id === item.id)) void markRemoved(path, item.id)
}

export const importMediaFiles = async (
  files: Iterable<File>,
  editor: EditorContextValue,
  options?: ImportOptions,
) => importSources(await openFolders([...files].map(sourceOfFile)), editor, options)
