import {
  clipEnd,
  type EditorState,
  leadsFilm,
  type SpeedSettings,
  type SpeedTransition,
  type TimelineTrack,
} from '@/common/project'
import { DEFAULT_SPEED, keepsLength } from '@/common/speed'
import { clipTitle, labelled } from '../history/names'
import { propertyChangeLabel } from '../history/properties'
import { coverClips, findClip, mapAllClips } from '../ops/find'
import { soundsOfAll } from '../ops/links'
import { atSpeed } from '../ops/retime'
import { rippleTrack } from '../ops/ripple'
import { step } from '../reducer/definition'
import { clipStep, onAll } from './clipField'

interface SpeedChange {
  speed: SpeedSettings
  /** The edge that stays; of the film's pictures it is always the start. */
  keeps?: 'start' | 'end'
}

export function changeSpeed(state: EditorState, clipIds: readonly string[], { speed, keeps }: SpeedChange) {
  if (!speed) return state
  // These follow their pictures, also where a recorder's clock differs.
  const led = soundsOfAll(state, new Set(clipIds))
  const changed = new Map(
    clipIds.flatMap((id) => {
      const found = findClip(state.tracks, id)
      if (!found || led.has(id)) return []
      const { clip, track } = found
      const faster = keepsLength(clip.speed, speed) ? { ...clip, speed } : atSpeed(clip, speed)
      const isLate = keeps === 'end' && !leadsFilm(track)
      return [[clip, isLate ? { ...faster, start: Math.max(0, clipEnd(clip) - faster.duration) } : faster]]
    }),
  )
  const lengthsOf = ({ clips }: TimelineTrack) =>
    clips.map((clip) => ({ from: clipEnd(clip), by: (changed.get(clip) ?? clip).duration - clip.duration }))
  const placed = mapAllClips(state, (clip) => changed.get(clip) ?? clip)
  return coverClips(
    state.tracks
      .filter(leadsFilm)
      .reduce((next, track) => rippleTrack(next, track.id, ...lengthsOf(track)), placed),
  )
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
