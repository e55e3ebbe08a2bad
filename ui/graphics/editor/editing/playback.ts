import { useEffect } from 'react'
import { type FrameRate, findComp, type GraphicCompBody } from '@/common/graphics'
import {
  frameToTicks,
  quantizeTicks,
  secondsToTicks,
  TICK_SNAP_TOLERANCE,
  ticksToFrame,
  ticksToSeconds,
} from '@/common/time'
import { type PlayheadClock, useEditor, usePlayheadContext } from '@/ui/editor/state'
import { graphicViewStore } from '../view'
import { documentOf, resolveActiveCompId } from './useGraphicEditor'

type Clock = Pick<PlayheadClock, 'getTime' | 'playing' | 'play' | 'pause' | 'seek'>
type Timed = Pick<GraphicCompBody, 'fps' | 'duration' | 'workArea'>

/** Where playing stops: at the end of the work area, if there is one. */
export function playRangeEnd({ duration, workArea }: Timed): number {
  const [start, end] = workArea ?? []
  return Number.isFinite(end) && end > (start || 0) ? Math.min(duration, end) : duration
}

/** Start of the last frame that begins before a time. */
const lastFrameBefore = (end: number, fps: FrameRate) =>
  frameToTicks(Math.max(0, ticksToFrame(end - 1, fps)), fps)

/** A playing view steps from frame to frame; a resting one stands where it was put. */
function viewTicks(seconds: number, playing: boolean, fps: FrameRate | undefined): number {
  const ticks = secondsToTicks(seconds)
  if (!fps) return ticks
  const framed = quantizeTicks(ticks, fps)
  return playing || Math.abs(framed - ticks) <= TICK_SNAP_TOLERANCE ? framed : ticks
}

function restOnFrame(playhead: Clock, { fps }: Timed) {
  const ticks = secondsToTicks(playhead.getTime())
  const framed = quantizeTicks(ticks, fps)
  if (Math.abs(framed - ticks) > TICK_SNAP_TOLERANCE) playhead.seek(ticksToSeconds(framed))
}

export function togglePlayback(playhead: Clock | null | undefined, comp: Timed | null | undefined) {
  if (!playhead) return
  if (playhead.playing) {
    playhead.pause()
    if (comp) restOnFrame(playhead, comp)
    return
  }
  if (comp) {
    const end = playRangeEnd(comp)
    // Half a thousandth of a frame, for times that went through seconds.
    if (secondsToTicks(playhead.getTime()) + TICK_SNAP_TOLERANCE >= lastFrameBefore(end, comp.fps)) {
      const start = comp.workArea?.[0]
      playhead.seek(Number.isFinite(start) && start < end ? ticksToSeconds(start) : 0)
    }
  }
  playhead.play()
}

/** Keeps the playhead inside of the composition and, while it rests, on a frame. */
export function clampPlayhead(playhead: Clock, comp: Timed) {
  const ticks = secondsToTicks(playhead.getTime())
  const end = playhead.playing ? playRangeEnd(comp) : comp.duration
  if (ticks >= end) {
    if (playhead.playing) playhead.pause()
    playhead.seek(ticksToSeconds(lastFrameBefore(end, comp.fps)))
  } else if (!playhead.playing) restOnFrame(playhead, comp)
}

export function useClampPlayheadToComp(comp: GraphicCompBody | null) {
  const playhead = usePlayheadContext()
  useEffect(() => {
    if (!comp?.duration || !comp.fps) return
    playhead.setFPS(comp.fps.num / comp.fps.den)
    playhead.setDuration(ticksToSeconds(comp.duration))
    const clamp = () => clampPlayhead(playhead, comp)
    clamp()
    return playhead.subscribeTime(clamp)
  }, [playhead, comp])
}

/** The view's time follows the playhead. */
export function useGraphicTimeSync() {
  const editor = useEditor()
  useEffect(() => {
    const { playhead } = editor
    const follow = () => {
      const doc = documentOf(editor)
      const comp = findComp(doc, resolveActiveCompId(doc, graphicViewStore.get().activeCompId))
      graphicViewStore.set({ time: viewTicks(playhead.getTime(), playhead.playing, comp?.fps) })
    }
    follow()
    return playhead.subscribeTime(follow)
  }, [editor])
}
