import {
  clipEnd,
  type EditorState,
  leadsFilm,
  type SpeedSettings,
  type SpeedTransition,
} from '@/common/project'
import { DEFAULT_SPEED, keepsCurve } from '@/common/speed'
import { clipTitle, labelled } from '../history/names'
import { propertyChangeLabel } from '../history/properties'
import { coverClips, findClip } from '../ops/find'
import { atSpeed } from '../ops/retime'
import { resized } from '../ops/trim'
import { step } from '../reducer/definition'
import { clipStep, type OfClip, onEach } from './clipField'

interface SpeedChange extends OfClip {
  speed: SpeedSettings
  /** The edge that stays; of the film's pictures it is always the start. */
  keeps?: 'start' | 'end'
}

export function changeSpeed(state: EditorState, { clipId, speed, keeps }: SpeedChange): EditorState {
  const found = findClip(state.tracks, clipId)
  if (!found || !speed) return state
  const { clip, track } = found
  const faster = keepsCurve(clip.speed, speed) ? { ...clip, speed } : atSpeed(clip, speed)
  const changed =
    keeps === 'end' && !leadsFilm(track)
      ? { ...faster, start: Math.max(0, clipEnd(clip) - faster.duration) }
      : faster
  return coverClips(resized(state, found, changed, leadsFilm(track)))
}

export const speedActions = {
  UPDATE_CLIP_SPEED: step(onEach(changeSpeed), ({ clipId, speed }, after, before) => {
    const change = propertyChangeLabel('speed', speed?.rate ?? 1)
    return change && labelled(change.label, clipTitle(clipId, after, before), change.value)
  }),
  UPDATE_SPEED_TRANSITION: clipStep((clip, { transition }: { transition: SpeedTransition | null }) => ({
    ...clip,
    speed: { ...DEFAULT_SPEED, ...clip.speed, transition },
  })),
}
