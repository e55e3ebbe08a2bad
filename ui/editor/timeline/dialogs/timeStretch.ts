import { actionWith, isEndless } from '@/common/editing'
import type { EditorState, TimelineClip } from '@/common/project'
import { DEFAULT_SPEED, playedSourceLength } from '@/common/speed'
import { onFrame } from '@/common/time'
import { chosenWith } from '@/ui/editor/commands'
import { speedEdits } from '@/ui/editor/kit'

/** All chosen clips that move as the clicked one does, or stand still. */
export const stretchedWith = (state: EditorState, clip: TimelineClip) =>
  chosenWith(state, clip, (one) => isEndless(one) === isEndless(clip))

/** So many percent as long. What stands still lasts whole pictures: hundreds of photos would drift away from their song. */
export function stretchActions(meant: ReturnType<typeof stretchedWith>, percent: number, fps: number) {
  const rateOf = (clip: TimelineClip) => {
    const played = playedSourceLength(clip)
    const whole = isEndless(clip) && onFrame((played * percent) / 100, fps)
    return whole ? played / whole : 100 / percent
  }
  const speedFor = (clip: TimelineClip) =>
    ({ ...DEFAULT_SPEED, ...clip.speed, mode: 'standard', rate: rateOf(clip) }) as const
  const tracks = [...new Set(meant.map(({ track }) => track))]
  return [
    ...speedEdits(tracks, new Map(meant.map(({ clip }) => [clip.id, speedFor(clip)]))),
    ...tracks.map(({ id: trackId }) => actionWith('CLEANUP_TRACK_OVERLAPS', { trackId })),
  ]
}
