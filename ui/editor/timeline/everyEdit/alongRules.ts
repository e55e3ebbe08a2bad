// What belongs to a picture goes with it: read from the timeline before and after an edit.
import {
  clipEnd,
  type EditorState,
  findClip,
  inTimeOrder,
  isMainTrack,
  isOfClip,
  type TimelineClip,
} from '@/common/project'
import { sourceTimeAt } from '@/common/timeline'
import type { Step } from './step'

/**
 * Argument order matters: the clip comes first, and the id second is the one a clip had before the
 * edit.
 */
const isOf = (clip: TimelineClip, id: string) => isOfClip(clip.id, id)
const allOf = ({ tracks }: EditorState) => tracks.flatMap(({ clips }) => clips)

/** The picture of the film at a moment, and what it shows there. */
function seenAt({ tracks }: EditorState, time: number) {
  // Half open, so on a cut the later picture counts: with clips at 0 to 4 and 4 to 8, the moment 4
  // finds the second. Over a hole, or without a main track, this stays undefined and so does the
  // answer.
  const clip = tracks.find(isMainTrack)?.clips.find((one) => one.start <= time && time < clipEnd(one))
  return clip && { clip, at: sourceTimeAt(clip, time - clip.start) }
}

/** Titles and voices with Sync Lock over pictures that are meant; these go when their pictures do. */
export const laidOver = ({ tracks }: EditorState, chosen: ReadonlySet<string>): ReadonlySet<string> => {
  // Chosen clips on other tracks drop out here; only pictures on the main track carry something
  // along.
  const pictures = tracks.filter(isMainTrack).flatMap(({ clips }) => clips.filter(({ id }) => chosen.has(id)))
  // Both comparisons below are strict, so touching is not overlapping: a title at 4 to 6 stays
  // when only the picture at 0 to 4 is meant, and goes when the one at 4 to 8 is. The filter asks
  // for Sync Lock and time alone, not for the type of a clip.
  return new Set(
    tracks.flatMap(({ clips, syncLock }) =>
      clips
        .filter(
          (clip) =>
            syncLock && pictures.some((one) => one.start < clipEnd(clip) && clip.start < clipEnd(one)),
        )
        .map(({ id }) => id),
    ),
  )
}

const middleOf = (clip: TimelineClip) => clip.start + clip.duration / 2

/** A sound that an edit cuts off its picture is found by nobody again. */
function leftSound({ edit, before, after }: Step) {
  // Only edits that declare it may part a sound from its picture; every other edit is held to the
  // links of the state before.
  if (edit.unlinks) return null
  const now = allOf(after)
  for (const { videoClipId, audioClipId } of before.linkedPairs) {
    const pictures = now.filter((clip) => isOf(clip, videoClipId) && !clip.isFreezeFrame)
    const sounds = now.filter((clip) => isOf(clip, audioClipId))
    // With its picture gone altogether, or left only as a freeze frame, a sound may stand alone.
    if (pictures.length === 0) continue
    // Each remaining piece of the sound needs a pair of its own after the edit. A split that links
    // only the first of two pieces is reported with the id of the second.
    const lost = sounds.find(({ id }) => !after.linkedPairs.some((pair) => pair.audioClipId === id))
    if (lost) return `${lost.id} belongs to no picture any more`
  }
  return null
}

/** Titles over one picture alone; those at the film's very edges are its own. */
function leftTitle({ edit, before, after, chosen }: Step) {
  if (edit.gap || edit.covers || edit.effect !== 'cut') return null
  // Order matters, because the last entry is taken below as the end of the film.
  const film = inTimeOrder(before.tracks.find(isMainTrack)?.clips ?? [])
  for (const track of before.tracks.filter(({ syncLock, locked }) => syncLock && !locked))
    for (const clip of track.clips) {
      // The hundredth of a second forgives rounding at a cut: a title at 3.995 to 6 does not count
      // as lying over the picture that ends at 4, only over the one after it.
      const under = film.filter((one) => one.start < clipEnd(clip) - 0.01 && clipEnd(one) > clip.start + 0.01)
      const isAtEdge = clip.start < 0.05 || clipEnd(clip) > clipEnd(film.at(-1)!) - 0.05
      if (clip.type !== 'text' || chosen.has(clip.id) || isAtEdge || under.length !== 1) continue
      const now = findClip(after.tracks, clip.id)?.clip
      if (!now) {
        const [picture] = under
        // A title may vanish together with its picture, or when that picture was trimmed. Only a
        // picture of the same id and the same length makes the loss a finding.
        const isThere = allOf(after).some(
          (one) => one.id === picture!.id && one.duration === picture!.duration,
        )
        if (isThere) return `${clip.id} is gone, and its picture is not`
        continue
      }
      // The middle is asked, not the start, so a title that reaches a little over a cut still
      // counts for the picture below most of it. A piece of the old picture is as good as the
      // whole.
      const is = seenAt(after, middleOf(now))
      if (!is || !isOf(is.clip, under[0]!.id)) return `${clip.id} lies over ${is?.clip.id ?? 'black'} now`
    }
  return null
}

function tornGroup({ edit, before, after, chosen }: Step) {
  if (edit.effect !== 'cut' || edit.covers) return null
  const all = allOf(before).filter(({ groupId }) => groupId)
  const main = new Set(before.tracks.filter(isMainTrack).flatMap(({ clips }) => clips.map(({ id }) => id)))
  for (const clip of all) {
    // The leader is the group's picture on the main track that is showing when the clip begins. A
    // clip whose group has no picture there is not checked.
    const leader = all.find(
      (one) =>
        one.groupId === clip.groupId &&
        main.has(one.id) &&
        one.start <= clip.start &&
        clipEnd(one) > clip.start,
    )
    if (!leader || main.has(clip.id) || [clip, leader].some(({ id }) => chosen.has(id))) continue
    const [is, by] = [clip, leader].map(({ id }) => findClip(after.tracks, id)?.clip)
    // Compares the distance between the two starts. Clip at 5 and leader at 4 are 1 apart; moved
    // to 7 and 6 the sum is 0, but with the clip left at 5 it is 5 - 6 - 5 + 4 = -2 and is
    // reported.
    if (is && by && Math.abs(is.start - by.start - clip.start + leader.start) > 0.01)
      return `${clip.id} has left ${leader.id}`
  }
  return null
}

/** Where a volume is drawn, each sound is as loud at each of its moments as before. */
function otherMix({ edit, before, was, is, chosen }: Step) {
  const isDrawn = before.tracks.some((track) => track.automationKeyframes?.volume?.length)
  if (!isDrawn || edit.effect !== 'cut' || edit.covers || edit.gap) return null
  // A sound and its own moment, in whole frames, make the key, so a clip may move in the film and
  // still be compared: 2 s at 25 fps becomes 50.
  const key = ({ what, at }: { what: string; at: number }) => `${what} ${Math.round(at * before.fps)}`
  const known = new Set(allOf(before).map(({ id }) => id))
  const levels = new Map(was.flatMap(({ heard }) => heard.map((one) => [key(one), one.level])))
  // A moment that was not heard before is compared with itself and gives 0. Clips that are new or
  // chosen don't count, and neither does a difference of up to 5.
  const off = is.flatMap(({ heard }) =>
    heard.filter(
      (one) =>
        known.has(one.clipId) &&
        !chosen.has(one.clipId) &&
        Math.abs((levels.get(key(one)) ?? one.level) - one.level) > 5,
    ),
  )
  // Up to three deviating entries are let through; the fourth makes a finding.
  return off.length > 3 && `${off[0]!.clipId} is at ${off[0]!.level} % now (${off.length} frames)`
}

const gapsOf = ({ tracks, fps }: EditorState) => {
  const clips = inTimeOrder(tracks.find(isMainTrack)?.clips ?? [])
  return clips.filter((clip, i) => {
    const gap = i > 0 ? clip.start - clipEnd(clips[i - 1]!) : 0
    // Holes of a whole frame or more are real holes and not meant here. At 25 fps a frame is 0.04
    // s, so only gaps between 0.0001 and 0.0399 s count.
    return gap > 1e-4 && gap < 1 / fps - 1e-4
  })
}

/**
 * A text is a finding; null, undefined and false all mean that the rule is kept.
 */
export const ALONG_RULES: Record<string, (step: Step) => string | null | undefined | false> = {
  'a sound stays linked to the picture that led it': leftSound,
  'a title with Sync Lock stays over its picture': leftTitle,
  'groups stay together': tornGroup,
  'a drawn mix sounds the same over the same clips': otherMix,
  'no gap is shorter than a picture'({ before, after }) {
    const [old, now] = [gapsOf(before), gapsOf(after)]
    // Only a higher number of gaps is reported, so one that was there already may stay. The clip
    // is looked for by object identity, and the first gap is named if none is new in that sense.
    return now.length > old.length && `before ${now.find((clip) => !old.includes(clip))?.id ?? now[0]!.id}`
  },
}
