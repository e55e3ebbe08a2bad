import { millionths } from '@/common/basics'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  dropFields,
  isSameTime,
  SAME_TIME_S,
  type TimelineClip,
} from '@/common/project'
import { withEnd, withStart } from '../../ops/edges'
import { isEndless } from '../../ops/limits'
import { timesAsFast } from '../../ops/retime'
import { grownBy, type Leader, mostShared } from './leaders'

/** In less nobody reads a caption. */
export const READ_S = 0.3
/** For so long titles and logos stay at their place, although what they lie over ends soon. */
const SEEN_S = 2
/** Shorter ones are a title that has to be read, also over black. */
const LONG_S = 6

/** Sums of times differ in their last digits. */
const tidy = (time: number) => Math.max(0, millionths(time))

export const shifted = (clip: TimelineClip, by: number): TimelineClip => ({
  ...clip,
  start: tidy(clip.start + by),
})

/** Of pieces between which something else lies now, those that a clip lies over. */
function together(clip: TimelineClip, left: Leader['left']): Leader['left'] {
  const own = mostShared(clip, left)
  if (!own) return left
  const row = left.toSorted((one, other) => one.now.start - other.now.start)
  let first = row.indexOf(own)
  let last = first
  const isNext = (at: number) => {
    const [before, next] = [row[at - 1]!, row[at]!]
    const end = before.place(before.to) + (before.still || 0)
    return isSameTime(end, next.place(next.from)) && before.from < next.from
  }
  while (first > 0 && isNext(first)) first--
  while (last < row.length - 1 && isNext(last + 1)) last++
  return row.slice(first, last + 1)
}

/** A mark that is shown until the film ends does so wherever that ends now; only one from its beginning on gets longer. */
export const throughFilm = (clip: TimelineClip, { end, behind }: Record<'end' | 'behind', number>, by = 0) =>
  isEndless(clip) &&
  Math.abs(clipEnd(clip) - end) < CUT_TOLERANCE_S &&
  (clip.start < CUT_TOLERANCE_S || behind - by < CUT_TOLERANCE_S) &&
  clip.duration + behind - by >= Math.min(clip.duration, SEEN_S)
    ? shifted(withEnd(clip, tidy(clip.duration + behind - by)), by)
    : undefined

/** A long mark that was over before the film doesn't go on when that has ended, and does again when that goes on. */
export function withinFilm(
  clip: TimelineClip,
  place: TimelineClip | null | undefined,
  { end, behind }: Record<'end' | 'behind', number>,
) {
  const now = place === undefined ? clip : place
  const length = clip.duration + (clip.hiddenTail ?? 0)
  if (!now || !isEndless(now) || length < LONG_S || clipEnd(clip) > end + CUT_TOLERANCE_S) return place
  const left = end + behind - now.start
  const isBack = clip.hiddenTail && clip.hiddenTail === now.hiddenTail && isSameTime(clipEnd(clip), end)
  const old = isBack ? { ...clip, start: now.start } : now
  const tail = old.duration - Math.min(left, isBack ? length : now.duration)
  return Math.abs(tail) < CUT_TOLERANCE_S || left < SEEN_S ? place : hiding(old, 0, tail)
}

const HIDDEN = ['hiddenHead', 'hiddenTail'] as const

/** The clip without some of its head and tail, which come back with those of its picture. */
export function hiding(clip: TimelineClip, head: number, tail: number): TimelineClip {
  const { hiddenHead = 0, hiddenTail = 0 } = clip
  const [before, behind] = [tidy(hiddenHead + head), tidy(hiddenTail + tail)]
  return {
    ...dropFields(withStart(withEnd(clip, clip.duration - tail), clip.start + head), HIDDEN),
    ...(before && { hiddenHead: before }),
    ...(behind && { hiddenTail: behind }),
  }
}

/** With all of it that its picture has room for again. */
export function shownAgain(clip: TimelineClip, picture: Leader): TimelineClip {
  const { hiddenHead = 0, hiddenTail = 0 } = clip
  if (!hiddenHead && !hiddenTail) return clip
  const [before, behind] = grownBy(picture)
  const head = isSameTime(clip.start, picture.from) ? Math.min(hiddenHead, Math.max(0, before)) : 0
  const tail = isSameTime(clipEnd(clip), picture.to) ? Math.min(hiddenTail, Math.max(0, behind)) : 0
  return head || tail ? hiding(clip, -head, -tail) : clip
}

/**
 * A caption is shown while its words are said; null when those were cut away. It may begin a little before its speaker,
 * and end behind, unless others speak there now.
 */
export function withWords(old: TimelineClip, speaker: Leader): TimelineClip | null {
  const caption = shownAgain(old, speaker)
  const left = together(caption, speaker.left)
  const from = Math.min(...left.map((stretch) => stretch.from))
  const to = Math.max(...left.map((stretch) => stretch.to))
  const head = isSameTime(from, speaker.from) ? 0 : Math.max(0, from - caption.start)
  const tail = isSameTime(to, speaker.to) ? caption.duration : Math.min(caption.duration, to - caption.start)
  if (tail - head < Math.min(READ_S, caption.duration)) return null
  const part = tail - head < caption.duration ? hiding(caption, head, caption.duration - tail) : caption
  const first = left.find((stretch) => part.start < stretch.to - CUT_TOLERANCE_S) ?? left.at(-1)!
  const last = left.findLast((stretch) => clipEnd(part) > stretch.from + CUT_TOLERANCE_S) ?? first
  const begins = first === left[0] ? part.start : Math.max(part.start, first.from)
  const ends = last === left.at(-1) ? clipEnd(part) : Math.min(clipEnd(part), last.to)
  if (ends - begins < Math.min(READ_S, part.duration - SAME_TIME_S)) return null
  const start = tidy(first.place(begins))
  const length = tidy(last.place(ends) - start)
  const isAsLong = isSameTime(length, part.duration)
  return { ...(isAsLong ? part : timesAsFast(part, part.duration / length)), start }
}

/** What is still said of a caption beyond something that has come between its words; nothing where that are few. */
export function restOfWords(
  caption: TimelineClip,
  first: TimelineClip,
  { from, to, left }: Leader,
): TimelineClip | null {
  const isBeyond = ({ from, to, place }: Leader['left'][number]) =>
    place(from) > clipEnd(first) + CUT_TOLERANCE_S || place(to) < first.start - CUT_TOLERANCE_S
  const beyond = left.filter(isBeyond)
  const rest = beyond.length > 0 ? withWords(caption, { from, to, left: beyond }) : null
  return rest && rest.duration > Math.min(0.9, caption.duration / 2) ? rest : null
}

/** Titles, stickers and sounds keep their length, as far as their picture has room for them. */
export function withPicture(old: TimelineClip, picture: Leader): TimelineClip {
  // What it reached over the black or the pictures beside its own it goes on doing.
  const [ahead, beyond] = [Math.max(0, picture.from - old.start), clipEnd(old) - picture.to]
  const clip = beyond > -SAME_TIME_S && old.hiddenTail ? hiding(old, 0, -old.hiddenTail) : old
  const left = clip.type === 'audio' ? picture.left : together(clip, picture.left)
  // While its picture stands still, a name is there.
  const still = picture.left.find((one) => one.still && one.from <= clip.start && clip.start < one.to)
  const { now, place } = still ?? left.find(({ to }) => clip.start < to - CUT_TOLERANCE_S) ?? left[0]!
  const end = Math.max(...left.map((stretch) => clipEnd(stretch.now))) + Math.max(0, beyond)
  const length = isEndless(clip) ? Math.min(clip.duration, SEEN_S) : clip.duration
  const isEarly = clip.early && isSameTime(clipEnd(clip), picture.to)
  const begins = place(isEarly ? clip.start + clip.early! : clip.start + ahead) - ahead
  const start = tidy(Math.max(now.start - ahead, Math.min(end - length, begins)))
  const early = tidy(begins - start) || undefined
  const isLonger = clip.type !== 'audio' && start + clip.duration > end + CUT_TOLERANCE_S
  return { ...(isLonger ? hiding(clip, 0, tidy(start + clip.duration - end)) : clip), start, early }
}
