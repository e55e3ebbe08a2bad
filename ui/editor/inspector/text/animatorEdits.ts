import type { TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import type { TextAnimatorPreset } from '@/ui/editor/tables'
import { applyTextAnimators, type TextAnimator } from '@/ui/render/text'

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

/** Colours and numbers can't take each other's place, so a change of kind brings values of its own. */
export function withProperty(animator: ListedAnimator, property: string): ListedAnimator {
  const next = { ...animator, property: property as ListedAnimator['property'] }
  const wasColor = animator.property === 'color' || isColorProperty(animator.property ?? '')
  if (wasColor === isColorProperty(property)) return next
  return wasColor
    ? { ...next, baseValue: 0, targetValue: 100 }
    : { ...next, baseValue: '#ffffff', targetValue: '#6aa7ff' }
}

/** Seconds that can be chosen. */
export const LONGEST_WAY_IN = 10

/** How long a title's animators take to bring all of it: held earlier, it would stay half written. */
export function secondsIn({ props = {}, duration }: Pick<TimelineClip, 'props' | 'duration'>): number {
  const animators = (props.textAnimators ?? []) as TextAnimator[]
  const at = (time: number) =>
    JSON.stringify(applyTextAnimators(textOf({ props }), animators, time, duration))
  const whole = at(LONGEST_WAY_IN)
  for (let time = 1; time < LONGEST_WAY_IN; time += 0.5) if (at(time) === whole) return time
  return 1
}
