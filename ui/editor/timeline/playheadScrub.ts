import { onFrame } from '@/common/time'
import { timelineEnd } from '@/common/timeline'
import { startPlayback } from '@/ui/editor/commands'
import type { DragPoint } from './edgeScroll'
import { followPointer, type Press } from './pointerDrag'
import { audioScrub } from './scrubEngine'
import { clipEdgeTimes, keyframeTimes, SnapHold } from './snapping'
import type { Stage } from './stage'

/** Where a held pointer puts the playhead, caught by clip edges and keyframes. */
function playheadSeeker(stage: Stage) {
  const { editor } = stage
  const hold = new SnapHold()
  // Nothing is edited while the playhead is held.
  const tracks = stage.tracks()
  const end = timelineEnd(tracks) || Number.POSITIVE_INFINITY
  const points = [0, end, ...clipEdgeTimes(tracks), ...keyframeTimes(tracks)]
  let last: number | null = null
  return ({ clientX }: DragPoint) => {
    const { fps, snapping } = editor.getState()
    const pointed = stage.timeAt(clientX)
    const time = Math.min(end, Math.max(0, onFrame(pointed, fps)))
    const catches = snapping && pointed > 0
    const snap = catches ? hold.snap(time, points, editor.zoom.pxPerSec) : null
    const isHeld = snap !== null && snap === last
    last = snap
    editor.playhead.seek(snap ?? time)
    return { time: snap ?? time, isHeld }
  }
}

/** Playback stands still and the clips under the playhead sound as long as it is dragged. */
function startScrub({ editor }: Stage) {
  const { playhead } = editor
  const wasPlaying = playhead.playing
  const withSound = editor.getState().audioScrubEnabled !== false
  if (wasPlaying) playhead.pause()
  if (withSound) audioScrub.startScrub()
  return () => {
    if (withSound) audioScrub.stopScrub()
    if (wasPlaying) startPlayback(editor)
  }
}

export function scrub(stage: Stage, press: Press, from: 'line' | 'ruler', onClick?: () => void) {
  const seek = playheadSeeker(stage)
  let stop: (() => void) | undefined
  stage.isScrubbing = true
  if (from === 'line') stop = startScrub(stage)
  else seek(press)
  followPointer(press, {
    scrolls: { area: stage.area, axis: 'x' },
    movesAtOnce: from === 'ruler',
    move(point) {
      stop ??= startScrub(stage)
      const { time, isHeld } = seek(point)
      if (!isHeld) audioScrub.scrub(time)
    },
    end(hasMoved) {
      stop?.()
      stage.isScrubbing = false
      if (!hasMoved) onClick?.()
    },
  })
}

/** A press on the line holds it; a press on the ruler brings it there first. */
export const dragPlayhead = (stage: Stage, press: Press, onClick: () => void) =>
  scrub(stage, press, 'line', onClick)
