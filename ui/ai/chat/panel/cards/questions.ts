import type { QuestionsDecision } from '@/making/chat/messages'

export interface GatewayQuestion {
  id: string
  question: string
  options: { id: string; label: string }[]
  suggested?: string | null
}

interface Choices {
  chosen: Readonly<Record<string, string>>
  own: Readonly<Record<string, string>>
}

export const firstChoices = (questions: readonly GatewayQuestion[]): Choices => ({
  chosen: Object.fromEntries(
    questions.map(({ id, options = [], suggested }) => [id, suggested ?? options[0]?.id ?? '']),
  ),
  own: {},
})

/** Own words count before a choice, a choice before the suggestion. */
export const answersOf = (questions: readonly GatewayQuestion[], { chosen, own }: Choices) =>
  Object.fromEntries(
    questions.map(({ id, suggested }) => [id, own[id]?.trim() || chosen[id] || suggested || '']),
  )

export function answerLabel({ id, options = [] }: GatewayQuestion, { answers, auto }: QuestionsDecision) {
  const answer = String(answers?.[id] ?? '')
  const option = options.find((entry) => entry.id === answer)
  return option?.label || answer || (auto ? 'automatisch' : '—')
}
