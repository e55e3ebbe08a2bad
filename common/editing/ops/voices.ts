import {
  clipEnd,
  isSameTime,
  isSfxTrack,
  isSpoken,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'

const MUSIC = /musi[ck]|song|\blied\b/i

/** Whether a sound is said to be music. */
export const isNamedMusic = ({ title, props }: TimelineClip, track: TimelineTrack): boolean =>
  props?.isDuckable === true || MUSIC.test(track.name) || MUSIC.test(title ?? '')

/** No effect lasts as long. */
const MUSIC_S = 10

/** Whether a sound of no name is one for the film: a long one over several pictures, or one that was cut with them. */
export const isLikeMusic = (sound: TimelineClip, { clips }: TimelineTrack, isOverOne: boolean): boolean =>
  (!isOverOne && sound.duration > MUSIC_S) ||
  clips.some((other) => isSameTime(clipEnd(other), sound.start) || isSameTime(other.start, clipEnd(sound)))

export const isMusic = (clip: TimelineClip, track: TimelineTrack): boolean =>
  clip.type === 'audio' && !isSpoken(clip) && (isNamedMusic(clip, track) || isLikeMusic(clip, track, false))

/** Whether a sound is a voice beside the pictures: marked so, or by itself and neither music nor an effect. */
export const isVoice = (clip: TimelineClip, track: TimelineTrack): boolean =>
  isSpoken(clip) ||
  (clip.type === 'audio' &&
    !clip.runPart &&
    !clip.sfxId &&
    clip.essentialSoundType !== 'sfx' &&
    !isSfxTrack(track) &&
    !isNamedMusic(clip, track) &&
    !isLikeMusic(clip, track, false))
