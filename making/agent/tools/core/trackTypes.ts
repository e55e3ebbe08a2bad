import type { ClipType, TimelineClip, TimelineTrack, TrackType } from '@/common/project'

/** Which clips a track takes. */
const CLIP_TYPES_BY_TRACK_TYPE: Readonly<Record<string, readonly string[]>> = {
  video: ['video', 'image', 'sticker', 'shape', 'solid', 'precomp'],
  audio: ['audio'],
  text: ['text', 'caption'],
  caption: ['text', 'caption'],
  submix: ['audio'],
}

export function clipFitsTrack(trackType: string, clipType: string): boolean {
  const types = CLIP_TYPES_BY_TRACK_TYPE[trackType.toLowerCase()]
  return !types || types.includes(clipType.toLowerCase())
}

/** The kind of track that is made for a clip. */
export const trackTypeForClip = (clipType: ClipType | string): TrackType =>
  clipType === 'text' || clipType === 'caption' ? 'text' : clipType === 'audio' ? 'audio' : 'video'

/** How many tracks at the top want to stay there. */
export function topTrackCount({ tracks }: { tracks: readonly TimelineTrack[] }): number {
  const first = tracks.findIndex((track) => !track.onTop)
  return first < 0 ? tracks.length : first
}

/** Touching clips do not overlap. */
export const overlappingClip = (
  { clips }: TimelineTrack,
  { start, duration }: Pick<TimelineClip, 'start' | 'duration'>,
) => clips.find((clip) => start < clip.start + clip.duration && start + duration > clip.start)

export const newTrack = (id: string, name: string, type: TrackType): TimelineTrack => ({
  id,
  name,
  type,
  clips: [],
  muted: false,
  locked: false,
  hidden: false,
})
