import type { ModelMessage } from '@/common/models'
import type { AgentLoopResult } from '@/making/agent'

const NOT_RUN = JSON.stringify({ ok: false, error: 'not run: the user stopped before it' })

/** Models refuse to go on from calls without an answer. What was done before the stop must not be done again. */
function settled(conversation: readonly ModelMessage[]): readonly ModelMessage[] {
  const at = conversation.findLastIndex(({ role }) => role === 'assistant')
  const calls = conversation[at]?.tool_calls
  if (!Array.isArray(calls)) return conversation
  const answered = new Set(conversation.slice(at + 1).map((message) => message.tool_call_id))
  const open = calls.filter(({ id }) => !answered.has(id))
  return [
    ...conversation,
    ...open.map(({ id }) => ({ role: 'tool', tool_call_id: id, content: NOT_RUN }) as ModelMessage),
  ]
}

interface Request {
  instruction: string
  /** What was said before it. */
  earlier: readonly ModelMessage[] | null
  /** Changes were only staged: those of an interrupted request are gone. */
  isReviewed: boolean
}

/** What the next request, or "/continue", goes on from. An interrupted request stands in it as open. */
export function conversationAfter(
  result: AgentLoopResult,
  { instruction, earlier, isReviewed }: Request,
): readonly ModelMessage[] {
  if (result.kind === 'final' && result.text.trim() && !result.stuck) return result.conversation
  const said = result.kind === 'error' && !isReviewed ? settled(result.conversation) : []
  return said.length > 0 ? said : [...(earlier ?? []), { role: 'user', content: instruction }]
}
