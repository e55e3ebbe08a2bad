import { clamp, clamp01, numberOr } from '@/common/basics'
import { linearKeyframeValueAt, sampleKeyframesLinear, soundKeyframesAt } from '@/common/keyframes'
import type { AudioCrossfade, Keyframe, TimelineClip, TimelineTrack, TrackControls } from '@/common/project'
import { duckingAt, type SpeechSpan } from './ducking'
import { levelGain } from './trackMix'

/** What a clip's track does to its sound. */
interface TrackLevel {
  /** Linear gain of the track's level and fader. */
  gain: number
  /** Volume automation in percent over timeline seconds. */
  automation?: readonly { time: number; value: number }[]
  /** Where people speak on the timeline: music gives way there. */
  speech?: readonly SpeechSpan[]
  /** Of the track through which the sound passes then. */
  next?: TrackLevel
}

const UNITY: TrackLevel = { gain: 1 }

type LevelTrack = Pick<TimelineTrack, 'id' | 'gauge' | 'automationKeyframes'>

/** `soundTrack` is the one that `soundTrackOf` names. */
export const trackLevelOf = (
  track: LevelTrack,
  controls?: TrackControls | null,
  speech?: readonly SpeechSpan[],
  soundTrack?: LevelTrack,
): TrackLevel => ({
  gain: levelGain(track, controls),
  automation: track.automationKeyframes?.volume,
  speech,
  ...(soundTrack && { next: trackLevelOf(soundTrack, controls) }),
})

/** What a track and those behind it leave of a sound at a time of the timeline. */
function trackLevelAt({ gain, automation, next }: TrackLevel, time: number): number {
  const drawn = automation?.length ? Math.max(0, sampleKeyframesLinear(automation, time)) / 100 : 1
  return gain * drawn * (next ? trackLevelAt(next, time) : 1)
}

/** The part that is heard of a clip fading in, `position` 0 at the fade's start and 1 at its end. */
export function crossfadeCurve(position: number, type: string = 'constantPower'): number {
  const x = clamp01(position)
  if (type === 'constantPower') return Math.sin((x * Math.PI) / 2)
  if (type === 'sCurve') return x * x * (3 - 2 * x)
  return type === 'exponential' ? x * x : x
}

type SoundClip = Pick<
  TimelineClip,
  'start' | 'duration' | 'audio' | 'props' | 'keyframes' | 'crossfadeIn' | 'crossfadeOut'
> &
  Partial<Pick<TimelineClip, 'type'>>

/** Volume keyframes in percent over clip seconds, from either place where projects hold them. */
export function volumeKeyframesOf(clip: Pick<TimelineClip, 'audio' | 'keyframes'>): Keyframe<unknown>[] {
  const list = clip.keyframes?.volume?.length ? clip.keyframes.volume : (clip.audio?.volumeKeyframes ?? [])
  return list.length > 1 ? list.toSorted((a, b) => a.time - b.time) : list
}

/** The drawn volume of a clip, as loud at its loudest as wanted, or where it would be `full`: it keeps its shape. */
export function drawnAt(
  clip: Pick<TimelineClip, 'audio' | 'keyframes'>,
  volume: number,
  full?: number,
): Keyframe<number>[] {
  const drawn = volumeKeyframesOf(clip).map((keyframe) => ({
    ...keyframe,
    value: numberOr(keyframe.value, 100),
  }))
  const loudest = full || Math.max(0, ...drawn.map(({ value }) => value))
  return drawn.map(({ value, ...keyframe }) => {
    const level = loudest > 0 ? (value * volume) / loudest : volume
    return { ...keyframe, value: Math.round(level * 10) / 10 }
  })
}

const fadeInOf = (time: number, length: number) => (length > 0 ? clamp01(time / length) : 1)

/** What a crossfade leaves of a clip's sound. In a short clip two share its length, and each ends within it. */
function crossfadeAt(clip: SoundClip, time: number, fade: AudioCrossfade | null | undefined): number {
  if (!fade || !(fade.duration > 0)) return 1
  const both = (clip.crossfadeIn?.duration ?? 0) + (clip.crossfadeOut?.duration ?? 0)
  const length = fade.duration * Math.min(1, clip.duration / both)
  return crossfadeCurve(time / length, fade.type)
}

export function fadesAt(clip: Pick<SoundClip, 'duration' | 'audio'>, time: number): number {
  const { audio } = clip
  if (!(audio?.fadeIn || audio?.fadeOut)) return 1
  return Math.min(
    fadeInOf(time + numberOr(audio.fadeInCut, 0), numberOr(audio.fadeIn, 0)),
    fadeInOf(clip.duration - time + numberOr(audio.fadeOutCut, 0), numberOr(audio.fadeOut, 0)),
  )
}

function volumeAt(clip: SoundClip, time: number): number {
  const drawn = volumeKeyframesOf(clip)
  const volume = drawn.length ? soundKeyframesAt(drawn, time) : (clip.audio?.volume ?? clip.props?.volume)
  return Math.max(0, numberOr(volume, 100)) / 100
}

/** Decibels by which a clip that was levelled is louder than its volume says. */
export function levelledBy({ audio }: Pick<TimelineClip, 'audio'>): number {
  const { enabled, offsetDb } = audio?.effects?.autoLevel ?? {}
  return enabled ? numberOr(offsetDb) : 0
}

/** What a clip itself makes of its volume `time` seconds after its start. Its effects hear the sound this loud. */
export function clipVolumeAt(clip: SoundClip, time: number): number {
  if (clip.audio?.muted) return 0
  // The sounds of a composition go through the effects of its clips alone.
  const levelled = clip.type === 'precomp' ? 10 ** (levelledBy(clip) / 20) : 1
  const gain = (levelled * clamp(numberOr(clip.audio?.clipGain, 100), 0, 200)) / 100
  return volumeAt(clip, time) * fadesAt(clip, time) * gain
}

/** What neighbours, speech and the track make of it, behind the clip's effects. */
export function clipLevelAt(clip: SoundClip, time: number, track: TrackLevel = UNITY): number {
  const ducking = track.speech?.length ? duckingAt(clip.props, clip.start + time, track.speech) : 1
  return (
    crossfadeAt(clip, time, clip.crossfadeIn) *
    crossfadeAt(clip, clip.duration - time, clip.crossfadeOut) *
    ducking *
    trackLevelAt(track, clip.start + time)
  )
}

/** From -1 (left) to 1 (right). */
export function clipPanAt(clip: SoundClip, time: number): number {
  const list = clip.keyframes?.pan?.length ? clip.keyframes.pan : clip.audio?.panKeyframes
  const fixed = numberOr(clip.audio?.pan ?? clip.props?.pan, 0)
  const percent = linearKeyframeValueAt({ keyframes: { pan: list ?? [] } }, 'pan', time, fixed)
  return clamp(numberOr(percent, 0) / 100, -1, 1)
}
