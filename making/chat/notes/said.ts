import type { ChatMessage } from '../messages'

/** What no run has written only says where a request is carried out. */
const isResult = ({ role, runId }: ChatMessage) =>
  (role === 'model' && runId !== undefined) || /^(?:auto_|pro_|review_plan)/.test(role)

/** What the assistant said last, as long as nothing was made or offered since: people may answer it. */
export function lastSaid(messages: readonly ChatMessage[]): string | undefined {
  const last = messages.findLast(isResult)
  return last?.role === 'model' && last.error !== true ? last.text : undefined
}
