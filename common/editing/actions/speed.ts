import {
  type EditorState,
  isMainTrack,
  packClips,
  type SpeedSettings,
  type SpeedTransition,
  type TimelineClip,
} from '@/common/project'
import {
  DEFAULT_SPEED,
  playedSourceLength,
  sourceFractionAt,
  speedAdjustedDuration,
  speedTimeMapOf,
  timelineFractionAt,
} from '@/common/speed'
import { clipTitle, labelled } from '../history/names'
import { propertyChangeLabel } from '../history/properties'
import { changeAnimations } from '../ops/cut'
import { coverClips, findClip, updateClipById } from '../ops/find'
import { rearrange } from '../ops/ripple'
import { step } from '../reducer/definition'

const mapOf = (speed: SpeedSettings | undefined) =>
  speed?.mode === 'curve' && speed.curve ? speedTimeMapOf(speed.curve) : undefined

/** Keeps every keyframe at the picture that it was set on. */
function retime(clip: TimelineClip, speed: SpeedSettings, duration: number): TimelineClip {
  const old = clip.duration
  if (!(old > 0 && duration > 0) || old === duration) return clip
  const [from, to] = [mapOf(clip.speed), mapOf(speed)]
  const place = (time: number) => {
    const inSource = from ? sourceFractionAt(time / old, from) : time / old
    return (to ? timelineFractionAt(inSource, to) : inSource) * duration
  }
  return changeAnimations(clip, (list) => list.map((entry) => ({ ...entry, time: place(entry.time) })))
}

export function changeSpeed(
  state: EditorState,
  { clipId, speed }: { clipId: string; speed: SpeedSettings },
): EditorState {
  const found = findClip(state.tracks, clipId)
  if (!found || !speed) return state
  const { clip, track } = found
  const duration = speedAdjustedDuration(playedSourceLength(clip), speed)
  const changed = { ...retime(clip, speed, duration), speed, duration }
  const clips = track.clips.map((other) => (other === clip ? changed : other))
  return coverClips(rearrange(state, track.id, isMainTrack(track) ? packClips(clips) : clips))
}

export const speedActions = {
  UPDATE_CLIP_SPEED: step(changeSpeed, ({ clipId, speed }, after, before) => {
    const change = propertyChangeLabel('speed', speed?.rate ?? 1)
    return change && labelled(change.label, clipTitle(clipId, after, before), change.value)
  }),
  UPDATE_SPEED_TRANSITION: step(
    (state, { clipId, transition }: { clipId: string; transition: SpeedTransition | null }) =>
      updateClipById(state, clipId, (clip) => ({
        ...clip,
        speed: { ...DEFAULT_SPEED, ...clip.speed, transition },
      })),
  ),
}
