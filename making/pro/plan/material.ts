import { withComma } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import {
  type AssetRecord,
  type EditorState,
  type MediaItem,
  type MediaKind,
  mediaItemOfAsset,
} from '@/common/project'
import { desktop } from '@/host/bridge'
import {
  applyActionsToProjectOnDisk,
  readFilm,
  resolveSourcePath,
  type SourceVideo,
} from '@/making/world/projects'
import { PlanFault } from './agree'
import type { AssetSearch } from './assets'
import { listed } from './project'
import type { Narration, RunPlanInput } from './types'

const FRAME_S = 1 / 24

interface Source {
  file: SourceVideo
  /** The plan calls it so. */
  name: string
  url: string | null
}

/** The videos that a plan is cut from, under the names by which it knows them. */
export const sourcesOf = ({ sourceFiles = [], sourceUrls = [], uploadNames = [] }: RunPlanInput): Source[] =>
  sourceFiles.flatMap((file, index) => {
    if (!file) return []
    const name = uploadNames[index] || ('name' in file && file.name) || `target ${index + 1}.mp4`
    return [{ file, name, url: sourceUrls[index] || null }]
  })

/** What the project has of a file or of a copy of it; one that was saved anew under its name is another one. */
async function knownMedium(to: Surroundings, type: MediaKind, name: string, file: string) {
  const named = to.state.media.filter((item) => item.type === type && item.name === name && item.duration)
  for (const item of named) {
    if (item.path === file) return item
    const { assetAPI } = desktop()
    const { uuids } = await assetAPI.ofFile(to.projectPath, file)
    if (uuids.includes(item.assetUUID ?? item.id)) return item
    const own = item.path ? await assetAPI.look(item.path) : null
    const given = own?.success ? await assetAPI.look(file, own.mark) : null
    if (given?.success && !given.isOther) return item
  }
  return null
}

/** Copies a file into the project; `check` may still refuse it. */
async function imported(
  projectPath: string,
  path: string,
  failure: string,
  check: (facts: AssetRecord) => void = () => {},
): Promise<MediaItem> {
  const { assetAPI } = desktop()
  const answer = await assetAPI.import(projectPath, path, 'copy', {})
  if (!answer.success) throw new Error(`${failure}: ${answer.error || 'unbekannter Fehler'}`)
  const { uuid: id, metadata } = answer
  try {
    check(metadata)
  } catch (error) {
    await assetAPI.remove(projectPath, id, true).catch(() => {})
    throw error
  }
  return mediaItemOfAsset(id, metadata, projectPath, undefined)
}

const seconds = (value: number) => withComma(value, 1)

/** What a browser has recorded says nothing of its length, and each program counts it for itself. */
const sameLength = (name: string) => (/\.(?:webm|mkv)$/i.test(name) ? 0.25 : FRAME_S)

const lengthCheck =
  (planned: number | undefined, name: string) =>
  ({ duration }: AssetRecord) => {
    if (!duration)
      throw new Error(
        'Die Länge des Videos konnte nicht ermittelt werden — ohne sie lassen sich die Schnittzeiten des Plans nicht auf die Timeline legen.',
      )
    if (planned && Number.isFinite(planned) && planned > 0 && Math.abs(planned - duration) > sameLength(name))
      throw new PlanFault(
        `Der Schnittplan wurde für ein ${seconds(planned)} s langes Video berechnet, das Projekt wird aber auf einem ${seconds(duration)} s langen angelegt. Die Schnittzeiten würden an den falschen Stellen landen. (Meist: das hochgeladene Video wurde vor der Analyse gekürzt.)`,
      )
  }

export interface Material {
  /** List them among the project's media. */
  actions: EditorAction[]
  sources: MediaItem[]
  narration: MediaItem | null
}

interface Surroundings extends Omit<AssetSearch, 'existing'> {
  state: EditorState
}

async function importSource({ file, name, url }: Source, planned: number | undefined, to: Surroundings) {
  const onDisk = await resolveSourcePath(file)
  try {
    const known = await knownMedium(to, 'video', name, onDisk.path)
    if (known) return { item: known, isNew: false }
    const check = lengthCheck(planned, name)
    const item = await imported(to.projectPath, onDisk.path, 'Import ins Projekt fehlgeschlagen', check)
    const isKept = Boolean(file.path)
    const more = { ...(isKept && { originalPath: onDisk.path }), ...(url && { sourceUrl: url }) }
    return { item: { ...item, name, ...more }, isNew: true }
  } finally {
    await onDisk.release().catch(() => {})
  }
}

async function importNarration({ wav, words: said }: Narration, to: Surroundings) {
  const name = wav!.name || 'Sprecher.wav'
  const known = await knownMedium(to, 'audio', name, wav!.path)
  if (known) return { item: known, isNew: false }
  to.onStatus?.('Sprecher-Datei wird ins Projekt importiert…')
  const failure = 'Die Sprecher-Datei konnte nicht ins Projekt importiert werden'
  const item = await imported(to.projectPath, wav!.path, failure)
  const duration = wav!.durationS || item.duration || 0
  const more = { name, duration, originalPath: wav!.path, source: 'narration', said }
  return { item: { ...item, ...more }, isNew: true }
}

/** Brings the videos and the voice of a run into its project, unless it has them already. */
export async function importMaterial(
  sources: readonly Source[],
  { narration, plannedDurationS }: Pick<RunPlanInput, 'narration' | 'plannedDurationS'>,
  to: Surroundings,
): Promise<Material> {
  const imports: { item: MediaItem; isNew: boolean }[] = []
  if (sources.length > 0)
    to.onStatus?.(
      sources.length > 1 ? 'Videos werden ins Projekt importiert…' : 'Video wird ins Projekt importiert…',
    )
  // With several videos the plan's length says nothing about any of them.
  const planned = sources.length === 1 ? plannedDurationS : undefined
  for (const source of sources) {
    to.signal?.throwIfAborted()
    imports.push(await importSource(source, planned, to))
  }
  to.signal?.throwIfAborted()
  const voice = narration?.wav?.path ? await importNarration(narration, to) : null
  const listing = ({ item, isNew }: (typeof imports)[number]): EditorAction[] => {
    if (isNew) return [{ type: 'ADD_MEDIA', payload: item }]
    const payload = { mediaId: item.id, updates: { removed: undefined } }
    return item.removed ? [{ type: 'UPDATE_MEDIA', payload }] : []
  }
  return {
    actions: [...imports, ...(voice ? [voice] : [])].flatMap(listing),
    sources: imports.map(({ item }) => item),
    narration: voice?.item ?? null,
  }
}

/** Brings a voice into its project before anything is planned with it; answers where it lies there. */
export async function keepVoice(projectPath: string, narration: Narration): Promise<string | null> {
  const state = await readFilm(projectPath)
  const { actions, narration: voice } = await importMaterial([], { narration }, { projectPath, state })
  if (actions.length > 0)
    await applyActionsToProjectOnDisk({
      projectPath,
      actions: (now) => listed(now, actions),
      by: 'run',
      label: 'Sprecher',
    })
  return voice?.path ?? null
}
