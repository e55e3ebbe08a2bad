const MOST_PLAN_LETTERS = 6000

export function clipText(text: unknown, length: number): string {
  const line = String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim()
  return line.length > length ? `${line.slice(0, length - 1)}…` : line
}

/** Long plans end with a whole line where one ends late enough. */
export function clipPlanText(text: string): string {
  const plan = text.trim()
  if (plan.length <= MOST_PLAN_LETTERS) return plan
  const line = plan.lastIndexOf('\n', MOST_PLAN_LETTERS)
  return `${plan.slice(0, line > MOST_PLAN_LETTERS / 2 ? line : MOST_PLAN_LETTERS)}\n… (gekürzt)`
}

export const quoted = (name: unknown, length = 80) => `„${clipText(name, length)}“`
