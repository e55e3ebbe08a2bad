/*
 * Slip, slide, rate stretch and roll as gestures on a held clip. The start of a gesture captures
 * the clip as it was pressed, and its steps work out a total from there instead of an increment.
 * That is why the edits go through drag.anew, which replaces the previous edit instead of adding
 * to it. Slip and roll remember the last value they sent and stay quiet while it is unchanged;
 * slide and rate stretch send on every step that gets that far.
 */
import { clipEnd, isMainTrack, mediumOf } from '@/common/project'
import { clampSpeedRate, DEFAULT_SPEED, formatSpeedRate } from '@/common/speed'
import { shownFrameTime } from '@/common/timeline'
import { type ClipGesture, type GestureDefinition, tooltipAt } from './drag'
import { clipAfter, clipBefore, rollDelta, rollLimits } from './roll'
import { slippedRange } from './slip'
import { stretchIn } from './source'
import { roomAround } from './trim'

const MIN_STRETCHED = 0.1

const seconds = (value: number) => `${value.toFixed(2).replace('.', ',')} s`
/**
 * Zero counts as positive: 0 gives "+0,00 s" and -1.5 gives "−1,50 s".
 */
const signed = (value: number) => `${value < 0 ? '\u2212' : '+'}${seconds(Math.abs(value))}`

export const slip: GestureDefinition = {
  start(drag) {
    const { clip, source } = drag
    let applied = 0
    return {
      step(travel, point) {
        // The travel is in timeline seconds and the range in source seconds, so at a rate of 2
        // half a second of travel asks for one second of source.
        const range = slippedRange(source, drag.moved(0, travel) * source.rate)
        // Read back from the held range, so the edit and the tooltip get what the source allowed
        // and not what the pointer asked for.
        const amount = range.in - source.in
        if (amount !== applied) {
          drag.anew(() =>
            drag.dispatch({ type: 'SLIP_CLIP', payload: { clipId: clip.id, slipAmount: amount } }),
          )
          applied = amount
        }
        // Past a short working file it plays the long one.
        const clipA = drag.latest() ?? clip
        const mediaA = mediumOf(clipA, drag.editor.getState().media) ?? null
        // The monitor shows both ends of the clip, taken after the edit so that they match the new
        // range.
        const [timeA, timeB] = [0, clipA.duration].map((time) => shownFrameTime(clipA, time, mediaA))
        drag.dispatch({ type: 'SET_TRIM_MONITOR', payload: { mode: 'slip', clipA, mediaA, timeA, timeB } })
        drag.show({
          tooltip: {
            ...tooltipAt(point),
            text: `Slip ${signed(amount)}`,
            detail: `Spielraum ${seconds(range.in - source.from)} | ${seconds(source.to - range.out)}`,
          },
        })
      },
      // The steps set the monitor even when nothing was slipped, so it has to be cleared however
      // the gesture ends.
      leave: () => drag.dispatch({ type: 'CLEAR_TRIM_MONITOR' }),
    }
  },
}

export const slide: GestureDefinition = {
  start(drag) {
    const { clip, track } = drag
    return {
      step(travel, point) {
        const payload = { clipId: clip.id, trackId: track.id, slideAmount: drag.moved(0, travel) }
        drag.anew(() => drag.dispatch({ type: 'SLIDE_CLIP', payload }))
        // The neighbours may have held the clip back.
        const moved = (drag.latest()?.start ?? clip.start) - clip.start
        drag.show({
          tooltip: {
            ...tooltipAt(point),
            text: `Slide ${signed(moved)}`,
            detail: `Start ${seconds(clip.start + moved)}`,
          },
        })
      },
    }
  },
}

const rateStretch = (edge: 'start' | 'end'): GestureDefinition => ({
  start(drag) {
    const { clip, track, source } = drag
    const room = isMainTrack(track) ? null : roomAround(track.clips, clip)
    // The longest duration that covers no neighbour, measured from the edge that stays. On the
    // main track nothing limits it.
    const longest = !room
      ? Number.POSITIVE_INFINITY
      : edge === 'end'
        ? room.latest - clip.start
        : clipEnd(clip) - room.earliest
    const stretch = source.out - source.in
    // A clip that is already shorter than the minimum keeps its own length as the limit; otherwise
    // the first step would make it longer.
    const shortest = Math.min(MIN_STRETCHED, clip.duration)
    return {
      step(travel, point) {
        // Without a positive source length there is no usable rate to work out.
        if (!(stretch > 0)) return
        const wanted =
          edge === 'end'
            ? drag.moved(clipEnd(clip), travel) - clip.start
            : clipEnd(clip) - drag.moved(clip.start, travel)
        // Four source seconds stretched over two timeline seconds give a rate of 2. The clamp may
        // hold the rate back, and then the edge no longer follows the pointer.
        const rate = clampSpeedRate(stretch / Math.min(longest, Math.max(shortest, wanted)))
        const speed = { ...DEFAULT_SPEED, ...clip.speed, mode: 'standard' as const, rate }
        // The edge opposite the dragged one stays in place.
        const payload = { clipId: clip.id, speed, keeps: edge === 'start' ? 'end' : 'start' } as const
        drag.anew(() => drag.dispatch({ type: 'UPDATE_CLIP_SPEED', payload }))
        drag.show({ tooltip: { ...tooltipAt(point), text: formatRate(rate) } })
      },
      // The linked sound may have grown over the next one on its track.
      finish: () => drag.dispatch({ type: 'CLEANUP_TRACK_OVERLAPS', payload: { trackId: track.id } }),
    }
  },
})

const formatRate = (rate: number) =>
  rate >= 10 ? formatSpeedRate(Math.round(rate)) : `${rate.toFixed(2).replace('.', ',')}x`

export const rateStretchStart = rateStretch('start')
export const rateStretchEnd = rateStretch('end')

const NOTHING: ClipGesture = { step() {} }

const roll = (edge: 'left' | 'right'): GestureDefinition => ({
  cut: edge === 'left' ? 'start' : 'end',
  start(drag) {
    const { clip, track } = drag
    const [left, right] =
      edge === 'left' ? [clipBefore(track.clips, clip), clip] : [clip, clipAfter(track.clips, clip)]
    // At the first or last clip there is no second side to roll against.
    if (!left || !right) return NOTHING
    const state = drag.editor.getState()
    const sourceOf = (side: typeof left) => stretchIn(state, side)
    // Worked out once from the clips as pressed; the edits made during the drag do not shift the
    // limits.
    const { min, max } = rollLimits(left, sourceOf(left), right, sourceOf(right), state.fps)
    const origin = edge === 'left' ? clip.start : clipEnd(clip)
    // Starting at the origin means that a press without movement sends no edit, while coming back
    // to the origin later still does.
    let last = origin
    return {
      step(travel, point) {
        const held = drag.moved(origin, travel)
        const snap = drag.snap('lead', held)
        const candidate = snap ?? held
        const editPoint = Math.min(max, Math.max(min, candidate))
        // With a maximum of 8 and a snap point at 8.2 the cut stays at 8, counts as blocked and
        // shows no snap line.
        const blocked = candidate > max || candidate < min
        drag.show({
          snapTime: blocked ? null : snap,
          tooltip: { ...tooltipAt(point), text: rollDelta(editPoint - origin), blocked },
        })
        // Comes after the tooltip, which has to follow the pointer even while the cut is held.
        if (editPoint === last) return
        last = editPoint
        const payload = { leftClipId: left.id, rightClipId: right.id, trackId: track.id, editPoint }
        drag.anew(() => drag.dispatch({ type: 'ROLL_EDIT', payload }))
      },
    }
  },
})

export const rollLeft = roll('left')
export const rollRight = roll('right')
