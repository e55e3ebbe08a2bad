import { areOfOneClip, type TimelineClip } from '@/common/project'

type ScaledClip = Pick<TimelineClip, 'id' | 'props' | 'parentClipId' | 'parentPieces'>

const factorsOf = ({ props = {} }: Pick<ScaledClip, 'props'>): [number, number] => [
  Number(props.scaleX ?? props.scale ?? 100) / 100,
  Number(props.scaleY ?? props.scale ?? 100) / 100,
]

export const parentIdOf = ({ parentClipId }: Pick<ScaledClip, 'parentClipId'>) => parentClipId || undefined

/** Which of these clips another one follows: of the pieces of a cut one, that which is there. */
export function parentAmong<Clip extends Pick<TimelineClip, 'id'>>(
  clip: Omit<ScaledClip, 'id'>,
  clips: readonly Clip[],
): Clip | undefined {
  const parentId = parentIdOf(clip)
  if (!parentId) return undefined
  return (
    clips.find(({ id }) => id === parentId) ??
    clips.find(({ id }) => clip.parentPieces?.includes(id)) ??
    // Somebody else may have cut it meanwhile, or taken its cut back.
    clips.find(({ id }) => areOfOneClip(id, parentId))
  )
}

/** Whether a clip follows another one, also by way of those between them. */
export function follows(
  clip: Pick<ScaledClip, 'parentClipId'>,
  leaderId: string,
  find: (id: string) => Pick<ScaledClip, 'parentClipId'> | undefined,
): boolean {
  const seen = new Set<string>()
  let id = parentIdOf(clip)
  while (id && !seen.has(id)) {
    if (id === leaderId) return true
    seen.add(id)
    const leader = find(id)
    id = leader && parentIdOf(leader)
  }
  return false
}

/** How much larger than itself a clip is drawn, with all the clips that it follows. */
export function computeEffectiveScale(
  clip: ScaledClip,
  clips: readonly ScaledClip[] = [],
  factor = 1,
): number {
  let [x, y] = factorsOf(clip)
  const seen = new Set<ScaledClip>()
  let parent = parentAmong(clip, clips)
  while (parent && !seen.has(parent)) {
    seen.add(parent)
    const [px, py] = factorsOf(parent)
    x *= px
    y *= py
    parent = parentAmong(parent, clips)
  }
  return Math.max(Math.abs(x), Math.abs(y)) * factor
}
