import { toLocalMediaUrl } from '@/common/media'
import type { MediaItem, TimelineClip } from '@/common/project'

type Source = Partial<Pick<TimelineClip, 'path' | 'url' | 'src' | 'title'>>
type Medium = Partial<Pick<MediaItem, 'path' | 'url' | 'name'>> | null | undefined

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

/** What is heard of a clip; of a film its sound alone, which is a hundredth of it. */
export async function loadAudioSource(clip: Source | null, media?: Medium): Promise<Blob> {
  const address = clipSourceAddress(clip, media)
  if (!address) throw new Error('Keine Audio-Quelle gefunden.')
  return read(address, 'Audio konnte nicht geladen werden.')
}
