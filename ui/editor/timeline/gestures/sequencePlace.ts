import { inTimeOrder, type TimelineClip } from '@/common/project'

/** Where dragged clips come to lie on the packed track. */
export interface SequencePlace {
  /** The clip that follows them, null for none. */
  beforeClipId: string | null
  start: number
}

/**
 * The cut nearest to where clips of the packed track are held, or null while that is their own place. Always
 * asked of the track as it was at the press: its clips give way while the drag goes on.
 */
export function sequencePlace(
  clips: readonly TimelineClip[],
  moved: ReadonlySet<string>,
  from: number,
  held: number,
): SequencePlace | null {
  let nearest: SequencePlace | null = null
  let distance = Math.abs(held - from)
  let cut = 0
  const consider = (beforeClipId: string | null) => {
    if (Math.abs(held - cut) >= distance - 1e-6) return
    nearest = { beforeClipId, start: cut }
    distance = Math.abs(held - cut)
  }
  for (const clip of inTimeOrder([...clips])) {
    if (moved.has(clip.id)) continue
    consider(clip.id)
    cut += clip.duration
  }
  consider(null)
  return nearest
}
