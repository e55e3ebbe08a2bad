import { isRecord } from '@/common/basics'
import type { ChatMessage } from './types'

const MOST_MESSAGES = 24
const MOST_TOOL_CHARACTERS = 1500
const NEWEST_KEPT = 4

export const OMITTED_TOOL_RESULT = JSON.stringify({ truncated: true, note: 'older tool result omitted' })

function toolNameOfResult(conversation: readonly ChatMessage[], index: number): string | null {
  const id = conversation[index]?.tool_call_id
  const caller = conversation.slice(0, index).findLast(({ role }) => role !== 'tool')
  if (!id || caller?.role !== 'assistant' || !Array.isArray(caller.tool_calls)) return null
  const call = caller.tool_calls.find((entry) => entry?.id === id)
  return call?.function?.name ?? call?.name ?? null
}

interface Limits {
  maxMessages?: number
  maxToolChars?: number
}

/** An earlier conversation without what would only fill the model's memory: old, long results of tools. */
export function trimAgentConversation(
  conversation: readonly ChatMessage[] | null | undefined,
  { maxMessages = MOST_MESSAGES, maxToolChars = MOST_TOOL_CHARACTERS }: Limits = {},
): ChatMessage[] {
  if (!Array.isArray(conversation)) return []
  const said = (conversation as ChatMessage[])
    .filter((message) => isRecord(message) && message.role !== 'system')
    .map((message) => (typeof message.content === 'string' ? message : { ...message, content: '' }))
    .slice(-maxMessages)
  // Results whose call is gone say nothing.
  const from = said.length < maxMessages ? 0 : said.findIndex(({ role }) => role !== 'tool')
  const kept = from < 0 ? [] : said.slice(from)
  let results = 0
  let lists = 0
  for (let index = kept.length - 1; index >= 0; index--) {
    const message = kept[index]!
    if (message.role !== 'tool') continue
    const isOldList = toolNameOfResult(kept, index) === 'list_state' && ++lists > 1
    const isNew = ++results <= NEWEST_KEPT && !isOldList
    if (!isNew && (message.content as string).length > maxToolChars)
      kept[index] = { ...message, content: OMITTED_TOOL_RESULT }
  }
  return kept
}
