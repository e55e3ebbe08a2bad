import { filePathOf, toLocalMediaUrl } from '@/common/media'
import type { MediaItem, TimelineClip } from '@/common/project'
import { sourceStretchOf } from '@/common/timeline'
import { desktop } from '@/host/bridge'

type Source = Partial<Pick<TimelineClip, 'path' | 'url' | 'src' | 'title'>>
type Medium = Partial<Pick<MediaItem, 'path' | 'url' | 'name' | 'duration'>> | null | undefined

const TYPES: Readonly<Record<string, string>> = {
  wav: 'audio/wav',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  flac: 'audio/flac',
  ogg: 'audio/ogg',
  opus: 'audio/ogg',
  mp4: 'video/mp4',
  m4v: 'video/mp4',
  mov: 'video/quicktime',
  webm: 'video/webm',
  mkv: 'video/x-matroska',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
}

const extensionOf = (name: string) => /\.(\w+)$/.exec(name)?.[1]?.toLowerCase() ?? ''
/** A file is what its name says; labels of servers are often wrong. */
export const typeByName = (name: string): string | undefined => TYPES[extensionOf(name)]

export const clipSourceAddress = (clip: Source | null, media?: Medium): string | null =>
  toLocalMediaUrl(media?.path || clip?.path) ?? media?.url ?? clip?.url ?? clip?.src ?? null

async function read(address: string, failure: string): Promise<Blob> {
  const response = await fetch(address).catch(() => null)
  if (!response?.ok) throw new Error(failure)
  const type = typeByName(decodeURIComponent(address)) ?? response.headers.get('content-type')
  return new Blob([await response.arrayBuffer()], { type: type || 'application/octet-stream' })
}

/** The file behind a clip, under the name that people gave it. */
export async function loadClipSourceFile(clip: Source | null, media?: Medium): Promise<File> {
  const address = clipSourceAddress(clip, media)
  if (!address) throw new Error('Dieser Clip hat keine Quelldatei.')
  const blob = await read(address, 'Quelldatei konnte nicht geladen werden.')
  return new File([blob], media?.name || clip?.title || 'media', { type: blob.type })
}

const WHOLE_WITHIN_S = 0.5

/** The stretch that a clip plays, and so many seconds around it, when that is only a part of a file on this computer. */
function partOf(clip: TimelineClip, media: MediaItem | null, around = 0) {
  const part = sourceStretchOf(clip, media ?? undefined)
  if (!part) return null
  const length = media?.duration ?? 0
  const start = Math.max(0, part.start - around)
  const end = Math.min(part.end + around, length || Infinity)
  const isWhole = start < WHOLE_WITHIN_S && length > 0 && end > length - WHOLE_WITHIN_S
  return isWhole ? null : { path: part.path, start, end }
}

async function readTemp(path: string, failure: string): Promise<Blob> {
  try {
    return await read(toLocalMediaUrl(path)!, failure)
  } finally {
    await desktop()
      .fs.deleteTemp(path)
      .catch(() => {})
  }
}

const NO_PART = 'Der Ausschnitt dieses Clips konnte nicht gelesen werden.'

/**
 * What a clip shows of its film, for services: the whole one may be hours long, and each second costs. `from` is its
 * first second.
 */
export async function loadShownPart(clip: TimelineClip, media: MediaItem | null) {
  const part = partOf(clip, media)
  if (!part) return { file: await loadClipSourceFile(clip, media), from: 0 }
  const { path, start: startS, end: endS } = part
  const cut = await desktop().ffmpegEncodeAPI.extractVideoClip(path, { startS, endS, keepAudio: true })
  if (!cut.success || !cut.path) throw new Error(NO_PART)
  const film = await readTemp(cut.path, NO_PART)
  return { file: new File([film], media?.name || clip.title || 'media', { type: 'video/mp4' }), from: startS }
}

const UNREADABLE = 'Audio konnte nicht geladen werden.'
const SOUND = { sampleRate: 44_100, channels: 2 }

/** The sound alone of a stretch of a file: a small part of it. */
async function soundOf(filePath: string, sourceIn: number, duration: number): Promise<Blob> {
  const span = { filePath, startTime: 0, sourceIn, duration }
  const cut = await desktop().ffmpegEncodeAPI.extractTimelineAudio([span], SOUND)
  if (!cut.success) throw new Error(cut.error || UNREADABLE)
  return readTemp(cut.path, UNREADABLE)
}

/** The sound of a clip's whole source. */
export async function loadAudioSource(clip: Source | null, media?: Medium): Promise<Blob> {
  const address = clipSourceAddress(clip, media)
  if (!address) throw new Error('Keine Audio-Quelle gefunden.')
  const path = filePathOf(address)
  const isFilm = typeByName(path)?.startsWith('video/') && path !== address
  if (isFilm && media?.duration) return soundOf(path, 0, media.duration)
  return read(address, UNREADABLE)
}

/**
 * What is heard of a clip, for services that are paid by length. `from` is its first second, `to` its last unless that
 * is the whole recording.
 */
export async function loadHeardPart(clip: TimelineClip, media: MediaItem | null, around?: number) {
  const part = partOf(clip, media, around)
  if (!part) return { recording: await loadAudioSource(clip, media), from: 0 }
  const { path, start, end } = part
  return { recording: await soundOf(path, start, end - start), from: start, to: end }
}
