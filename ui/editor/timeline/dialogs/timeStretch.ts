import { getOrMake } from '@/common/basics'
import { actionWith, isEndless } from '@/common/editing'
import type { EditorState, SpeedSettings, TimelineClip } from '@/common/project'
import { DEFAULT_SPEED, playedSourceLength } from '@/common/speed'
import { onFrame } from '@/common/time'
import { chosenWith } from '@/ui/editor/commands'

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
  const alike = new Map<string, { clipIds: string[]; speed: SpeedSettings }>()
  for (const { clip, track } of meant) {
    const speed = { ...DEFAULT_SPEED, ...clip.speed, mode: 'standard' as const, rate: rateOf(clip) }
    const key = track.id + JSON.stringify(speed)
    getOrMake(alike, key, () => ({ clipIds: [], speed })).clipIds.push(clip.id)
  }
  return [
    ...[...alike.values()].map((payload) => actionWith('UPDATE_CLIP_SPEED', payload)),
    ...[...new Set(meant.map(({ track }) => track.id))].map((trackId) =>
      actionWith('CLEANUP_TRACK_OVERLAPS', { trackId }),
    ),
  ]
}
