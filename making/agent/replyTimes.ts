import { hundredths, isNumber, recordIn } from '@/common/basics'
import { allClips, type EditorAction, whereNow } from '@/common/editing'
import { clipEnd, type EditorState, findClip, isOfClip, isSameTime, leadsFilm } from '@/common/project'
import { timelineEnd } from '@/common/timeline'
import { rowEnd } from './tools/core/clipPlace'
import { isAround } from './tools/takes'
import type { FilmTime } from './types'

/** Where changes cut the film. */
const cutsOf = (actions: readonly EditorAction[]): number[] =>
  actions.flatMap(({ type, payload }) => {
    const { inTime, outTime, splitTime, freezeTime, time } = recordIn(payload)
    return [inTime, outTime, splitTime, freezeTime, type === 'SPLIT_ALL_AT_TIME' && time].filter(isNumber)
  })

/** Where changes put something, or music gets another volume; in a film as long as before, clips only change places. */
export const placesOf = (actions: readonly EditorAction[], state: EditorState, isAsLong = false): number[] =>
  actions.flatMap(({ type, payload }) => {
    if (type === 'UPDATE_CLIP_KEYFRAMES') {
      const song = findClip(state.tracks, payload.clipId)?.clip
      const isLed = state.linkedPairs.some(({ audioClipId }) => audioClipId === payload.clipId)
      if (song?.type !== 'audio' || isLed) return []
      const known = new Set(song.keyframes?.volume?.map(({ time }) => time))
      const { volume = [] } = payload.keyframes ?? {}
      return volume.flatMap(({ time }) => (known.has(time) ? [] : song.start + time))
    }
    if (type === 'INSERT_FROM_SOURCE' || type === 'OVERWRITE_FROM_SOURCE') return payload?.targetTime ?? []
    if (type === 'ADD_CLIP_TO_TRACK') return payload.clip.start
    if (type === 'MOVE_CLIP' || type === 'MOVE_CLIP_BETWEEN_TRACKS' || type === 'TRIM_CLIP_FULL') {
      const isInRow = type === 'MOVE_CLIP' && (payload.beforeClipId !== undefined || payload.intoGap)
      const { start } = findClip(state.tracks, payload.clipId)?.clip ?? {}
      const stays = type === 'TRIM_CLIP_FULL' && start === payload.newStart
      return (isInRow && isAsLong) || stays ? [] : payload.newStart
    }
    const marker = type === 'UPDATE_MARKER' ? payload.updates : type === 'ADD_MARKER' ? payload : undefined
    return marker?.time ?? []
  })

/** A little before a cut there is the picture that ends with it. */
export const JUST_BEFORE_S = 0.1

export const rowOf = ({ tracks }: EditorState) => tracks.find(leadsFilm)?.clips ?? []
/** What earlier calls have put into the film. */
const addedTo = (first: EditorState, now: EditorState) =>
  rowOf(now).filter(({ id }) => !rowOf(first).some((one) => isOfClip(id, one.id)))

/** Where an earlier call has put something into the film or lets it begin, or behind what was its end. */
function isOnNew(time: number, first: EditorState, now: EditorState): boolean {
  const begins = ({ start }: { start: number }) => isSameTime(start, time)
  const isNew = rowOf(now).some(begins) || addedTo(first, now).some((clip) => isAround(clip, time))
  const isKnown = rowOf(first).some((clip) => begins(clip) || isSameTime(clipEnd(clip), time))
  return time > timelineEnd(first.tracks) || (isNew && !isKnown)
}

/** Calls of one reply have their times from the film as it was before the first of them. */
export function createReplyTimes() {
  let first: EditorState | undefined
  return {
    follow(before: EditorState) {
      first ??= before
    },
    /** Why a cut may hit something else than was meant, or something new come to lie elsewhere. */
    newsFor(actions: readonly EditorAction[], now: EditorState, given: [FilmTime, number][]): string | null {
      if (!first) return null
      const film = first
      const where = whereNow(film, now)
      const stays = (time: number, before = 0) => isSameTime(where(time - before).time + before, time)
      const isEnd = (time: number) => allClips(now.tracks).some((clip) => isSameTime(clipEnd(clip), time))
      const hasMoved = (time: number) => !stays(time) && !(isEnd(time) && stays(time, JUST_BEFORE_S))
      const inserts = actions.filter(({ type }) => type === 'INSERT_FROM_SOURCE')
      const next = addedTo(film, now).find(({ start }) =>
        placesOf(inserts, now).some((time) => isSameTime(time, start)),
      )
      if (next)
        return `not done: an earlier call of this reply has put ${next.id} there. Give ${clipEnd(next)}s to go on behind it, or call it again to go before it`
      const isAsLong = isSameTime(rowEnd(film), rowEnd(now))
      // The beginning of the film is that of now.
      const places = placesOf(actions, now, isAsLong).filter((time) => time > 0 && !isOnNew(time, film, now))
      const from = given.flatMap(([kind, time]) => (kind === 'from' ? time : []))
      // “Here” has gone along with its picture.
      const here = where(film.playheadPosition).time
      const isHere = (time: number) =>
        [here, now.playheadPosition].every((at) => isSameTime(at, time)) &&
        !given.some(([, at]) => at === time)
      // Other cuts follow from where clips lie now.
      const said = [now.playheadPosition, ...given.map(([, time]) => time)]
      const cuts = cutsOf(actions).filter((cut) => said.some((time) => Math.abs(time - cut) < JUST_BEFORE_S))
      const hit = [...from, ...cuts, ...places].find((time) => hasMoved(time) && !isHere(time))
      return hit === undefined
        ? null
        : `not done: an earlier call of this reply has moved what lay at ${hundredths(hit)}s to ${hundredths(where(hit).time)}s. Work out the times of this call anew, then call it again; of several ranges or places begin with the last`
    },
  }
}

export type ReplyTimes = ReturnType<typeof createReplyTimes>
