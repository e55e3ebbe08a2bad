import { filePathOf, withSlashes } from '@/common/media'
import { type ImportMode, type MediaItem, type MediaKind, mediaItemOfAsset } from '@/common/project'
import { orThrow } from '@/common/results'
import { desktop, type Section } from '@/host/bridge'
import { loadIntoProject, ServiceError } from '@/making/world/services'

const FOLDERS: Record<MediaKind, string> = { video: 'video', audio: 'audio', image: 'images' }

/** With what nobody sees of a film, such as whether it has a sound. */
export interface PersistedMedium
  extends Pick<MediaItem, 'fps' | 'codec' | 'pixelFormat' | 'hasAudio' | 'traits'> {
  id: string
  path: string
  url: string
}

/** Lists a file among the project's media: one that lies there already, or a copy. */
export async function registerFile(
  projectPath: string,
  filePath: string,
  kind: MediaKind,
  source = 'ai-generated',
  mode: ImportMode = 'link',
): Promise<PersistedMedium> {
  const facts = { type: kind, source }
  const answer = await desktop().assetAPI.import(projectPath, filePath, mode, facts)
  const { uuid: id, metadata } = orThrow(answer, 'Import fehlgeschlagen')
  const item = mediaItemOfAsset(id, metadata, projectPath, undefined)
  const { path, url, fps, codec, pixelFormat, hasAudio, traits } = item
  return { id, path: path!, url: url!, fps, codec, pixelFormat, hasAudio, traits }
}

/** Where a new file of a project can lie. */
export const newPlace = (projectPath: string, kind: MediaKind, name: string, extension: string) =>
  `${withSlashes(projectPath)}/assets/media/${FOLDERS[kind]}/${name}_${Date.now()}_${Math.random().toString(36).slice(2, 8)}${extension}`

/** Copies a film into the project, whatever its size, and lists it there. */
export const persistFileToProject = (projectPath: string, filePath: string, source?: string) =>
  registerFile(projectPath, filePath, 'video', source, 'copy')

/** Cuts a stretch out of a film and keeps it in the project, in silence unless its sound is wanted. */
export async function persistSection(
  projectPath: string,
  filePath: string,
  section: Section & { keepAudio?: boolean },
  source: string,
): Promise<PersistedMedium> {
  const { ffmpegEncodeAPI, fs } = desktop()
  const { path } = orThrow(await ffmpegEncodeAPI.extractVideoClip(filePath, { ...section }), 'kein Ergebnis')
  try {
    return await persistFileToProject(projectPath, path!, source)
  } finally {
    await fs.deleteTemp(path!).catch(() => {})
  }
}

/**
 * Brings a film that was made into the project past the page, whatever its size; null for one that only the page has.
 */
export async function persistFilm(projectPath: string, address: string): Promise<PersistedMedium | null> {
  const source = 'ai-generated'
  const file = filePathOf(address)
  if (file !== address) return persistFileToProject(projectPath, file, source)
  if (!globalThis.desktopApi || !/^https?:/.test(address)) return null
  const extension = /\.(webm|mov)$/i.exec(new URL(address).pathname)?.[0].toLowerCase() ?? '.mp4'
  const place = newPlace(projectPath, 'video', 'ai_generated', extension)
  const loaded = await loadIntoProject(projectPath, address, place)
  if (loaded.ok) return registerFile(projectPath, loaded.path, 'video', source)
  throw new ServiceError('Der Dienst', `Das Ergebnis konnte nicht geladen werden (${loaded.status}).`)
}
