import { readPlan } from '@/common/plan'
import { type PlanText, planTextFromGateway } from '@/making/pro/gateway'
import type { PlanReady } from './ready'

const beforeIn = ({ step0 }: Pick<PlanReady, 'step0'>) => readPlan((step0 ?? []).join('\n'))

/** The tracks that a plan empties before anything else. */
export const clearedTracks = (plan: Pick<PlanReady, 'step0'>): string[] =>
  beforeIn(plan).flatMap(({ kind, names }) => (kind === 'clear track' ? names : []))

/** The lines of a plan, with what it does to the cut that is there in front of them. */
export function planLines(plan: PlanReady): PlanText {
  const { text, ...more } = planTextFromGateway(plan)
  // "Leere [Main Track]" is no line of a plan, and is asked about with it.
  const before = beforeIn(plan).filter(({ kind, raw }) => kind === 'clear track' || raw.includes('['))
  return { text: [...new Set(before.map(({ raw }) => raw)), text].join('\n'), ...more }
}
