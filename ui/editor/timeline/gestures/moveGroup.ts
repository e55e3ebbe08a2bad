import { isCaption } from '@/common/captions'
import { freeOffset } from '@/common/editing'
import { inTimeOrder, isMainTrack, type TimelineClip, type TimelineTrack, trackEnd } from '@/common/project'
import { findClip } from '../selection'
import {
  type HeldAt,
  layElsewhere,
  type MoveContext,
  type Mover,
  showLanding,
  snappedStart,
  trackUnder,
} from './moveContext'
import { type SequencePlace, sequencePlace } from './sequencePlace'
import type { MagneticTarget } from './targets'

const lengthOf = (clips: readonly TimelineClip[]) => clips.reduce((length, clip) => length + clip.duration, 0)

/**
 * Several clips keep their places to each other. They are only drawn elsewhere until they are let go. `leads`
 * are those of them that do not follow another one by themselves.
 */
export function groupMover(
  context: MoveContext,
  group: readonly TimelineClip[],
  leads: readonly TimelineClip[],
): Mover {
  const { drag, tracks } = context
  const { clip } = drag
  const ids = new Set(group.map((member) => member.id))
  const firstStart = Math.min(...group.map((member) => member.start))
  const main = tracks().find(isMainTrack)
  const inSequence = inTimeOrder(main?.clips.filter((member) => ids.has(member.id)) ?? [])
  let offset = 0
  let elsewhere: HeldAt['elsewhere'] = null
  let place: SequencePlace | null = null

  const leadIds = new Set(leads.map(({ id }) => id))
  const isFollower = ({ id }: TimelineClip) => ids.has(id) && !leadIds.has(id)

  /** The tracks on which they need room; the packed one makes it by itself, also for what goes with its pictures. */
  const crowded = (target: TimelineTrack | undefined): TimelineTrack[] => {
    if (!elsewhere && inSequence.length > 0) return []
    if (!elsewhere)
      return tracks()
        .filter((other) => !isMainTrack(other))
        .map((other) => ({ ...other, clips: other.clips.filter((member) => !isFollower(member)) }))
    return target && !isMainTrack(target) && !isCaption(clip)
      ? [{ ...target, clips: [...target.clips, ...leads] }]
      : []
  }

  const showPlace = (held: HeldAt, target: TimelineTrack | undefined) => {
    if (target && isMainTrack(target)) {
      const size = { duration: lengthOf(leads), drawnAt: firstStart + offset }
      return showLanding(context, held, target, trackEnd(target), size)
    }
    if (!place) return drag.show({ landing: null, tooltip: null })
    const size = { duration: lengthOf(inSequence), drawnAt: inSequence[0]!.start + offset }
    showLanding(context, held, main, place.start, size)
  }

  const moveElsewhere = (to: MagneticTarget) => {
    const isIntoFilm = to.type === 'track' && to.trackId === main?.id
    // There they go behind all others.
    const by = isIntoFilm ? trackEnd(main!) : offset
    const landings = inTimeOrder([...leads]).map(({ id, start }) => ({ clipId: id, newStart: start + by }))
    layElsewhere(context, to, landings)
  }

  /** Titles and music stay with the picture of the packed track that they lie over, which seldom lands where it is held. */
  const travelOf = ({ start }: TimelineClip) => {
    const below = inSequence.findLast((member) => member.start <= start) ?? inSequence[0]
    return below ? findClip(tracks(), below.id)!.clip.start - below.start : offset
  }

  return {
    step(held) {
      elsewhere = held.elsewhere
      const target = trackUnder(context, held)
      const wanted = snappedStart(drag, held.travel) - clip.start
      const rows = crowded(target)
      const free = rows.some(({ clips }) => clips.some(({ id }) => ids.has(id)))
        ? freeOffset(rows, ids, wanted)
        : wanted
      if (free !== wanted) drag.show({ snapTime: null })
      offset = Math.max(free, -firstStart)
      const from = inSequence[0]?.start ?? 0
      place =
        main && inSequence.length && !elsewhere ? sequencePlace(main.clips, ids, from, from + offset) : null
      showPlace(held, target)
      drag.shift([...ids], offset * drag.pxPerSec(), held.shiftY)
    },
    finish() {
      if (elsewhere) return moveElsewhere(elsewhere)
      if (place) {
        const { start: newStart, ...where } = place
        const moves = inSequence.map(({ id }) => ({ clipId: id, newStart, ...where }))
        drag.dispatch({ type: 'MOVE_ALONG', payload: { moves } })
      }
      const others = leads
        .filter((member) => !inSequence.includes(member))
        .map((member) => ({ member, by: travelOf(member) }))
        .sort((a, b) => a.member.start - b.member.start)
      // The first to go are those in front, so that none lands on one that still has to move.
      const inTurn = [...others.filter(({ by }) => by < 0), ...others.filter(({ by }) => by > 0).reverse()]
      const moves = inTurn.map(({ member, by }) => ({ clipId: member.id, newStart: member.start + by }))
      drag.dispatch({ type: 'MOVE_ALONG', payload: { moves } })
    },
  }
}
