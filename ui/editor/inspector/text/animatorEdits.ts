import type { TextAnimatorPreset } from '@/ui/editor/tables'
import type { TextAnimator } from '@/ui/render/text'

export type ListedAnimator = TextAnimator & { presetId?: string }

export const BLANK_ANIMATOR: ListedAnimator = {
  presetId: 'custom',
  enabled: true,
  property: 'opacity',
  rangeType: 'character',
  rangeShape: 'square',
  rangeStart: 0,
  rangeEnd: 100,
  offset: 0,
  ease: 'ease-out',
  stagger: 0.05,
  baseValue: 0,
  targetValue: 100,
}

export const animatorOf = ({ id, defaults }: TextAnimatorPreset) =>
  ({ presetId: id, enabled: true, ...defaults }) as ListedAnimator

export const isColorProperty = (property: string) => property.endsWith('Color')

/** What a property is in a text that nobody has changed. */
const plainOf = (property = 'opacity') => (/^(opacity|scale)/.test(property) ? 100 : 0)

/**
 * Colours and numbers can't take each other's place, so a change of kind brings values of its own. Letters that came to
 * stand as they are written still do so.
 */
export function withProperty(animator: ListedAnimator, property: string): ListedAnimator {
  const next = { ...animator, property: property as ListedAnimator['property'] }
  const wasColor = animator.property === 'color' || isColorProperty(animator.property ?? '')
  if (isColorProperty(property))
    return wasColor ? next : { ...next, baseValue: '#ffffff', targetValue: '#6aa7ff' }
  const plain = plainOf(property)
  const isLost =
    wasColor || (animator.targetValue === plainOf(animator.property) && plain !== animator.targetValue)
  return isLost ? { ...next, baseValue: 100 - plain, targetValue: plain } : next
}
