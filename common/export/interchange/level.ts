import { clipLevelAt, clipPanAt, clipVolumeAt, speechSpansOf, type trackLevelOf } from '@/common/audio'
import { numberOr } from '@/common/basics'
import type { TimelineClip } from '@/common/project'
import type { InterchangeProject } from './source'

interface Level {
  /** 1 leaves a sound as it is; of one that changes, its loudest. */
  gain: number
  /** -1 to 1, from left to right; of one that moves, the middle of its way. */
  pan: number
  /** Seconds. */
  fadeIn: number
  fadeOut: number
  /** Whether that is all: others are drawn by hand, give way to speech or go over into their neighbours. */
  isWhole: boolean
}

const LOOKS = 20
const looksAt = ({ duration }: TimelineClip) =>
  Array.from({ length: LOOKS + 1 }, (_, i) => (duration * i) / LOOKS)

/** A clip as loud as its track lets it be, also where that is drawn. */
export function atLevel(clip: TimelineClip, track: ReturnType<typeof trackLevelOf>): TimelineClip {
  const { start, duration, audio, keyframes } = clip
  const levelAt = (time: number) => clipLevelAt({ start, duration }, time, track)
  if (![track, track.next].some((one) => one?.automation?.length))
    return { ...clip, audio: { ...audio, clipGain: numberOr(audio?.clipGain, 100) * levelAt(0) } }
  const own = { ...clip, audio: { ...audio, fadeIn: 0, fadeOut: 0, clipGain: 100 } }
  const volume = looksAt(clip).map((time) => ({ time, value: 100 * clipVolumeAt(own, time) * levelAt(time) }))
  return { ...clip, keyframes: { ...keyframes, volume } }
}

export function levelOf(
  clip: TimelineClip,
  { tracks, compositions }: Pick<InterchangeProject, 'tracks' | 'compositions'>,
): Level {
  const { fadeIn = 0, fadeOut = 0, fadeInCut, fadeOutCut, ...audio } = clip.audio ?? {}
  // Other crossfades are too short to be missed.
  const [crossfadeIn, crossfadeOut] = [clip.crossfadeIn, clip.crossfadeOut].map((fade) =>
    fade?.beyondCut ? fade : null,
  )
  const even = { ...clip, audio, crossfadeIn, crossfadeOut }
  const level = { gain: 1, speech: speechSpansOf(tracks, null, compositions) }
  const gains = looksAt(clip).map((time) => clipVolumeAt(even, time) * clipLevelAt(even, time, level))
  const pans = looksAt(clip).map((time) => clipPanAt(clip, time))
  const [gain, left, right] = [Math.max(...gains), Math.min(...pans), Math.max(...pans)]
  return {
    gain,
    pan: (left + right) / 2,
    // The rest of a cut fade would begin at silence there.
    fadeIn: fadeInCut ? 0 : fadeIn,
    fadeOut: fadeOutCut ? 0 : fadeOut,
    isWhole: !fadeInCut && !fadeOutCut && Math.max(gain - Math.min(...gains), right - left) < 0.01,
  }
}

/** Where a document has no place for levels, a silent sound would be heard over all others. */
export const isSilent = (clip: TimelineClip, project: InterchangeProject): boolean =>
  clip.type === 'audio' && levelOf(clip, project).gain === 0
