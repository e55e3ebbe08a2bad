/*
 * Puts into words what a change did to the clips around it, for the answer of a tool. The larger
 * function compares three states: before the change, what the change alone would have given, and
 * what came out. From these it makes fields and warnings about what went along, what was deleted
 * and what stayed. The other one compares two states and tells how far the later part of the film
 * has moved.
 */
import { thousandths } from '@/common/basics'
import { isCaption } from '@/common/captions'
import { heldClips, placesAlong, whereNow } from '@/common/editing'
import { clipsById, type EditorState, isSameTime, leadsFilm, type TimelineClip } from '@/common/project'
import { listed, withWarnings } from './input'

const MOST_NAMED = 10

const countOf = (captions: number) => (captions > 0 ? [`${captions} caption${captions > 1 ? 's' : ''}`] : [])

/** "3 captions, title". */
export function named(clips: readonly TimelineClip[]): string {
  const others = clips.filter((clip) => !isCaption(clip)).map(({ id }) => id)
  // With 13 clips that are no captions, ten ids are listed, followed by "3 more".
  const rest = others.length > MOST_NAMED ? [`${others.length - MOST_NAMED} more`] : []
  return listed([...countOf(clips.length - others.length), ...others.slice(0, MOST_NAMED), ...rest])
}

const isAt = (one: TimelineClip, other: TimelineClip) =>
  one.start === other.start && one.duration === other.duration

/** Told of what lies elsewhere since the film before it got another length: requests have the times of before. */
export function movedBehind(before: EditorState, after: EditorState): string | undefined {
  const where = whereNow(before, after)
  const startsIn = ({ tracks }: EditorState) => tracks.find(leadsFilm)?.clips.map(({ start }) => start) ?? []
  const last = Math.max(...startsIn(before))
  // Measured at the latest start on the leading track: if that went from 20 to 14, `by` is -6.
  const by = where(last).time - last
  const hasMoved = (time: number) => where(time).isThere && isSameTime(where(time).time, time + by)
  // New starts are taken back to times of before, and the first that moved by just this much is
  // where the shift begins.
  const from = startsIn(after)
    .map((time) => time - by)
    .find(hasMoved)
  if (from === undefined || isSameTime(by, 0)) return undefined
  return `what lay behind ${thousandths(from)}s lies ${thousandths(Math.abs(by))}s ${by < 0 ? 'earlier' : 'later'} now`
}

/** What a change of a clip took along, and what it had to leave: `alone` is what it would have done without. */
export function alongWith(before: EditorState, alone: EditorState, now: EditorState, clipId?: unknown) {
  const [own, all] = [clipsById(alone.tracks), clipsById(now.tracks)]
  // What the change itself removes is missing in `alone`, so it is not told as deleted along.
  const known = [...clipsById(before.tracks).values()].filter(({ id }) => own.has(id))
  const moved = known.filter(({ id }) => all.has(id) && !isAt(all.get(id)!, own.get(id)!))
  const itself = moved.find(({ id }) => id === clipId) && all.get(clipId as string)
  const told = {
    taken_along: moved.filter(({ id }) => id !== clipId),
    deleted_along: known.filter(({ id }) => !all.has(id)),
  }
  const held = heldClips(before.tracks)
  const places = placesAlong('words', before, alone)
  // Left behind is what has the same place as before according to placesAlong, still exists and is
  // not held; held ones are told apart as locked.
  const left = known.filter((clip) => {
    const place = places.get(clip.id)
    return place && isAt(place, clip) && all.has(clip.id) && !held.has(clip.id)
  })
  const captions = left.filter(isCaption)
  // Cameras beside a cut are hidden, and found wherever it is.
  const seen = clipsById(before.tracks.filter(({ hidden }) => !hidden))
  const others = left.filter((clip) => !isCaption(clip) && seen.has(clip.id))
  const locked = known.filter(({ id }) => places.has(id) && held.has(id))
  // Findings without clips add no key, so taken_along is there just when something was taken.
  return {
    ...(itself && { start: itself.start, duration: itself.duration }),
    ...Object.fromEntries(
      Object.entries(told).flatMap(([name, found]) => (found.length > 0 ? [[name, named(found)]] : [])),
    ),
    ...withWarnings([
      itself &&
        'start and duration are what it has now: what would lie on its neighbours is cut off — on another track it has room, see move_clip',
      others.length > 0 &&
        `${named(others)} lay over what is gone or lies elsewhere now, and stayed — delete_clip or move_clip what belongs to that alone, such as a name`,
      captions.length > 0 &&
        `${named(captions)} stayed with the sound that plays there — if that is music, set_audio_role it and move_clip or delete_clip them to follow their pictures`,
      locked.length > 0 && `locked, so they stayed: ${named(locked)}`,
    ]),
  }
}
