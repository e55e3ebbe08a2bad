import { type ActiveClip, parentAmong, parentIdOf } from '@/common/timeline'
import { heldLayerAt, heldTextAt } from './held'
import type { LayoutScene } from './scene'
import type { PlaceStep } from './steps'

const MOST_ANCESTORS = 20

/**
 * The moves of the clips that this one follows, the outermost first. Only clips in the picture lead others; one that is
 * held still beyond its edge still follows whoever led it there.
 */
export function leaderSteps(clip: ActiveClip, scene: LayoutScene): PlaceStep[] {
  if (!parentIdOf(clip)) return []
  const leaders = [
    ...scene.clips.filter(({ crossfadeUnderlay }) => !crossfadeUnderlay),
    ...(clip.beside ?? []),
  ]
  const seen = new Set([clip.id])
  const steps: PlaceStep[] = []
  const texts = { x: 0, y: 0 }
  let parent = parentAmong(clip, leaders)
  while (parent && seen.size <= MOST_ANCESTORS && !seen.has(parent.id)) {
    seen.add(parent.id)
    const leader = parent
    const at = (key: string, fallback: number) => Number(leader.props?.[key] ?? fallback)
    const scale = at('scale', Number(parent.props?.scaleX ?? 100)) / 100
    const held = heldLayerAt(parent, scene)
    const around = heldTextAt(parent, scene)
    texts.x += around.x
    texts.y += around.y
    steps.unshift(
      { move: [at('posX', 0) + held.x, at('posY', 0) + held.y] },
      { scale: [scale, scale] },
      { turn: at('rotation', 0) },
    )
    parent = parentAmong(leader, leaders)
  }
  return texts.x || texts.y ? [{ move: [texts.x, texts.y] }, ...steps] : steps
}
