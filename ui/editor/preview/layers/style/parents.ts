import { type ActiveClip, parentIdOf } from '@/common/timeline'
import { clipPropertyAt } from './property'

const MOST_ANCESTORS = 20

/** The moves of the clips that this one follows, the outermost first. Only clips in the picture lead others. */
export function parentTransforms(clip: ActiveClip, clips: readonly ActiveClip[]): string[] {
  const seen = new Set([clip.id])
  const steps: string[] = []
  let parentId = parentIdOf(clip)
  while (parentId && steps.length < MOST_ANCESTORS && !seen.has(parentId)) {
    const parent = clips.find(({ id, crossfadeUnderlay }) => id === parentId && !crossfadeUnderlay)
    if (!parent) break
    seen.add(parent.id)
    const at = (key: string, fallback: number) => clipPropertyAt(parent, key, fallback)
    const scale = at('scale', Number(parent.props?.scaleX ?? 100)) / 100
    steps.unshift(
      `translate(${at('posX', 0)}px, ${at('posY', 0)}px) scale(${scale}) rotate(${at('rotation', 0)}deg)`,
    )
    parentId = parentIdOf(parent)
  }
  return steps
}
