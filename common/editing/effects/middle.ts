import { clamp01, hundredths } from '@/common/basics'
import { getEffectDefinition } from '@/common/effects'
import { canvasOf, type EditorState, showsMedium, type TimelineClip } from '@/common/project'

/** Over titles and shapes effects work on the whole frame: there their middle begins where the clip stands. */
export function middleOn(
  clip: TimelineClip | null,
  effectId: string,
  state: EditorState,
): Record<string, unknown> {
  if (!clip || showsMedium(clip)) return {}
  const { width, height } = canvasOf(state)
  const { posX = 0, posY = 0 } = clip.props ?? {}
  const [x, y] = [0.5 + posX / width, 0.5 + posY / height].map((share) => hundredths(clamp01(share)))
  const middles = { center: { x, y }, centerX: Math.round(100 * x!), centerY: Math.round(100 * y!) }
  const isInMiddle = (wanted: string) =>
    getEffectDefinition(effectId)?.parameters.some(
      ({ name, default: value }) => name === wanted && (name === 'center' || value === 50),
    )
  return Object.fromEntries(Object.entries(middles).filter(([name]) => isInMiddle(name)))
}
