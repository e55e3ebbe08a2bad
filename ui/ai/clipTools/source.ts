import { base64Of, filePathOf, toLocalMediaUrl } from '@/common/media'
import type { MediaItem, TimelineClip } from '@/common/project'
import { clipWindow } from '@/common/timeline'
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

/** The part of a film that a clip shows, for models: the whole one may be hours long. `from` is its first second. */
export async function loadShownPart(clip: TimelineClip, media: MediaItem | null) {
  const address = clipSourceAddress(clip, media)
  const path = filePathOf(address)
  const part = clipWindow(clip, media?.duration)
  if (!part || path === address) {
    const file = await loadClipSourceFile(clip, media)
    return { base64: await base64Of(file), mimeType: file.type, from: 0 }
  }
  const cut = await desktop().ffmpegEncodeAPI.extractVideoClip(path, {
    startS: part.start,
    endS: part.end,
    inline: true,
  })
  if (!cut.success || !cut.base64) throw new Error('Der Ausschnitt dieses Clips konnte nicht gelesen werden.')
  return { base64: cut.base64, mimeType: cut.mimeType ?? 'video/mp4', from: part.start }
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
