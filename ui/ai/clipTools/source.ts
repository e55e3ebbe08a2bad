import { filePathOf, toLocalMediaUrl } from '@/common/media'
import type { MediaItem, TimelineClip } from '@/common/project'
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

const UNREADABLE = 'Audio konnte nicht geladen werden.'
const SOUND = { sampleRate: 44_100, channels: 2 }

/** A film's sound alone, from its first moment on: a small part of the file. */
async function soundOfFilm(filePath: string, duration: number): Promise<Blob> {
  const { ffmpegEncodeAPI, fs } = desktop()
  const span = { filePath, startTime: 0, sourceIn: 0, duration }
  const cut = await ffmpegEncodeAPI.extractTimelineAudio([span], SOUND)
  if (!cut.success) throw new Error(cut.error || UNREADABLE)
  try {
    return await read(toLocalMediaUrl(cut.path)!, UNREADABLE)
  } finally {
    await fs.deleteTemp(cut.path).catch(() => {})
  }
}

/** What is heard of a clip. */
export async function loadAudioSource(clip: Source | null, media?: Medium): Promise<Blob> {
  const address = clipSourceAddress(clip, media)
  if (!address) throw new Error('Keine Audio-Quelle gefunden.')
  const path = filePathOf(address)
  const isFilm = typeByName(path)?.startsWith('video/') && path !== address
  if (isFilm && media?.duration) return soundOfFilm(path, media.duration)
  return read(address, UNREADABLE)
}
