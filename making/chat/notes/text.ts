import { clipText } from '@/common/basics'

const MOST_PLAN_LETTERS = 6000

/** Long plans end with a whole line where one ends late enough. */
export function clipPlanText(text: string): string {
  const plan = text.trim()
  if (plan.length <= MOST_PLAN_LETTERS) return plan
  const line = plan.lastIndexOf('\n', MOST_PLAN_LETTERS)
  return `${plan.slice(0, line > MOST_PLAN_LETTERS / 2 ? line : MOST_PLAN_LETTERS)}\n… (gekürzt)`
}

export const quoted = (name: unknown, length = 80) => `„${clipText(name, length)}“`
