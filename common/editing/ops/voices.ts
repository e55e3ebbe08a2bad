import {
  CUT_TOLERANCE_S,
  clipEnd,
  inTimeOrder,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { isSameTime } from './leaders'

const VOICE = /^(sprecher|stimme|narrat|voice(-?over)?\b)/i

/** Whether a sound is somebody who speaks beside the pictures. Most people say it by a name alone. */
export const isVoice = ({ type, title, props }: TimelineClip, track: TimelineTrack): boolean =>
  type === 'audio' &&
  (props?.isSpeech === true || (!props?.isDuckable && (VOICE.test(track.name) || VOICE.test(title ?? ''))))

/** Whether a sound is a piece of a longer one, such as music that was cut with the film. */
export const isPiece = (sound: TimelineClip, { clips }: TimelineTrack): boolean =>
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
