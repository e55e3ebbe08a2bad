import {
  CUT_TOLERANCE_S,
  clipEnd,
  inTimeOrder,
  isSameTime,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'

const VOICE = /^(sprecher|stimme|narrat|voice(-?over)?\b)/i

/** Whether a sound is somebody who speaks beside the pictures. Most people say it by a name alone. */
export const isVoice = ({ type, title, props }: TimelineClip, track: TimelineTrack): boolean =>
  type === 'audio' &&
  (props?.isSpeech === true || (!props?.isDuckable && (VOICE.test(track.name) || VOICE.test(title ?? ''))))

/** Whether a track has only voices; an empty one says it by its name. */
export const isOfVoices = (track: TimelineTrack): boolean =>
  track.type === 'audio' &&
  (track.clips.length > 0 ? track.clips.every((clip) => isVoice(clip, track)) : VOICE.test(track.name))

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

/** Those of several voices that have to wait until another one has spoken. */
export function waiting(voices: TimelineClip[]): TimelineClip[] {
  let until = 0
  return inTimeOrder(voices).flatMap((voice) => {
    const start = Math.max(voice.start, until)
    until = start + voice.duration
    return start > voice.start + CUT_TOLERANCE_S ? [{ ...voice, start }] : []
  })
}
