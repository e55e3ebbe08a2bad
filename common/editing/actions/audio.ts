/*
 * Holds the reducer actions for what is heard: clip gain, fades and volume points, crossfades
 * between two clips, ducking, track and master volume, and the automation curves of a track. The
 * helpers take the state, a clip or a list of points and return a changed copy, or the very same
 * object where there is nothing to change. A crossfade is stored twice, on both clips with the
 * partner's id, so adding one writes the two sides and removing one has to find out which sides
 * belong together. The table at the end ties the helpers to their action types.
 */
import { clipAudioOf } from '@/common/audio'
import type { AudioCrossfade, ClipAudio, EditorState, LoudnessTarget, TimelineClip } from '@/common/project'
import { type Ducking, loweringUnder, spokenFor } from '../ops/ducking'
import { findClip, mapTrackClips, updateClipById, updateTrack, withPart } from '../ops/find'
import { byTime, keyframeIndexOf, keyframesOf, withKeyframes } from '../ops/keyframes'
import { looking, merging, step } from '../reducer/definition'
import { clipStep, onClip, putting } from './clipField'
import { keepingKeyframes } from './keyframes'
import { setControl } from './tracks'

/**
 * The point is named by index or by keyframeId. New values may come flat or inside updates, and
 * those inside updates win.
 */
interface AudioKeyframeChange {
  property: string
  index?: number
  keyframeId?: string
  time?: number
  value?: number
  updates?: { time?: number; value?: number }
}

/** A point that is dragged stops at its neighbours, so that its index means the same one all the way. */
function moveAudioKeyframe(clip: TimelineClip, payload: AudioKeyframeChange): TimelineClip {
  const { property, index: keyframeIndex, keyframeId } = payload
  const list = keyframesOf(clip, property)
  const index = keyframeIndexOf(list, { keyframeIndex, keyframeId })
  const old = list[index]
  // An index outside the list, -1 included, reads undefined here, and the clip is returned before
  // `with` could throw on it.
  if (!old) return clip
  const wanted = payload.updates?.time ?? payload.time ?? old.time
  // Times count from the start of the clip. With points at 1, 3 and 5, dragging the middle one to
  // 6 gives min(5, max(1, 6)) = 5. The first point is held at 0 and the last at the clip's
  // duration.
  const time = Math.min(list[index + 1]?.time ?? clip.duration, Math.max(list[index - 1]?.time ?? 0, wanted))
  const value = payload.updates?.value ?? payload.value ?? old.value
  return withKeyframes(clip, property, list.with(index, { ...old, time, value }))
}

type AddCrossfade = { clipId1: string; clipId2: string } & Omit<AudioCrossfade, 'linkedClipId'>

/**
 * The first id gets the fade at its end, the second at its beginning. Both clips must exist, or
 * one side would name a partner that is not there.
 */
function addCrossfade(state: EditorState, { clipId1, clipId2, ...fade }: AddCrossfade): EditorState {
  if (!findClip(state.tracks, clipId1) || !findClip(state.tracks, clipId2)) return state
  const out = updateClipById(state, clipId1, { crossfadeOut: { ...fade, linkedClipId: clipId2 } })
  // Builds on the result of the first update; starting from the old state would lose the first
  // side.
  return updateClipById(out, clipId2, { crossfadeIn: { ...fade, linkedClipId: clipId1 } })
}

const OTHER_SIDE = { crossfadeIn: 'crossfadeOut', crossfadeOut: 'crossfadeIn' } as const

/**
 * Takes away the crossfade that a clip shares with one neighbour. Without the neighbour's name the caller
 * clears both clips one after the other: then the side whose partner is already free is meant.
 */
function removeCrossfade(
  state: EditorState,
  { clipId, linkedClipId }: { clipId: string; linkedClipId?: string },
): EditorState {
  const clip = findClip(state.tracks, clipId)?.clip
  if (!clip) return state
  const sides = (['crossfadeIn', 'crossfadeOut'] as const).filter((side) => clip[side])
  // A side is loose when its partner is gone, or when the partner's opposite side does not point
  // back to this clip.
  const isLoose = (side: 'crossfadeIn' | 'crossfadeOut') =>
    findClip(state.tracks, clip[side]?.linkedClipId)?.clip[OTHER_SIDE[side]]?.linkedClipId !== clipId
  const loose = sides.filter(isLoose)
  // An empty list is truthy, so a named neighbour without a shared fade changes nothing, and does
  // not fall through to clearing the other sides.
  const shared = linkedClipId && sides.filter((side) => clip[side]!.linkedClipId === linkedClipId)
  // Say A fades into B and B into C. The call for A finds nothing loose and clears A. The call for
  // B then finds its crossfadeIn loose, and the fade into C survives.
  const meant = shared || (loose.length > 0 ? loose : sides)
  if (!meant.length) return state
  const cleared = updateClipById(state, clipId, Object.fromEntries(meant.map((side) => [side, null])))
  // The same step runs for the partner with the ids swapped. It ends by itself, since the third
  // call finds no side left that names the other clip.
  return linkedClipId ? removeCrossfade(cleared, { clipId: linkedClipId, linkedClipId: clipId }) : cleared
}

type Point = { time: number; value: number }

/** Changes the points of a curve that is drawn on a track. */
const onAutomation =
  <More>(change: (points: Point[], payload: More) => Point[]) =>
  (state: EditorState, payload: { trackId: string; param: string } & More) =>
    updateTrack(state, payload.trackId, (track) => {
      const points = track.automationKeyframes?.[payload.param] ?? []
      const next = change(points, payload)
      // Moving or deleting with an index that is not in the list returns the same array, and the
      // track is then left as it is.
      if (next === points) return track
      // Sorting comes after the change, so a point moved past its neighbour gets another index,
      // unlike the points of a clip, which stop there.
      return withPart(track, 'automationKeyframes', { [payload.param]: next.toSorted(byTime) })
    })

/** A new fade ends within its clip, which would else never be as loud as it is set. */
function withWholeFades({ audio: before, duration }: TimelineClip, audio: ClipAudio): ClipAudio {
  // Only a fade that this update changes is shortened: 5 seconds on a clip of 2 become 2. An older
  // one that is too long stays, and so does a side with its Cut flag set. The two fades are not
  // weighed against each other.
  const sides = (['fadeIn', 'fadeOut'] as const).filter(
    (side) => audio[side] !== before?.[side] && Number(audio[side]) > duration && !audio[`${side}Cut`],
  )
  return sides.length > 0 ? { ...audio, ...Object.fromEntries(sides.map((side) => [side, duration])) } : audio
}

export const audioActions = {
  UPDATE_CLIP_AUDIO: merging(
    onClip((clip, { audio }: { audio: ClipAudio }) => ({ ...clip, audio: withWholeFades(clip, audio) })),
    'Audio',
  ),
  SET_CLIP_GAIN: clipStep(
    (clip, { gain: clipGain }: { gain: number }) => ({ ...clip, audio: { ...clipAudioOf(clip), clipGain } }),
    'Pegel',
  ),
  UPDATE_AUDIO_KEYFRAME: merging(onClip(moveAudioKeyframe), 'Audio-Keyframe'),
  DELETE_AUDIO_KEYFRAME: clipStep(
    (clip, { property, index }: { property: string; index: number }) =>
      keepingKeyframes(clip, property, (_, i) => i !== index),
    'Audio-Keyframe entfernen',
  ),
  SET_ESSENTIAL_SOUND_TYPE: step(putting('essentialSoundType', 'soundType'), 'Essential Sound'),

  ADD_AUDIO_CROSSFADE: step(addCrossfade, 'Audio-Blende'),
  UPDATE_AUDIO_CROSSFADE: merging(
    (state, { clipId, ...fades }: { clipId: string } & Pick<TimelineClip, 'crossfadeIn' | 'crossfadeOut'>) =>
      updateClipById(state, clipId, fades),
    'Audio-Blende',
  ),
  REMOVE_AUDIO_CROSSFADE: step(removeCrossfade, 'Audio-Blende entfernen'),

  APPLY_AUDIO_DUCKING: step((state, { musicTrackId, ...lowUnder }: Ducking & { musicTrackId: string }) => {
    const spoken = spokenFor(state, lowUnder)
    if (spoken.length === 0) return state
    const lower = loweringUnder(spoken, lowUnder)
    // The music track may hold spoken clips itself, and these keep their level. They are compared
    // by identity, so they must come from this same state.
    return mapTrackClips(state, musicTrackId, (clip) => (spoken.includes(clip) ? clip : lower(clip)))
  }, 'Audio-Ducking'),
  SET_TRACK_VOLUME: merging((state, { trackId, volume }: { trackId: string; volume: number }) =>
    setControl(state, trackId, { volume }),
  ),
  SET_MASTER_VOLUME: merging((state, volume: unknown) =>
    typeof volume === 'number' ? { ...state, masterVolume: volume } : state,
  ),
  SET_LOUDNESS_TARGET: step((state, target: Partial<LoudnessTarget>) =>
    withPart(state, 'loudnessTarget', target),
  ),

  TOGGLE_AUTOMATION_LANE: looking((state, { trackId, param }: { trackId: string; param: string }) => {
    const lanes = state.trackControls[trackId]?.automationLanes ?? []
    // If nothing was filtered out, the lane was not shown and is appended; otherwise the shorter
    // list is the result, and the lane is hidden.
    const rest = lanes.filter((lane) => lane.param !== param)
    return setControl(state, trackId, {
      automationLanes: rest.length === lanes.length ? [...lanes, { param }] : rest,
    })
  }, 'Automation zeigen'),
  ADD_AUTOMATION_KEYFRAME: step(
    onAutomation((points, { time, value }: Point) => [...points, { time, value }]),
  ),
  MOVE_AUTOMATION_KEYFRAME: step(
    onAutomation((points, { index, time, value }: { index: number } & Point) =>
      index in points ? points.with(index, { time, value }) : points,
    ),
  ),
  DELETE_AUTOMATION_KEYFRAME: step(
    onAutomation((points, { index }: { index: number }) =>
      index in points ? points.toSpliced(index, 1) : points,
    ),
  ),
}
