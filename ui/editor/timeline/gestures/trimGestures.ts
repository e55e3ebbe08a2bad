/*
 * Turns a dragged clip edge into trim edits. A gesture fixes the origin at the press, lets
 * trimStartTo or trimEndTo work out the clip for the pointer's time, and sends the result as a
 * complete set of new values. The plain trims ripple on the main track and stop at the neighbours
 * elsewhere. The ripple trims also ripple on other tracks and do not snap, except that a start
 * bound to the picture is handled as a plain trim.
 */
import { actionWith, isBoundToPicture } from '@/common/editing'
import { clipEnd, isMainTrack } from '@/common/project'
import type { ClipDrag, GestureDefinition } from './drag'
import { roomAround, type TrimmedClip, type TrimOrigin, trimEndTo, trimStartTo } from './trim'

function trimOrigin(drag: ClipDrag, ripples: boolean): TrimOrigin {
  const { clip, track, source } = drag
  // A rippling trim is not held by neighbours; the source and the shortest length still bound it.
  const room = ripples
    ? { earliest: Number.NEGATIVE_INFINITY, latest: Number.POSITIVE_INFINITY }
    : roomAround(track.clips, clip)
  const { fps } = drag.editor.getState()
  return { start: clip.start, duration: clip.duration, source, fps, ...room }
}

/** Takes the snap point only where the trim can really end there. */
function snapped(
  drag: ClipDrag,
  edge: 'lead' | 'trail',
  trimmed: TrimmedClip,
  trimTo: (time: number) => TrimmedClip,
): TrimmedClip {
  const edgeOf = (result: TrimmedClip) => (edge === 'lead' ? result.start : clipEnd(result))
  // Asks with the edge after trimming and not with the pointer, which may be far beyond the limit.
  const snap = drag.snap(edge, edgeOf(trimmed))
  const atSnap = snap === null ? null : trimTo(snap)
  // The snap point passes through the same limits. If the clip can end at 8 at most, a point at
  // 8.2 gives 8 again, so the snap is dropped and its line hidden. The tolerance absorbs rounding
  // in start plus duration.
  const holds = atSnap !== null && Math.abs(edgeOf(atSnap) - snap!) < 1e-6
  drag.show({ snapTime: holds ? snap : null })
  return holds ? atSnap : trimmed
}

const trimmedBy =
  (type: 'RIPPLE_TRIM_START' | 'RIPPLE_TRIM_CLIP' | 'TRIM_CLIP_FULL') =>
  ({ clip, track, anew, dispatch }: ClipDrag, trimmed: TrimmedClip) => {
    const { start: newStart, duration: newDuration, inPoint: newInPoint, outPoint: newOutPoint } = trimmed
    const payload = { clipId: clip.id, trackId: track.id, newStart, newDuration, newInPoint, newOutPoint }
    // The values are absolute and replace those of the step before.
    anew(() => dispatch(actionWith(type, payload)))
  }
const rippleStart = trimmedBy('RIPPLE_TRIM_START')
const rippleEnd = trimmedBy('RIPPLE_TRIM_CLIP')
const trimFull = trimmedBy('TRIM_CLIP_FULL')

export const trimStart: GestureDefinition = {
  cut: 'start',
  start(drag) {
    const ripples = isMainTrack(drag.track)
    const origin = trimOrigin(drag, ripples)
    const trimTo = (start: number) => trimStartTo(origin, start)
    return {
      step(travel) {
        const trimmed = trimTo(drag.moved(drag.clip.start, travel))
        // On the packed track the clip's place stays, so there is nothing that its start could snap to.
        if (ripples) rippleStart(drag, trimmed)
        else trimFull(drag, snapped(drag, 'lead', trimmed, trimTo))
      },
    }
  },
}

export const trimEnd: GestureDefinition = {
  cut: 'end',
  start(drag) {
    const ripples = isMainTrack(drag.track)
    const origin = trimOrigin(drag, ripples)
    const trimTo = (end: number) => trimEndTo(origin, end)
    return {
      step(travel) {
        // The end moves on the packed track too, so it snaps in both cases.
        const trimmed = snapped(drag, 'trail', trimTo(drag.moved(clipEnd(drag.clip), travel)), trimTo)
        if (ripples) rippleEnd(drag, trimmed)
        else trimFull(drag, trimmed)
      },
    }
  },
}

export const rippleTrimStart: GestureDefinition = {
  cut: 'start',
  start(drag) {
    // Hands over the whole gesture, so the track decides about rippling and the start may snap.
    if (isBoundToPicture(drag.editor.getState(), drag.clip)) return trimStart.start(drag)
    const origin = trimOrigin(drag, true)
    return { step: (travel) => rippleStart(drag, trimStartTo(origin, drag.moved(drag.clip.start, travel))) }
  },
}

export const rippleTrimEnd: GestureDefinition = {
  cut: 'end',
  start(drag) {
    const origin = trimOrigin(drag, true)
    return { step: (travel) => rippleEnd(drag, trimEndTo(origin, drag.moved(clipEnd(drag.clip), travel))) }
  },
}
