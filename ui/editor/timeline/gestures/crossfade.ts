import { hundredths } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import { CUT_TOLERANCE_S, SAME_TIME_S, sharedTime, type TimelineClip } from '@/common/project'

const SHORTEST = 0.01

/**
 * Crossfades between a dropped sound and the neighbours that it touches or overlaps. Those that lay beside it in the
 * same way before the drag keep the cut that they had.
 */
export function crossfadesOnDrop(
  dropped: TimelineClip,
  clips: readonly TimelineClip[],
  clipsBefore: readonly TimelineClip[] = [],
): EditorAction[] {
  const startsBefore = new Map(clipsBefore.map(({ id, start }) => [id, start]))
  const movedBy = ({ id, start }: TimelineClip) => start - (startsBefore.get(id) ?? Number.NaN)
  const actions: EditorAction[] = []
  for (const other of clips) {
    if (other.id === dropped.id || Math.abs(movedBy(other) - movedBy(dropped)) < SAME_TIME_S) continue
    // Negative while there is a gap between the two.
    const overlap = sharedTime(dropped, other)
    if (overlap <= -CUT_TOLERANCE_S) continue
    const [first, second] = dropped.start <= other.start ? [dropped, other] : [other, dropped]
    if (second.crossfadeIn?.linkedClipId === first.id) continue
    const wanted = overlap > 0 ? Math.min(overlap / 2, 1) : 0.5
    const duration = Math.min(first.duration, second.duration, wanted)
    if (duration <= SHORTEST) continue
    actions.push(
      actionWith('ADD_AUDIO_CROSSFADE', {
        clipId1: first.id,
        clipId2: second.id,
        duration: hundredths(duration),
        type: 'constantPower',
      }),
    )
  }
  return actions
}
