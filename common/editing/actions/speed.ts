import {
  clipEnd,
  type EditorState,
  leadsFilm,
  type SpeedSettings,
  type SpeedTransition,
  type TimelineClip,
} from '@/common/project'
import { DEFAULT_SPEED, keepsCurve } from '@/common/speed'
import { clipTitle, labelled } from '../history/names'
import { propertyChangeLabel } from '../history/properties'
import { coverClips } from '../ops/find'
import { atSpeed } from '../ops/retime'
import { resizeClips } from '../ops/trim'
import { step } from '../reducer/definition'
import { clipStep, onAll } from './clipField'

interface SpeedChange {
  speed: SpeedSettings
  /** The edge that stays; of the film's pictures it is always the start. */
  keeps?: 'start' | 'end'
}

export function changeSpeed(
  state: EditorState,
  clipIds: readonly string[],
  { speed, keeps }: SpeedChange,
): EditorState {
  if (!speed) return state
  const ids = new Set(clipIds)
  const changed = state.tracks.reduce((next, track) => {
    const isOfFilm = leadsFilm(track)
    const change = (clip: TimelineClip) => {
      if (!ids.has(clip.id)) return clip
      const faster = keepsCurve(clip.speed, speed) ? { ...clip, speed } : atSpeed(clip, speed)
      return keeps === 'end' && !isOfFilm
        ? { ...faster, start: Math.max(0, clipEnd(clip) - faster.duration) }
        : faster
    }
    return resizeClips(next, track.id, change, isOfFilm)
  }, state)
  return coverClips(changed)
}

export const speedActions = {
  UPDATE_CLIP_SPEED: step(onAll(changeSpeed), ({ clipId, speed }, after, before) => {
    const change = propertyChangeLabel('speed', speed?.rate ?? 1)
    return change && labelled(change.label, clipTitle(clipId, after, before), change.value)
  }),
  UPDATE_SPEED_TRANSITION: clipStep((clip, { transition }: { transition: SpeedTransition | null }) => ({
    ...clip,
    speed: { ...DEFAULT_SPEED, ...clip.speed, transition },
  })),
}
