import { readPlan } from '@/common/plan'
import { type PlanText, planTextFromGateway } from '@/making/pro/gateway'
import type { PlanReady } from './types'

/** The tracks that a plan empties before anything else. */
export const clearedTracks = ({ step0 }: Pick<PlanReady, 'step0'>): string[] =>
  readPlan((step0 ?? []).join('\n')).flatMap(({ kind, names }) => (kind === 'clear track' ? names : []))

/** The lines of a plan, with what it does to the cut that is there in front of them. */
export function planLines(plan: PlanReady): PlanText {
  const { text, restored } = planTextFromGateway(plan)
  return { text: [...clearedTracks(plan).map((name) => `clear track [${name}]`), text].join('\n'), restored }
}
