import { timelineEnd } from '@/common/timeline'
import { startPlayback } from '@/ui/editor/commands'
import type { EditorContextValue } from '@/ui/editor/state'

export const PLAYBACK_RATES = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 2, 4]

/** Starts or pauses; between In and Out when both are set. */
export function togglePlayback(editor: EditorContextValue) {
  const { playhead } = editor
  if (playhead.playing) return playhead.pause()
  const { timelineInPoint: start, timelineOutPoint: end, loopPlayback } = editor.getState()
  const chosenRate = playhead.playbackRate
  if (start !== null && end !== null && end > start) {
    const time = playhead.getTime()
    if (time < start || time >= end) playhead.seek(start)
    playhead.setPlayRangeEnd(loopPlayback ? null : end)
  } else playhead.setPlayRangeEnd(null)
  startPlayback(editor)
  // Starting sets the rate back, but a rate chosen before is meant for this playback.
  if (chosenRate > 0 && chosenRate !== 1) playhead.setPlaybackRate(chosenRate)
}

export function stepFrames({ getState, playhead }: EditorContextValue, frames: number) {
  const { fps, tracks } = getState()
  const time = playhead.getTime() + frames / (fps || 30)
  playhead.seek(Math.max(0, frames > 0 ? Math.min(timelineEnd(tracks), time) : time))
}
