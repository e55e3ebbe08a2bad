import { clipEnd, type TimelineClip } from '@/common/project'

const SHORTEST = 0.01

const isHeardAt = (sound: TimelineClip, time: number) =>
  sound.start <= time + SHORTEST && time <= clipEnd(sound) + SHORTEST

/** The time to which a sound belongs: the start of its clip, or the end for one that was placed there. */
export function anchorOf(sound: TimelineClip, owner: TimelineClip) {
  const end = clipEnd(owner)
  // Copies have names that don't tell.
  const isAtEnd = sound.id.endsWith('_out') || (!isHeardAt(sound, owner.start) && isHeardAt(sound, end))
  return isAtEnd ? end : owner.start
}

/** The piece of its clip that a sound belongs to now; none when the edge at which it is heard is gone. */
export const ownerAmong = (sound: TimelineClip, pieces: readonly TimelineClip[]) =>
  pieces.find((piece) => isHeardAt(sound, anchorOf(sound, piece)))
