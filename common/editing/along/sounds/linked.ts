import { pick } from '@/common/basics'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  clipFieldsWhere,
  clipsById,
  dropFields,
  type EditorState,
  formerClips,
  isMainTrack,
  isRemapped,
  SEAM_S,
  type SpeedSettings,
  sourceRange,
  type TimelineClip,
} from '@/common/project'
import { isSameSpeed, sourceRangeOf } from '@/common/speed'
import { pieceOf, withEdges } from '../../ops/cut'
import { withEnd, withStart } from '../../ops/edges'
import { sourceWaysOf } from '../../ops/limits'
import { isHeld } from '../../ops/locks'
import { replaceClips } from '../../ops/replace'
import { atSpeed, retime } from '../../ops/retime'
import { picturesOf, pieceWithin, voicesOn } from '../../ops/takes'
import { placeTimed } from '../../ops/timed'
import { hasSameRange, headTrimmed, isSame, isTrimmed, isTurned, ROUNDING, sourceOf } from '../film/changes'
import { aheadOf, besidePicture, beyondPicture, timesAsFastAs, turnedWith, withinPicture } from './beside'

const fromZero = (time: number) => (isSame(time, 0) ? 0 : time)

const startTogether = (a: TimelineClip, b: TimelineClip) => Math.abs(a.start - b.start) < SEAM_S
const endTogether = (a: TimelineClip, b: TimelineClip) => Math.abs(clipEnd(a) - clipEnd(b)) < SEAM_S

/** Whether a clip shows its pictures at other times, while its edges and its speed stay. */
const isRemappedAnew = (old: TimelineClip, now: TimelineClip) =>
  isRemapped(old) !== isRemapped(now) ||
  (old.timeRemap !== now.timeRemap && isRemapped(now) && !isTrimmed(old, now))

/** Whether a picture plays a copy or a curve now that ends with it: what a sound has beyond can't go along. */
const leavesRest = (old: TimelineClip, now: TimelineClip) =>
  isTurned(old, now) || (isRemapped(now) && !isRemapped(old))

const leadsElsewhere = (old: TimelineClip, now: TimelineClip) =>
  isTrimmed(old, now) || isTurned(old, now) || isRemappedAnew(old, now)

/** A trimmed clip plays another part of its curve, and the same pictures as fast as before. */
const isAnotherSpeed = (old: TimelineClip, now: TimelineClip) =>
  old.speed !== now.speed &&
  (isSame(old.duration, now.duration) || hasSameRange(old, now) || !isSameSpeed(old.speed, now.speed))

/** Whether a picture plays its source as before, between other edges. */
const isCutElsewhere = (old: TimelineClip, now: TimelineClip) =>
  !isTurned(old, now) && !isRemappedAnew(old, now) && !isAnotherSpeed(old, now)

/** A sound without what would be heard before the film begins; itself where nothing else is left. */
const withoutHead = (sound: TimelineClip, head: number) =>
  head > 0 && head < sound.duration - ROUNDING ? pieceOf(sound, head, sound.duration, sound.id) : sound

/** A sound that begins or ends elsewhere than its picture: all of it stays at the pictures where it was. */
function inStep(whole: TimelineClip, old: TimelineClip, now: TimelineClip): TimelineClip {
  const [before, after] = [sourceWaysOf(old), sourceWaysOf(now)]
  const place = (time: number) => now.start + after.toClip(before.toSource(time - old.start))
  const beginning = old.start + before.toClip(after.toSource(-now.start))
  const sound = place(whole.start) < 0 ? withoutHead(whole, beginning - whole.start) : whole
  const start = fromZero(place(sound.start))
  const duration = place(clipEnd(sound)) - start
  if (start < 0 || !(duration > ROUNDING)) return whole
  // What is heard before and behind a remapped picture plays evenly.
  if (isRemapped(now) && !isRemapped(sound))
    return { ...retime(sound, now.speed, duration), speed: now.speed, start, duration }
  const placed = placeTimed(sound, (time) => place(sound.start + time) - start)
  return besidePicture({ ...placed, start, duration }, now, aheadOf(old, sound), timesAsFastAs(old, sound))
}

/** A remapped sound may play any part of its source, so its length goes with that of its picture. */
function remappedAtSpeed(whole: TimelineClip, old: TimelineClip, now: TimelineClip, speed: SpeedSettings) {
  const longer = now.duration / old.duration
  const sound = withoutHead(whole, old.start - now.start / longer - whole.start)
  const start = startTogether(sound, old)
    ? now.start
    : fromZero(now.start + (sound.start - old.start) * longer)
  const end = endTogether(sound, old) ? clipEnd(now) : start + sound.duration * longer
  if (start < 0) return whole
  const faster = { ...atSpeed(sound, speed), start, duration: end - start }
  return isRemapped(now) ? besidePicture(faster, now, aheadOf(old, sound), timesAsFastAs(old, sound)) : faster
}

/**
 * A sound is heard from its source's beginning on, and no earlier than said; one that would have nothing to play stays as it
 * was.
 */
function fromItsBeginning(sound: TimelineClip, was: TimelineClip, earliest = sound.start): TimelineClip {
  if (sourceRangeOf(sound).in >= 0 && earliest === sound.start) return sound
  const start = Math.max(earliest, sound.start + sourceWaysOf(sound).toClip(0))
  return clipEnd(sound) - start > ROUNDING ? withStart(sound, start) : was
}

/** The sound after its picture was trimmed, slipped, turned round or played at other speeds; null when none is left. */
function followed(sound: TimelineClip, old: TimelineClip, now: TimelineClip): TimelineClip | null {
  const startsTogether = startTogether(sound, old)
  const endsTogether = endTogether(sound, old)
  // A picture that was made anew tells nothing about the places in the old source.
  if (sourceOf(old) !== sourceOf(now)) {
    const duration = clipEnd(now) - sound.start
    return endsTogether && duration > ROUNDING && !isSame(old.duration, now.duration)
      ? withEnd(sound, duration)
      : sound
  }
  if (isTurned(old, now)) return sourceOf(sound) === sourceOf(now) ? turnedWith(sound, now) : sound
  if (isRemappedAnew(old, now)) {
    const heard = leavesRest(old, now) ? withinPicture(sound, now) : sound
    return besidePicture(heard, now, aheadOf(old, sound), timesAsFastAs(old, sound))
  }
  if (isAnotherSpeed(old, now))
    return isRemapped(sound) && now.speed
      ? remappedAtSpeed(sound, old, now, now.speed)
      : inStep(sound, old, now)
  // Slipped: the sound stays in its place and plays another stretch.
  if (isSame(old.duration, now.duration)) {
    const by = (sourceRangeOf(now).in - sourceRangeOf(old).in) * timesAsFastAs(old, sound)
    const range = sourceRangeOf(sound)
    // Who was switched on late may be heard earlier now.
    const isLate = range.in < CUT_TOLERANCE_S && sound.start > now.start + SEAM_S
    const slipped = { ...sound, ...sourceRange(range.in + by, range.out + by) }
    return fromItsBeginning(slipped, sound, isLate ? now.start : sound.start)
  }
  const moved = now.start - old.start - headTrimmed(old, now)
  // What was heard behind its picture still is; one that begins before it does so as early before the new beginning.
  const early = old.start - sound.start
  const start = startsTogether
    ? now.start
    : Math.max(0, early > 0 ? now.start - early : Math.max(sound.start + moved, now.start))
  const end = endsTogether
    ? clipEnd(now)
    : (clipEnd(sound) > clipEnd(old) ? Math.max : Math.min)(clipEnd(sound) + moved, clipEnd(now))
  // All that it belonged to was cut off: it would be heard with other pictures.
  if (!(end - start > ROUNDING)) return null
  const head = start - (sound.start + moved)
  const { toSource } = sourceWaysOf(sound)
  const tail = head + end - start
  const source = { in: toSource(head), out: toSource(tail) }
  return fromItsBeginning({ ...withEdges(sound, head, tail, source), start }, sound)
}

const NAMES = clipFieldsWhere('names', 'clips')

/** A clip made from how it was before an edit, which may have cut, joined or deleted others that it names. */
export const namingAsNow = (made: TimelineClip, now: TimelineClip): TimelineClip => ({
  ...dropFields(made, NAMES),
  ...pick(now, NAMES),
})

/**
 * The picture leads: whatever edit trims, slips or speeds up a picture does the same to the sound that is linked
 * to it. A sound that the edit changed itself stays as it was left.
 */
export function linkedSoundsAlong(before: EditorState, after: EditorState): EditorState {
  if (!after.linkedPairs.length || before.activeCompositionId !== after.activeCompositionId) return after
  const changed = formerClips(before.tracks, after.tracks)
  const now = clipsById(after.tracks.filter((track) => !before.tracks.includes(track)))
  const leading = (id: string) => {
    const [was, is] = [changed.get(id), now.get(id)]
    return was && is && leadsElsewhere(was, is) ? { old: was, now: is } : undefined
  }
  if (![...changed.keys()].some(leading)) return after
  const led = new Map(
    after.linkedPairs.flatMap(({ videoClipId, audioClipId }) => {
      const picture = leading(videoClipId)
      return picture && !leading(audioClipId) ? [[audioClipId, picture] as const] : []
    }),
  )
  const old = clipsById(before.tracks)
  const pictures = picturesOf(before.linkedPairs.filter(({ audioClipId }) => led.has(audioClipId)))
  const wholes = new Map(before.tracks.flatMap((track) => [...voicesOn(track, pictures)]))
  // Where one comes to lie on a sound of others, it finds a track of its own at the end of the edit.
  return replaceClips(after, (clip, track) => {
    const [picture, was] = [led.get(clip.id), old.get(clip.id)]
    if (!picture || !was || isMainTrack(track) || isHeld(track, clip)) return undefined
    const whole = isCutElsewhere(picture.old, picture.now) ? (wholes.get(was) ?? was) : was
    const voice = followed(whole, picture.old, picture.now)
    if (voice === whole) return undefined
    return [
      ...(leavesRest(picture.old, picture.now) ? beyondPicture(was, picture.now) : []),
      ...(voice ? pieceWithin(voice, whole, was) : []).map((piece) => namingAsNow(piece, clip)),
    ]
  })
}
