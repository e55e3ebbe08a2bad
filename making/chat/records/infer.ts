import { CONTINUE_PATTERN } from '@/making/chat/meaning'
import { type ChatModeId, parseSlashCommand } from '@/making/chat/modes'
import type { ChatMessage, MessageOf } from '../messages'
import type { ChatRunRecord } from './types'

function isRequest(message?: ChatMessage): message is MessageOf<'user'> {
  if (message?.role !== 'user' || typeof message.text !== 'string') return false
  const text = message.text.trim()
  return text
    ? !parseSlashCommand(text) && !CONTINUE_PATTERN.test(text)
    : Boolean(message.attachments?.length)
}

const isOfAutoRun = (message: ChatMessage) =>
  message.role.startsWith('auto_') || ('step' in message && message.step === 'autovideo')

function modeOf({ attachments }: MessageOf<'user'>, answers: readonly ChatMessage[]): ChatModeId {
  const slots = new Set(attachments?.map(({ slot }) => slot))
  const isPro = answers.some((message) => message.role.startsWith('pro_') && !isOfAutoRun(message))
  if (isPro || (slots.has('reference') && slots.has('target'))) return 'pro'
  return answers.some(isOfAutoRun) ? 'auto' : 'standard'
}

function isDone(mode: ChatModeId, answers: readonly ChatMessage[]): boolean {
  if (mode === 'pro') return answers.some(({ role }) => role === 'pro_video')
  return mode === 'standard' && answers.some((message) => message.role === 'model' && !message.error)
}

/** The last request of a chat that has messages but no record. */
export function inferChatRun(messages: readonly ChatMessage[] | null | undefined): ChatRunRecord | null {
  if (!Array.isArray(messages)) return null
  const at = messages.findLastIndex(isRequest)
  if (at < 0) return null
  const request = messages[at] as MessageOf<'user'>
  const answers = messages.slice(at + 1).filter((message) => message?.role) as ChatMessage[]
  const mode = modeOf(request, answers)
  return {
    id: 'inferred',
    chatId: null,
    mode,
    prompt: request.text.trim(),
    startedAt: request.createdAt ?? 0,
    endedAt: null,
    status: isDone(mode, answers) ? 'done' : 'stopped',
    stateAtStart: null,
    conversation: null,
    autoRunId: null,
    pendingAuto: null,
    projectPath: null,
    detachedProject: null,
    summary: null,
    error: null,
    inferred: true,
  }
}
