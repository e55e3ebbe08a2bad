import { clipText } from '@/common/basics'
import type { ChatMessage, MessageOf } from '@/making/chat/messages'
import { proRunNote } from './runs'
import { quoted } from './text'

const HEADER = 'Earlier in this chat (oldest first):\n'

const toolEntry = ({ name, ok }: { name?: string; ok?: boolean }) =>
  name ? [`tool ${name}: ${ok ? 'ok' : 'failed'}`] : []

function planEntry({ decision, appliedCount, plan }: MessageOf<'review_plan'>) {
  const count = appliedCount ?? plan?.actionCount ?? plan?.actions?.length
  return [`plan: ${decision ?? 'pending'}${count === undefined ? '' : ` (${count} actions)`}`]
}

function entriesOf(message: ChatMessage): string[] {
  switch (message.role) {
    case 'user':
      return message.text?.trim() ? [`user: ${clipText(message.text, 200)}`] : []
    case 'model':
      return message.text?.trim() && !message.error ? [`assistant: ${clipText(message.text, 500)}`] : []
    case 'tool_call':
      return toolEntry(message)
    case 'run_step':
      return (message.tools ?? []).flatMap(toolEntry)
    case 'review_plan':
      return planEntry(message)
    case 'auto_step':
      return message.status === 'done' && message.label ? [`auto: ${clipText(message.label, 80)} done`] : []
    case 'pro_video': {
      const name = message.localProject?.name
      return [`pro: video rendered${name ? ` into project ${quoted(name)}` : ''}`]
    }
    default:
      return []
  }
}

function planFromChatNote(messages: readonly ChatMessage[]): string | null {
  const at = messages.findLastIndex(
    (message) =>
      message.role === 'pro_step' && message.eventName === 'editing_plan' && Boolean(message.text?.trim()),
  )
  if (at < 0) return null
  const after = messages.slice(at + 1)
  const video = after.findLast((message) => message.role === 'pro_video')
  const warning = after.findLast(
    (message) =>
      message.role === 'pro_warning' && message.title?.includes('ohne Wirkung') && Boolean(message.message),
  )
  const lines = warning?.role === 'pro_warning' ? warning.message.split('\n') : []
  return proRunNote({
    plan: (messages[at] as MessageOf<'pro_step'>).text,
    droppedLines: lines.filter((line) => /^\s{2}\S/.test(line)).map((line) => line.trim()),
    appliedCount: video?.appliedCount,
    projectName: video?.localProject?.name,
    projectPath: video?.localProject?.path,
    existing: false,
    outcome: video ? 'finished' : 'ended',
  })
}

/** What was said and done lately, for a model that wasn't there. */
export function chatHistoryNote(
  messages: readonly ChatMessage[] | null | undefined,
  { maxChars = 1500, maxMessages = 20 }: { maxChars?: number; maxMessages?: number } = {},
): string | null {
  if (!messages?.length) return null
  const plan = planFromChatNote(messages)
  const kept: string[] = []
  let length = HEADER.length
  for (const entry of messages.slice(-maxMessages).flatMap(entriesOf).toReversed()) {
    const line = `- ${entry}\n`
    length += line.length
    if (length > maxChars) break
    kept.unshift(line)
  }
  if (kept.length === 0) return plan
  const history = (HEADER + kept.join('')).trimEnd()
  return plan ? `${history}\n${plan}` : history
}
