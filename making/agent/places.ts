import { hundredths, isNumber, isRecord } from '@/common/basics'
import { allClips, type EditorAction, whereNow } from '@/common/editing'
import { clipEnd, type EditorState, isSameTime, type TimelineClip } from '@/common/project'
import { placesOf } from './replyTimes'

type Tracks = Pick<EditorState, 'tracks'>

/** Such times are worked out from where a clip lies and what it plays. */
const CUTS = ['newDuration', 'newInPoint', 'newOutPoint', 'splitTime', 'freezeTime'] as const

const placeOf = ({ start, duration, inPoint = 0, outPoint = inPoint + duration }: TimelineClip) =>
  `starts at ${start}s, lasts ${duration}s and plays ${inPoint}s to ${outPoint}s of its source`

export const placesIn = (state: Tracks): ReadonlyMap<string, string> =>
  new Map(allClips(state.tracks).map((clip) => [clip.id, placeOf(clip)]))

/** The clips that changes cut at given times: whoever has cut them by hand meanwhile wants them to stay so. */
export function clipsCutBy(actions: readonly EditorAction[], state: Tracks): string[] {
  const cut = actions.flatMap(({ payload }) => {
    if (!isRecord(payload)) return []
    const { clipId, inTime, outTime, trackIds } = payload
    if (CUTS.some((field) => isNumber(payload[field]))) return [clipId]
    if (clipId || !isNumber(inTime) || !isNumber(outTime)) return []
    return state.tracks
      .filter(({ id }) => !Array.isArray(trackIds) || trackIds.includes(id))
      .flatMap((track) => track.clips.filter((clip) => clip.start < outTime && clipEnd(clip) > inTime))
      .map(({ id }) => id)
  })
  const ids = new Set<unknown>(cut)
  return allClips(state.tracks).flatMap(({ id }) => (ids.has(id) ? id : []))
}

/** What a model knows of the clips while people go on editing by hand. */
export function createKnownPlaces(first: EditorState) {
  let known = new Map(placesIn(first))
  let last = first
  let byHand: [was: EditorState, is: EditorState][] = []
  const look = (state: EditorState) => {
    known = new Map(placesIn(state))
    last = state
    byHand = []
  }
  return {
    look,
    /** Its own changes are no news to it. */
    follow(before: EditorState, after: EditorState) {
      byHand.push([last, before])
      last = after
      const was = placesIn(before)
      for (const [id, place] of placesIn(after)) if (known.get(id) === was.get(id)) known.set(id, place)
    },
    /** Why changes don't fit any more: what they cut, or are to lie on, was changed by hand. It is told once. */
    newsFor(actions: readonly EditorAction[], state: EditorState): string | null {
      const edits = [...byHand, [last, state] as const].filter(([was, is]) => was.tracks !== is.tracks)
      for (const time of placesOf(actions, state))
        for (const [was, is] of edits) {
          const now = whereNow(was, is)(time)
          if (isSameTime(now.time, time) && now.isThere === whereNow(was, was)(time).isThere) continue
          look(state)
          return `not done: the user has changed the film by hand meanwhile, and what lay at ${time}s ${now.isThere ? `lies at ${hundredths(now.time)}s now` : 'is gone'}. Work out the times of this call anew`
        }
      const now = placesIn(state)
      const id = clipsCutBy(actions, state).find((cut) => now.get(cut) !== known.get(cut))
      if (!id) return null
      known.set(id, now.get(id)!)
      return `not done: the user has changed clip ${id} by hand meanwhile. It now ${now.get(id)}. Keep what the user did, and work out the times of this call anew`
    },
  }
}

export type KnownPlaces = ReturnType<typeof createKnownPlaces>
