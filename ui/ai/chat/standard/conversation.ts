import type { ModelMessage } from '@/common/models'
import type { AgentLoopResult } from '@/ui/ai/agent'

/** Without calls at the end that got no answer: models refuse to go on from there. */
function settled(conversation: readonly ModelMessage[]): readonly ModelMessage[] {
  const at = conversation.findLastIndex(({ role }) => role === 'assistant')
  const calls = conversation[at]?.tool_calls
  const isOpen = Array.isArray(calls) && conversation.length - at - 1 < calls.length
  return isOpen ? conversation.slice(0, at) : conversation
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
