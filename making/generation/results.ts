/*
 * Puts a generated result into an open project and lists it in the media library. The result is
 * first copied into the project, then its facts are read from an address the page can open, and
 * only then a single ADD_MEDIA is applied. A copy that can't be saved doesn't end the import: the
 * item then points at an address of the page. An abort is looked for after the download and again
 * just before the item is added, so a stopped import leaves no entry.
 */
import { generateId, oneLine } from '@/common/basics'
import type { OpenProject } from '@/common/editing'
import { cover } from '@/common/geometry'
import type { MediaItem, MediaKind } from '@/common/project'
import { world } from '@/making/world'
import { expectProject } from '@/making/world/projects'
import { loadMedia, ServiceError } from '@/making/world/services'

const LONGEST_NAME = 40
const WAIT_MS = 5000
const CARD = { width: 320, height: 180 }

/** What stands in brackets at the end tells a song's voices, drums and bass apart. */
function shortened(name: string): string {
  // A name of 50 letters that ends in " (Drums)" keeps its first 29 letters, three dots and the 8
  // of the ending, 40 in all.
  if (name.length <= LONGEST_NAME) return name
  const [end = ''] = / \([^()]{1,25}\)$/.exec(name) ?? []
  return `${name.slice(0, LONGEST_NAME - 3 - end.length)}...${end}`
}

/** What a result is, which may still lie at its service. */
async function contentOf(address: string): Promise<Blob> {
  const loaded = await loadMedia(address)
  if (loaded.ok) return loaded.blob
  throw new ServiceError('Der Dienst', `Das Ergebnis konnte nicht geladen werden (${loaded.status}).`)
}

/**
 * Brings a result into the project, and tells where the page can look at it; one that finds no room there stays with
 * the page, since it was paid for.
 */
async function bring(projectPath: string, result: string, kind: MediaKind, signal?: AbortSignal) {
  const { persistBlobToProjectPath, persistFilm } = await import('@/making/world/media')
  let problem: unknown
  const film =
    kind === 'video' &&
    (await persistFilm(projectPath, result).catch((error) => {
      problem = error
      console.warn('[AI] the film did not get into the project by itself:', error)
    }))
  if (film) return { kept: film, address: film.url }
  // When the film could neither be copied nor loaded, the first of the two errors is the one
  // reported.
  const file = await contentOf(result).catch((error) => {
    throw problem ?? error
  })
  // A stop during the download ends here, before the file is written.
  signal?.throwIfAborted()
  const kept = await persistBlobToProjectPath(projectPath, file, kind)
  // Whoever made a result releases its address.
  return { kept, address: /^(https?|blob):/.test(result) ? URL.createObjectURL(file) : result }
}

async function factsOf(address: string, url: string, kind: MediaKind) {
  const facts = await world.media.read(address, kind, {
    // A tenth into the film, but at most half a second: 3 seconds give 0.3, and 5 or more give
    // 0.5.
    at: (duration) => Math.min(0.5, duration / 10),
    thumbnail: ({ width, height }) => ({
      ...CARD,
      place: cover(width, height, CARD.width, CARD.height),
      quality: 0.7,
    }),
    timeoutMs: WAIT_MS,
  })
  return {
    thumbnail: kind === 'image' ? url : (facts?.thumbnail ?? null),
    duration: facts?.duration || undefined,
    ...(facts?.width && { width: facts.width, height: facts.height }),
  }
}

export async function addAIResultToMediaLibrary(
  project: Pick<OpenProject, 'path' | 'id' | 'apply'>,
  result: string,
  kind: MediaKind,
  name = 'AI Result',
  signal?: AbortSignal,
  about?: Pick<MediaItem, 'spokenBy'>,
): Promise<Pick<MediaItem, 'url' | 'path' | 'thumbnail' | 'duration'> & { mediaId: string }> {
  await expectProject(project)
  const { kept, address } = await bring(project.path, result, kind, signal)
  const { id, url, path, ...known } = kept ?? { id: generateId(`ai_${kind}`), url: address, path: address }
  if (!kept && globalThis.desktopApi)
    world.messages.warning(
      `„${shortened(name)}“ liegt nur im Speicher und ist nach dem Schließen weg: Es ließ sich nicht im Projekt speichern. Ist auf dem Datenträger noch Platz?`,
    )
  const facts = await factsOf(address, url, kind)
  // An item that wasn't kept has this very address as its url and path, so it is released only for
  // a kept one, and not before the facts are read.
  if (kept && address.startsWith('blob:')) URL.revokeObjectURL(address)
  if (signal?.aborted) {
    // Whoever stops at the last moment finds nothing half-made either.
    if (kept) await globalThis.desktopApi?.assetAPI.remove(project.path, id, true).catch(() => {})
    signal.throwIfAborted()
  }
  // Later spreads win: what was read from the file replaces what saving told, and about replaces
  // both.
  const item: MediaItem = {
    id,
    name: shortened(oneLine(name)),
    type: kind,
    url,
    path,
    originalUrl: result,
    ...known,
    ...facts,
    ...about,
    source: 'ai-generated',
  }
  project.apply([{ type: 'ADD_MEDIA', payload: item }])
  console.log(
    `[AI] Auto-imported ${kind} to media library:`,
    item.name,
    kept ? '(persisted)' : '(only in memory)',
  )
  return { mediaId: id, url, path, ...facts }
}
