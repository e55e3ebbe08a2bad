/*
 * Moves a single clip by editing the timeline while it is still held. Each step works out the
 * start at which the pointer holds it, dispatches a move for the clip or for the main track
 * picture it is linked to, and draws the clip away from its edited place by the distance that
 * remains. Over another track or a new one a step dispatches no move to it; letting go lays the
 * clip there.
 */
import { isCaption } from '@/common/captions'
import { nearestFree } from '@/common/editing'
import { isMainTrack, type TimelineTrack } from '@/common/project'
import { findClip } from '../selection'
import type { ClipDrag } from './drag'
import {
  catchingWithin,
  layElsewhere,
  type MoveContext,
  type Mover,
  showLanding,
  snappedStart,
  trackUnder,
} from './moveContext'
import { placeInGap, type SequencePlace, sequencePlace, startOnMainTrack } from './sequencePlace'
import type { MagneticTarget } from './targets'

/** The clip that the main track moves: a sound linked to one of its pictures lies where that one does. */
function leaderOnMain({ clip, track, editor }: ClipDrag, tracks: readonly TimelineTrack[]) {
  if (isMainTrack(track)) return { clip, track }
  const pair = editor.getState().linkedPairs.find(({ audioClipId }) => audioClipId === clip.id)
  const picture = pair && findClip(tracks, pair.videoClipId)
  return picture && isMainTrack(picture.track) ? picture : null
}

/** A single clip takes its new place while it is still held. */
export function clipMover(context: MoveContext): Mover {
  const { drag } = context
  const { clip, track } = drag
  const leader = leaderOnMain(drag, context.tracks())
  const others = track.clips.filter((other) => other.id !== clip.id)
  let start = clip.start
  let elsewhere: MagneticTarget | null = null
  let place: SequencePlace | null = null

  const moveTo = (clipId: string, { start: newStart, ...where }: SequencePlace) =>
    drag.dispatch({ type: 'MOVE_CLIP', payload: { clipId, newStart, ...where } })

  // An empty stretch under the held clip wins over the cuts between clips. Null stands for the
  // place the lead has already, so no move is dispatched for it.
  const placeOf = (lead: NonNullable<typeof leader>, held: number): SequencePlace | null => {
    const inGap = placeInGap(lead.track.clips, lead.clip, held, catchingWithin(drag))
    if (inGap === null) return sequencePlace(lead.track.clips, new Set([lead.clip.id]), lead.clip.start, held)
    return inGap === lead.clip.start ? null : { start: inGap, intoGap: true }
  }

  /** The main track's clips give way at once; every step starts from how they lay at the press. */
  const arrange = (lead: NonNullable<typeof leader>) => {
    // The lead travels as far as the held clip: if a sound at 12 is held at 15, its picture at 10
    // counts as held at 13.
    const held = lead.clip.start + start - clip.start
    const next = elsewhere ? null : placeOf(lead, held)
    // An unchanged place dispatches nothing. Over another track the next place is null, so a move
    // already made is taken back by the restart and no new one follows.
    if (next?.start === place?.start && next?.beforeClipId === place?.beforeClipId) return
    if (place) drag.restart()
    place = next
    if (place) moveTo(lead.clip.id, place)
  }

  const landingOn = (target: TimelineTrack) =>
    isMainTrack(target)
      ? startOnMainTrack(target, clip, start, catchingWithin(drag))
      : isCaption(clip)
        ? start
        : nearestFree(target.clips, clip.duration, start)

  return {
    step(held) {
      elsewhere = held.elsewhere
      // Nothing on the packed track lies where it is held, so there is nothing to snap to.
      const isPacked = leader !== null && !elsewhere
      start = isPacked ? Math.max(0, drag.moved(clip.start, held.travel)) : snappedStart(drag, held.travel)
      if (isPacked) drag.show({ snapTime: null })
      if (leader) arrange(leader)
      else if (!elsewhere) {
        // The clip itself is left out of the others, or its own old place would count as taken.
        const free = nearestFree(others, clip.duration, start)
        if (free !== drag.latest()?.start) drag.anew(() => moveTo(clip.id, { start: free }))
      }

      const now = drag.latest()?.start ?? start
      const target = trackUnder(context, held)
      const landing = target ? landingOn(target) : now
      showLanding(context, held, elsewhere ? target : track, landing, {
        duration: clip.duration,
        drawnAt: start,
      })
      // The edit has put the clip at `now`, so only the rest is drawn: held at 12 but laid at 10,
      // with 50 pixels per second, it is shifted by 100.
      drag.shift([clip.id], (start - now) * drag.pxPerSec(), held.shiftY)
    },
    finish() {
      if (!elsewhere) return
      const trackId = elsewhere.type === 'track' && elsewhere.trackId
      const target = context.tracks().find(({ id }) => id === trackId)
      // For a new track no target is found, so it gets the held start, as does a track other than
      // the main one.
      const newStart = target && isMainTrack(target) ? landingOn(target) : start
      layElsewhere(context, elsewhere, [{ clipId: clip.id, newStart }])
    },
  }
}
