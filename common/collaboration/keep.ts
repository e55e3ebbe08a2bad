import { byId, pick } from '@/common/basics'
import {
  type Composition,
  clipEnd,
  createEditorState,
  dropFields,
  inTimeOrder,
  isMainTrack,
  isOfClip,
  isPieceOf,
  isSameTime,
  type LinkedPair,
  SAME_TIME_S,
  type TimelineClip,
  type TimelineTrack,
  uncutId,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { type Change, changeBetween, changed, type SharedContent } from './changes'
import { clipChanges, clipsInWork, idsOf, PLAYED } from './clips'
import { withEdit } from './content'
import { withMovedTimes } from './past'
import { clipsOf, inPlace, withClipsApart, withEachClip } from './room'
import { ROUNDING, timesIn } from './times'
import { wordsBesideFilm, wordsOf } from './words'

/** A track with clips as they were, before the pieces that others have made of them, or back where they were deleted. */
function withWhole(track: TimelineTrack, old: TimelineTrack, lost: readonly TimelineClip[]): TimelineTrack {
  const row = inTimeOrder(old.clips)
  const clips = lost.reduce((all, clip) => {
    const pieces = all.filter(({ id }) => isPieceOf(id, clip.id))
    const isThere = ({ id }: TimelineClip) => there.has(id)
    const [at, there] = [row.indexOf(clip), byId(all)]
    const before = row.slice(0, at).findLast(isThere)
    const next = row.slice(at).find(isThere)
    const end = before ? clipEnd(there.get(before.id)!) : 0
    const beside = next ?? before
    const by = beside ? there.get(beside.id)!.start - beside.start : 0
    // Others may have left its place empty.
    const isFree = by === 0 && end <= clip.start + ROUNDING
    const behind = before && !isFree ? end + clip.start - clipEnd(before) : Math.max(0, clip.start + by)
    const start = pieces.length ? Math.min(...pieces.map((piece) => piece.start)) : behind
    const first = pieces[0] ?? all.find((other) => other.start >= start - 1e-6)
    const place = first ? all.indexOf(first) : all.length
    return all.toSpliced(place, 0, { ...clip, start })
  }, inTimeOrder(track.clips) as TimelineClip[])
  return { ...track, clips }
}

/** What others have made of its length, pace and pictures is taken back where the own edit says something of these. */
function asPlayed(clip: TimelineClip, old?: TimelineClip, own?: Change): TimelineClip {
  if (!old || !PLAYED.some((field) => field !== 'start' && own?.inside?.[field])) return clip
  const start = isSameTime(clipEnd(clip), clipEnd(old)) ? old.start : clip.start
  return { ...dropFields(withMovedTimes(clip, old)(clip), PLAYED), ...pick(old, PLAYED), start }
}

/** With the tracks, empty, that others have deleted while the own edit did something to clips there. */
function tracksFor(edit: Change, { id, tracks }: Composition, old: readonly TimelineTrack[] = []) {
  const edits = edit.inside?.compositions?.inside?.[id]?.inside?.tracks?.inside ?? {}
  const isGone = (track: TimelineTrack) =>
    edits[track.id]?.inside?.clips?.inside && tracks.every((other) => other.id !== track.id)
  const left = old.filter((track) => !isGone(track))
  const back = old.map((track) => (isGone(track) ? { ...track, clips: [] } : track))
  return changed(tracks, changeBetween(left, back) ?? {})
}

/** What others have added, or cut anew, goes as far as the own edit has moved what they did it to. */
function newOnesAlong(
  compositions: readonly Composition[],
  { compositions: before = [] }: SharedContent,
  { compositions: own = [] }: SharedContent,
): Composition[] {
  const [then, now] = [before, own].map((all) => byId(clipsOf(all)))
  return compositions.map((composition) => {
    const film = inTimeOrder(composition.tracks.find(isMainTrack)?.clips ?? [])
    const moved = (clip: TimelineClip) => {
      if (then!.has(clip.id) || now!.has(clip.id)) return clip
      const whole = [...then!.keys()].find((id) => isPieceOf(clip.id, id))
      const id = whole ?? film.findLast((one) => then!.has(one.id) && one.start <= clip.start)?.id ?? ''
      const by = now!.has(id) && then!.has(id) ? now!.get(id)!.start - then!.get(id)!.start : 0
      return by === 0 ? clip : { ...clip, start: Math.max(0, clip.start + by) }
    }
    return withEachClip(composition, moved)
  })
}

/** With what lay over deleted pictures that are back, over them again. */
function withLayersBack(
  film: readonly Composition[],
  own: SharedContent,
  known: ReadonlyMap<string, TimelineClip>,
  deleted: readonly string[],
): Composition[] {
  const layersOn = wordsOf({ ...createEditorState(), ...own })
  return film.map((composition) => {
    const old = own.compositions?.find(({ id }) => id === composition.id)
    const main = old?.tracks.find(isMainTrack)
    const back = main?.clips.filter(({ id }) => deleted.some((one) => isOfClip(id, one))) ?? []
    if (!old || !main || back.length === 0) return composition
    const timeIn = timesIn(composition, old, main)
    const isOver = ({ start }: TimelineClip) =>
      back.some((clip) => clip.start <= start + ROUNDING && start < clipEnd(clip))
    const tracks = composition.tracks.map((track) => {
      const clips = byId(track.clips)
      const layers = old.tracks.filter(({ id }) => id === track.id).flatMap(layersOn)
      for (const clip of layers.filter(isOver)) {
        const now = known.has(clip.id) ? clips.get(clip.id) : clip
        if (now) clips.set(clip.id, { ...now, start: timeIn(clip.start) ?? now.start })
      }
      return { ...track, clips: [...clips.values()] }
    })
    return { ...composition, tracks }
  })
}

/** Whether somebody has taken back the cut between a clip and the one before it. */
function isJoinedInto(part: TimelineClip, whole: TimelineClip): boolean {
  const [own, all] = [part, whole].map(sourceRangeOf)
  const isOfOne = uncutId(part.id) === uncutId(whole.id) && !isPieceOf(whole.id, part.id)
  return isOfOne && all!.in < own!.in + SAME_TIME_S && own!.out < all!.out + SAME_TIME_S
}

/**
 * The own version of what others have cut or deleted meanwhile: theirs is taken back, and the own edit made there. All
 * else that they have done stays.
 */
export function keptVersion(edit: Change, before: SharedContent, common: SharedContent): Change | null {
  const { compositions: shared = [], linkedPairs = [] } = common
  const edits = clipChanges(edit)
  const [known, now] = [before.compositions ?? [], shared].map((all) => byId(clipsOf(all)))
  // What a cut has only moved along isn't meant.
  const inWork = clipsInWork(edit)
  const touched = new Set(inWork.length > 0 ? inWork : edits.keys())
  // A picture comes back with its sound.
  for (const { videoClipId, audioClipId } of before.linkedPairs ?? [])
    if (touched.has(videoClipId) && !now!.has(videoClipId)) touched.add(audioClipId)
  const gone = [...known!.values()].filter(({ id }) => !now!.has(id))
  // A film of a clip shows it as it was.
  const isFilmed = ({ id, renderedFrom }: TimelineClip) =>
    renderedFrom && touched.has(id) && !known!.get(id)?.renderedFrom
  const isMeant = (whole: TimelineClip) =>
    isFilmed(whole) || gone.some((part) => touched.has(part.id) && isJoinedInto(part, whole))
  const wholes = [...now!.values()].filter(isMeant)
  const parts = gone.filter((part) => wholes.some((whole) => isJoinedInto(part, whole)))
  for (const { id } of [...wholes, ...parts]) touched.add(id)
  // What it cuts or deletes may lie on another track by now.
  const ready = (clip: TimelineClip) => {
    const own = edits.get(clip.id)
    return own?.to === null || wholes.includes(clip) ? [] : asPlayed(clip, known!.get(clip.id), own)
  }
  const compositions = shared.map((composition) => withEachClip(composition, ready))
  const there = idsOf(compositions)
  const isLost = ({ id }: TimelineClip) => touched.has(id) && !there.has(id)
  const then = new Map(before.compositions?.map((composition) => [composition.id, composition]))
  const lost = new Set<string>()
  const whole = compositions.map((composition) => {
    const home = then.get(composition.id)?.tracks
    const old = new Map(home?.map((track) => [track.id, track]))
    const tracks = tracksFor(edit, composition, home).map((track) => {
      const gone = old.get(track.id)?.clips.filter(isLost) ?? []
      for (const { id } of gone) lost.add(id)
      return gone.length > 0 ? withWhole(track, old.get(track.id)!, gone) : track
    })
    return { ...composition, tracks }
  })
  const isOfLost = ({ videoClipId, audioClipId }: LinkedPair) =>
    [...lost].some((id) => isOfClip(videoClipId, id) || isOfClip(audioClipId, id))
  const pairs = [
    ...linkedPairs.filter((pair) => !isOfLost(pair)),
    ...(before.linkedPairs ?? []).filter(isOfLost),
  ]
  // Others may have laid a piece on another track.
  const isPart = ({ id }: TimelineClip) => [...lost].some((one) => isPieceOf(id, one))
  const alone = whole.map((composition) => withEachClip(composition, (clip) => (isPart(clip) ? [] : clip)))
  const restored = { ...common, linkedPairs: pairs, compositions: withClipsApart(alone, pairs, [common]) }
  const own = withEdit(before, edit)
  const made = withEdit(restored, inPlace(edit, before, restored))
  const along = newOnesAlong(made.compositions ?? [], before, own)
  const film = withClipsApart(along, pairs, [common, own, restored])
  const isOnlyMoved = (id: string) => ![...inWork, ...wholes.map((clip) => clip.id)].includes(id)
  const withWords = wordsBesideFilm(made, common, film, isOnlyMoved)
  const deleted = [...lost].filter((id) => ![...now!.keys()].some((other) => isPieceOf(other, id)))
  return changeBetween(common, { ...made, compositions: withLayersBack(withWords, own, now!, deleted) })
}
