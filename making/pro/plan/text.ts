import { type PlanText, planTextFromGateway } from '@/making/pro/gateway'
import type { PlanReady } from './types'

/** The lines of a plan, with what it does to the cut that is there in front of them. */
export function planLines(plan: PlanReady): PlanText {
  const { text, restored } = planTextFromGateway(plan)
  const cleared = (plan.step0 ?? []).filter((line) => /clear track\s*\[/i.test(line))
  return { text: [...cleared, text].join('\n'), restored }
}
