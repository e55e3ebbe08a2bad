import { actionWith, type EditorAction, nearestFree, withoutFollowers } from '@/common/editing'
import {
  clipEnd,
  clipIs,
  findClip,
  findCutPoints,
  isMainTrack,
  type Keyframe,
  type LinkedPair,
  nextTrack,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { sourceStretch } from '../gestures/source'

export interface SequenceSettings {
  /** Seconds. */
  overlap: number
  addTransition: boolean
}

interface Placed {
  clip: TimelineClip
  /** Smaller lies further in front. */
  layer: number
  start: number
}

const place = ({ clip, start }: Placed): EditorAction => {
  const source = sourceStretch(clip)
  return actionWith('TRIM_CLIP_FULL', {
    clipId: clip.id,
    newStart: start,
    newDuration: clip.duration,
    newInPoint: source.in,
    newOutPoint: source.out,
  })
}

/** Clips whose new place is taken change to tracks in front of their own, so that they cover nothing. */
function liftActions(tracks: readonly TimelineTrack[], placed: readonly Placed[]): EditorAction[] {
  const added: { track: TimelineTrack; layer: number; end: number }[] = []
  // From below, since each new track moves those below it on.
  return placed
    .toSorted((a, b) => b.layer - a.layer || a.start - b.start)
    .map(({ clip, layer, start }) => {
      const free = added.find((row) => row.layer === layer && row.end <= start)
      const end = start + clip.duration
      const ids = { clipId: clip.id, newStart: start }
      if (free) {
        free.end = end
        return { type: 'MOVE_CLIP_BETWEEN_TRACKS', payload: { ...ids, targetTrackId: free.track.id } }
      }
      const others = [...tracks, ...added.map(({ track }) => track)]
      const track = nextTrack(others, tracks[layer]!.type)
      added.push({ track, layer, end })
      return actionWith('INSERT_TRACK_AND_MOVE_CLIP', { ...ids, newTrack: track, insertIndex: layer })
    })
}

const opacityKey = (clip: TimelineClip, time: number, value: number, fps: number): EditorAction =>
  actionWith('ADD_KEYFRAME', {
    clipId: clip.id,
    property: 'opacity',
    keyframe: { time, value, easing: 'linear' },
    fps,
  })

/** The opacity of a clip while it doesn't fade. */
function wholeOpacity({ keyframes, props }: TimelineClip): number {
  const drawn = keyframes?.opacity?.map(({ value }) => Number(value)) ?? []
  return drawn.length ? Math.max(...drawn) : Number(props?.opacity ?? 100)
}

/** Titles and shapes leave free what is behind them. */
const hidesOthers = (clip: TimelineClip) => clipIs(clip, 'fitted') || clip.type === 'solid'

/** Of two pictures the one in front fades, and the other too where it would be seen at once; sounds fade into each other. */
function fade(before: Placed, after: Placed, overlap: number, fps: number): EditorAction[] {
  if (before.clip.type === 'audio' || after.clip.type === 'audio') {
    if (before.clip.type !== after.clip.type) return []
    const payload = {
      clipId1: before.clip.id,
      clipId2: after.clip.id,
      duration: overlap,
      type: 'constantPower' as const,
    }
    return [{ type: 'ADD_AUDIO_CROSSFADE', payload }]
  }
  const front = after.layer < before.layer ? after : before
  return [before, after]
    .filter((one) => one === front || !hidesOthers(front.clip))
    .flatMap(({ clip }) => {
      const whole = wholeOpacity(clip)
      return clip === after.clip
        ? [opacityKey(clip, 0, 0, fps), opacityKey(clip, overlap, whole, fps)]
        : [opacityKey(clip, clip.duration - overlap, whole, fps), opacityKey(clip, clip.duration, 0, fps)]
    })
}

/** Takes away what an earlier sequence has laid where clips overlapped: they lie otherwise now. */
function withoutOldFades(selected: readonly TimelineClip[], fps: number): EditorAction[] {
  const isAt = (time: number) => (keyframe: Keyframe) => Math.abs(keyframe.time - time) < 1 / fps
  return selected.flatMap((clip, i): EditorAction[] => {
    const [before, after] = [selected[i - 1], selected[i + 1]]
    const list = clip.keyframes?.opacity ?? []
    const fadeBetween = (gone: number, whole: number) => {
      const ends = [list.find(isAt(gone)), list.find(isAt(whole))]
      return ends[0]?.value === 0 && ends[1] ? ends : []
    }
    const fades = [
      ...(before && clipEnd(before) > clip.start ? fadeBetween(0, clipEnd(before) - clip.start) : []),
      ...(after && clipEnd(clip) > after.start ? fadeBetween(clip.duration, after.start - clip.start) : []),
    ]
    const keyframes = list.filter((keyframe) => !fades.includes(keyframe))
    const payload = { clipId: clip.id, property: 'opacity', keyframes }
    return fades.length > 0 ? [{ type: 'SET_KEYFRAMES', payload }] : []
  })
}

/** Clips of the main track follow one another already: there an overlap is a transition on their cuts. */
function cutFades(
  tracks: readonly TimelineTrack[],
  clipIds: readonly string[],
  { overlap, addTransition }: SequenceSettings,
): EditorAction[] {
  if (!addTransition || !(overlap > 0)) return []
  // Each side of a cut plays its half.
  const transition = { type: 'crossfade', name: 'Kreuzblende', duration: overlap / 2 }
  return findCutPoints(tracks.filter((track) => isMainTrack(track) && !track.locked))
    .filter(({ fromClipId, toClipId }) => clipIds.includes(fromClipId) && clipIds.includes(toClipId))
    .map(({ fromClipId, toClipId }) =>
      actionWith('ADD_TRANSITION', { clipAId: fromClipId, clipBId: toClipId, transition }),
    )
}

/** Lays the selected clips one after another in time order, from the first one on. */
export function sequenceActions(
  tracks: readonly TimelineTrack[],
  clipIds: readonly string[],
  settings: SequenceSettings,
  fps: number,
  pairs: readonly LinkedPair[] = [],
): EditorAction[] {
  const { overlap, addTransition } = settings
  const chosen = tracks.flatMap((track) => track.clips.filter((clip) => clipIds.includes(clip.id)))
  // The main track places its pictures itself, and so the sounds that are linked to them.
  const isPlaced = ({ id }: TimelineClip) =>
    pairs.some(({ videoClipId, audioClipId }) => {
      const picture = audioClipId === id ? findClip([...tracks], videoClipId) : undefined
      return picture !== undefined && isMainTrack(picture.track)
    })
  const leads = new Set(withoutFollowers(chosen, pairs).filter((clip) => !clip.locked && !isPlaced(clip)))
  const selected = tracks
    .flatMap((track, layer) =>
      track.locked || isMainTrack(track)
        ? []
        : track.clips.filter((clip) => leads.has(clip)).map((clip) => ({ clip, layer })),
    )
    .sort((a, b) => a.clip.start - b.clip.start)
  const placed: Placed[] = []
  for (const { clip, layer } of selected) {
    const before = placed.at(-1)
    const shared = before ? Math.min(overlap, before.clip.duration, clip.duration) : 0
    const start = before ? Math.max(0, before.start + before.clip.duration - shared) : clip.start
    placed.push({ clip, layer, start })
  }
  const fades = placed.slice(1).flatMap((after, index) => {
    const before = placed[index]!
    const shared = clipEnd({ ...before.clip, start: before.start }) - after.start
    return addTransition && shared > 0.001 ? fade(before, after, shared, fps) : []
  })
  const isTaken = ({ clip, layer, start }: Placed) => {
    const others = tracks[layer]!.clips.filter((other) => !leads.has(other))
    return nearestFree(others, clip.duration, start) !== start
  }
  const moved = placed.slice(1)
  const lifted = new Set(moved.filter(isTaken))
  return [
    ...withoutOldFades(
      selected.map(({ clip }) => clip),
      fps,
    ),
    ...moved.filter((entry) => !lifted.has(entry)).map(place),
    ...liftActions(tracks, [...lifted]),
    ...fades,
    ...cutFades(tracks, clipIds, settings),
  ]
}
