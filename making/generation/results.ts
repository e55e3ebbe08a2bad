import { generateId } from '@/common/basics'
import type { OpenProject } from '@/common/editing'
import { cover } from '@/common/geometry'
import type { MediaItem, MediaKind } from '@/common/project'
import { loadMedia, ServiceError } from '@/making/world/services'
import { toJpeg, withVideoFrame } from '@/ui/pictures'
import { globalToast } from '@/ui/shell/toast'

const LONGEST_NAME = 40
const WAIT_MS = 5000
const CARD = { width: 320, height: 180 }

const shortened = (name: string) => (name.length > LONGEST_NAME ? `${name.slice(0, 37)}...` : name)

/** The page's own address of a result, which may still lie at its service. */
async function inThisPage(address: string): Promise<string> {
  if (!/^https?:/.test(address)) return address
  const loaded = await loadMedia(address)
  if (loaded.ok) return URL.createObjectURL(loaded.blob)
  throw new ServiceError('Der Dienst', `Das Ergebnis konnte nicht geladen werden (${loaded.status}).`)
}

const readVideo = (address: string) =>
  withVideoFrame(
    address,
    (video) => {
      const place = cover(video.videoWidth, video.videoHeight, CARD.width, CARD.height)
      return {
        thumbnail: toJpeg(video, CARD.width, CARD.height, 0.7, place),
        duration: Number.isFinite(video.duration) ? video.duration : undefined,
      }
    },
    { at: (duration) => Math.min(0.5, duration / 10), timeoutMs: WAIT_MS },
  )

function readAudio(address: string): Promise<{ duration?: number }> {
  return new Promise((resolve) => {
    const audio = new Audio()
    const timer = setTimeout(resolve, WAIT_MS, {})
    const settle = () => {
      clearTimeout(timer)
      resolve(Number.isFinite(audio.duration) ? { duration: audio.duration } : {})
    }
    audio.preload = 'metadata'
    audio.onloadedmetadata = settle
    audio.onerror = settle
    audio.src = address
  })
}

type Facts = Pick<MediaItem, 'thumbnail' | 'duration'>

const FACTS: Record<MediaKind, (address: string, url: string) => Promise<Facts>> = {
  image: async (_address, url) => ({ thumbnail: url }),
  video: async (address) => (await readVideo(address)) ?? { thumbnail: null },
  audio: async (address) => ({ thumbnail: null, ...(await readAudio(address)) }),
}

/** Takes a finished result into the project's files and media. */
export async function addAIResultToMediaLibrary(
  project: Pick<OpenProject, 'path' | 'apply'>,
  result: string,
  kind: MediaKind,
  name = 'AI Result',
  signal?: AbortSignal,
): Promise<Pick<MediaItem, 'url' | 'path' | 'thumbnail' | 'duration'> & { mediaId: string }> {
  const address = await inThisPage(result)
  const { persistBlobToProjectPath } = await import('@/making/world/media')
  signal?.throwIfAborted()
  const kept = await persistBlobToProjectPath(project.path, address, kind)
  const { id, url, path } = kept ?? { id: generateId(`ai_${kind}`), url: address, path: address }
  if (!kept && globalThis.desktopApi)
    globalToast.warning(
      `„${shortened(name)}“ liegt nur im Speicher und ist nach dem Schließen weg: Es ließ sich nicht im Projekt speichern. Ist auf der Festplatte noch Platz?`,
    )
  const facts = await FACTS[kind](address, url)
  if (kept && address !== result) URL.revokeObjectURL(address)
  if (signal?.aborted) {
    // Whoever stops at the last moment finds nothing half-made either.
    if (kept) await globalThis.desktopApi?.assetAPI.remove(project.path, id, true).catch(() => {})
    signal.throwIfAborted()
  }
  const item: MediaItem = {
    id,
    name: shortened(name),
    type: kind,
    url,
    path,
    originalUrl: result,
    ...facts,
    source: 'ai-generated',
  }
  project.apply([{ type: 'ADD_MEDIA', payload: item }], { label: 'KI-Ergebnis' })
  console.log(
    `[AI] Auto-imported ${kind} to media library:`,
    item.name,
    kept ? '(persisted)' : '(only in memory)',
  )
  return { mediaId: id, url, path, ...facts }
}
