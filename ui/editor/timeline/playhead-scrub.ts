import { HEADER_WIDTH } from './geometry'
import { followPointer } from './pointer-drag'
import { audioScrub } from './scrub-engine'
import { clipEdgeTimes, keyframeTimes, SnapHold } from './snapping'
import type { Stage } from './stage'

/** Drags the playhead along the tracks, with sound; playback goes on afterwards when it ran before. */
export function startPlayheadScrub(
  stage: Stage,
  event: PointerEvent,
  moveLine: (time: number) => void,
  onEnd: () => void,
) {
  const { editor } = stage
  const { playhead } = editor
  const wasPlaying = playhead.playing
  const withSound = editor.getState().audioScrubEnabled !== false
  const hold = new SnapHold()
  if (wasPlaying) playhead.pause()
  if (withSound) audioScrub.startScrub()

  let lastSnap: number | null = null
  const seek = (time: number) => {
    moveLine(time)
    playhead.seek(time)
  }
  const stop = () => {
    if (withSound) audioScrub.stopScrub()
    if (wasPlaying) playhead.play()
    onEnd()
  }

  followPointer(event.pointerId, {
    move({ clientX }) {
      const areaLeft = stage.area?.getBoundingClientRect().left ?? 0
      if (clientX < areaLeft + HEADER_WIDTH) return seek(0)
      const { snapping, projectDuration, trackControls } = editor.getState()
      const end = projectDuration > 0 ? projectDuration : Number.POSITIVE_INFINITY
      const time = Math.min(end, Math.max(0, stage.timeAt(clientX)))
      const tracks = stage.tracks()
      const snap = snapping
        ? hold.snap(
            time,
            [
              0,
              ...(projectDuration > 0 ? [projectDuration] : []),
              ...clipEdgeTimes(tracks),
              ...keyframeTimes(tracks),
            ],
            editor.zoom.pxPerSec,
          )
        : null
      const held = snap !== null && snap === lastSnap
      lastSnap = snap
      seek(Math.min(end, snap ?? time))
      if (withSound && !held) audioScrub.scrub(snap ?? time, tracks, trackControls)
    },
    end: stop,
  })
}
