import { clamp01 } from '@/common/basics'
import { type CutMovement, transitionKind } from '@/common/timeline'
import { normalizeTransitionParams } from '../params'
import { beatAt } from '../phase'
import { CUT_PAINTERS } from './painters'
import type { CutPainting } from './types'

export * from './styles'
export type * from './types'

/** How a transition draws its two clips; a kind that nobody knows mixes them. */
export function paintCut(
  { transition, progress }: Pick<CutMovement, 'transition' | 'progress'>,
  frame: { width: number; height: number },
  filterId: string,
): CutPainting {
  const kind = transitionKind(transition)
  const paint = Object.hasOwn(CUT_PAINTERS, kind) ? CUT_PAINTERS[kind]! : CUT_PAINTERS.fade!
  const p = clamp01(progress)
  const seconds = 2 * (transition.duration || 0.5)
  return paint({
    ...normalizeTransitionParams(transition),
    p,
    frame,
    transition,
    filterId,
    beat: beatAt(p * seconds),
  })
}
