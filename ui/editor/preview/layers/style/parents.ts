import { type ActiveClip, parentAmong, parentIdOf } from '@/common/timeline'
import { clipPropertyAt } from './property'

const MOST_ANCESTORS = 20

/** The moves of the clips that this one follows, the outermost first. Only clips in the picture lead others. */
export function parentTransforms(clip: ActiveClip, clips: readonly ActiveClip[]): string[] {
  if (!parentIdOf(clip)) return []
  const leaders = clips.filter(({ crossfadeUnderlay }) => !crossfadeUnderlay)
  const seen = new Set([clip.id])
  const steps: string[] = []
  let parent = parentAmong(clip, leaders)
  while (parent && steps.length < MOST_ANCESTORS && !seen.has(parent.id)) {
    seen.add(parent.id)
    const leader = parent
    const at = (key: string, fallback: number) => clipPropertyAt(leader, key, fallback)
    const scale = at('scale', Number(parent.props?.scaleX ?? 100)) / 100
    steps.unshift(
      `translate(${at('posX', 0)}px, ${at('posY', 0)}px) scale(${scale}) rotate(${at('rotation', 0)}deg)`,
    )
    parent = parentAmong(leader, leaders)
  }
  return steps
}
