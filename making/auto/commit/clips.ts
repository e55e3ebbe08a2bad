import { trackGain } from '@/common/audio'
import { clipText, generateId, pick } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import {
  clipEnd,
  type EditorState,
  emptyTrack,
  isOpenTrack,
  type TimelineClip,
  type TrackType,
} from '@/common/project'

/** Starts and lengths are rounded apart from each other: that much two neighbours may lie on one another. */
const ROUNDING_S = 0.002
const TINY_S = 0.000001
/** A clip that much shorter than its place isn't slowed down. */
const HARDLY_S = 0.1

export const mediumName = (text?: string | null) => clipText(text, 48) || 'Clip'
export const clipTitle = (text?: string | null) => clipText(text, 32) || 'Clip'

interface Placed {
  type: 'video' | 'image' | 'audio'
  file: { mediaId: string; url: string; path: string; thumbnail?: string | null }
  title: string
  start: number
  duration: number
  /** Length of the whole file. */
  sourceSeconds: number
  volume: number
  runId: string
  /** Models round the sizes of their pictures: without it, thin bars are left. */
  fills?: boolean
}

/** A clip as the timeline has them; its name is its own in every run. */
export function placedClip({
  type,
  file,
  title,
  start,
  duration,
  sourceSeconds,
  volume,
  runId,
  fills = false,
}: Placed): TimelineClip {
  const isSlowed = type === 'video' && duration - sourceSeconds > HARDLY_S
  const played = isSlowed ? sourceSeconds : duration
  return {
    id: generateId(`${type}_clip`),
    runId,
    ...pick(file, ['mediaId', 'url', 'path']),
    title,
    type,
    start,
    duration,
    ...(type !== 'audio' && { thumbnail: file.thumbnail ?? null }),
    inPoint: 0,
    outPoint: played,
    originalDuration: sourceSeconds,
    ...(isSlowed && { speed: { mode: 'standard', rate: played / duration } }),
    props:
      type === 'audio'
        ? { volume }
        : { opacity: 100, scale: 100, volume, ...(fills && { fitMode: 'cover' }) },
  }
}

/** Neighbours that only rounding has laid onto each other lie side by side; any other overlap ends the run. */
export function inRow(clips: readonly TimelineClip[], track: string): TimelineClip[] {
  const row: TimelineClip[] = []
  for (const clip of clips) {
    const last = row.at(-1)
    const over = last ? clipEnd(last) - clip.start : 0
    if (last && over > ROUNDING_S + TINY_S)
      throw new Error(
        `[autovideo] ${track}: clip ${clip.id} starts at ${clip.start.toFixed(3)}s, inside ${last.id} which ends at ${clipEnd(last).toFixed(3)}s. The reducer would silently relocate it to the end of the track.`,
      )
    if (last && over > TINY_S) {
      const duration = last.duration - over
      row[row.length - 1] = { ...last, duration, ...(last.outPoint && { outPoint: last.outPoint - over }) }
    }
    row.push(clip)
  }
  return row
}

interface Target {
  type: TrackType
  name: string
  position: number
  /** Never takes a track that is there. */
  isNew?: boolean
  /** Tracks from this place on lie behind what it is to cover. */
  before?: number
}

/** Lays clips on an empty track of the project, or on one of their own. */
export function onTrack(
  { tracks, trackControls }: Pick<EditorState, 'tracks' | 'trackControls'>,
  clips: readonly TimelineClip[],
  { type, name, position, isNew, before }: Target,
): { trackId: string; actions: EditorAction[]; added: boolean } {
  const free =
    !isNew &&
    tracks
      .slice(0, before)
      .find(
        (track) =>
          track.type === type &&
          isOpenTrack(track) &&
          !track.muted &&
          trackGain(trackControls, track.id) === 1 &&
          !track.isMainAudioTrack &&
          track.clips.length === 0,
      )
  const track = free || emptyTrack({ id: generateId(`track_${type}`), name, type })
  const adding = clips.map((clip) => actionWith('ADD_CLIP_TO_TRACK', { trackId: track.id, clip }))
  return {
    trackId: track.id,
    actions: free ? adding : [actionWith('ADD_TRACK', { track, position }), ...adding],
    added: !free,
  }
}
