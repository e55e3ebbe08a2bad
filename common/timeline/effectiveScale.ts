import type { TimelineClip } from '@/common/project'

type ScaledClip = Pick<TimelineClip, 'id' | 'props' | 'parentClipId'>

const factorsOf = ({ props = {} }: Pick<ScaledClip, 'props'>): [number, number] => [
  Number(props.scaleX ?? props.scale ?? 100) / 100,
  Number(props.scaleY ?? props.scale ?? 100) / 100,
]

/** The clip that this one follows. Older projects keep it among the properties. */
export const parentIdOf = ({ props, parentClipId }: Pick<ScaledClip, 'props' | 'parentClipId'>) =>
  parentClipId || (props?.parentId as string | undefined) || undefined

/** How much larger than itself a clip is drawn, with all the clips that it follows. */
export function computeEffectiveScale(
  clip: ScaledClip,
  clips: readonly ScaledClip[] = [],
  factor = 1,
): number {
  let [x, y] = factorsOf(clip)
  const seen = new Set<string>()
  let parentId = parentIdOf(clip)
  while (parentId && !seen.has(parentId)) {
    seen.add(parentId)
    const parent = clips.find(({ id }) => id === parentId)
    if (!parent) break
    const [px, py] = factorsOf(parent)
    x *= px
    y *= py
    parentId = parentIdOf(parent)
  }
  return Math.max(Math.abs(x), Math.abs(y)) * factor
}
