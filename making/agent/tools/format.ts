import { attempt, mapValues } from '@/common/basics'
import type { ModelCallSuccess } from '@/common/models'
import type { AgentTool, AgentToolResult, ChatMessage, FieldSchema, ParsedToolCall } from '../types'

type Fields = Readonly<Record<string, FieldSchema>>

/** The part of a field that models read. */
const toldField = ({
  also,
  words,
  bare,
  isShare,
  isPixels,
  takesPercent,
  percentUpTo,
  filmTime,
  isOpen,
  items,
  properties,
  ...told
}: FieldSchema): FieldSchema => ({
  ...told,
  ...(items && { items: toldField(items) }),
  ...(properties && { properties: toldFields(properties) }),
})

const toldFields = (fields: Fields): Fields => mapValues(fields, (field) => toldField(field))

/** Tools in the form in which chat servers take them. */
export const toFunctionTools = (tools: readonly AgentTool[]) =>
  tools.map(({ name, description, input, required }) => ({
    type: 'function',
    function: {
      name,
      description,
      parameters: { type: 'object', properties: toldFields(input), ...(required?.length && { required }) },
    },
  }))

/** Servers refuse a conversation in which a call has no answer, or arguments that nobody can read. */
const canBeSentBack = (native: readonly unknown[], calls: readonly ParsedToolCall[]) =>
  native.length === calls.length &&
  calls.every(({ id, parseError }, at) => !parseError && (native[at] as { id?: unknown } | null)?.id === id)

/** The turn that carried the calls, as the model wrote it where the server gives that. */
export function assistantToolCallMessage(
  { message }: Pick<ModelCallSuccess, 'message'>,
  calls: readonly ParsedToolCall[],
): ChatMessage {
  const native = message?.role === 'assistant' && Array.isArray(message.tool_calls) ? message.tool_calls : []
  if (native.length > 0 && canBeSentBack(native, calls)) {
    const content = typeof message!.content === 'string' ? message!.content : ''
    return { role: 'assistant', content, tool_calls: native }
  }
  return { role: 'assistant', content: '', tool_calls: calls.map(asNativeCall) }
}

export const asNativeCall = ({ id, name, input }: ParsedToolCall) => ({
  id,
  type: 'function',
  // A name that no server takes would end the whole conversation.
  function: { name: name.replace(/[^\w-]/g, '_') || 'unreadable', arguments: JSON.stringify(input ?? {}) },
})

export const toolResultMessage = (callId: string, result: AgentToolResult): ChatMessage => ({
  role: 'tool',
  tool_call_id: callId,
  content: attempt(() => JSON.stringify(result ?? null)) ?? String(result),
})
