import { type EditorAction, withoutFollowers } from '@/common/editing'
import {
  clipEnd,
  isMainTrack,
  type LinkedPair,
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
  return {
    type: 'TRIM_CLIP_FULL',
    payload: {
      clipId: clip.id,
      newStart: start,
      newDuration: clip.duration,
      newInPoint: source.in,
      newOutPoint: source.out,
    },
  }
}

const opacityKey = (clip: TimelineClip, time: number, value: number, fps: number): EditorAction => ({
  type: 'ADD_KEYFRAME',
  payload: { clipId: clip.id, property: 'opacity', keyframe: { time, value, easing: 'linear' }, fps },
})

/** Of two pictures the one in front fades, two sounds fade into each other. */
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
  const { clip } = after.layer < before.layer ? after : before
  return clip === after.clip
    ? [opacityKey(clip, 0, 0, fps), opacityKey(clip, overlap, 100, fps)]
    : [opacityKey(clip, clip.duration - overlap, 100, fps), opacityKey(clip, clip.duration, 0, fps)]
}

/** Lays the selected clips one after another in time order, from the first one on. */
export function sequenceActions(
  tracks: readonly TimelineTrack[],
  clipIds: readonly string[],
  { overlap, addTransition }: SequenceSettings,
  fps: number,
  pairs: readonly LinkedPair[] = [],
): EditorAction[] {
  const chosen = tracks.flatMap((track) => track.clips.filter((clip) => clipIds.includes(clip.id)))
  const leads = new Set(withoutFollowers(chosen, pairs))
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
  return [...placed.slice(1).map(place), ...fades]
}
