import { isRequest } from '@/making/chat/meaning'
import type { ChatModeId } from '@/making/chat/modes'
import type { ChatMessage, MessageOf } from '../messages'
import type { ChatRunRecord } from './types'

/** The card of an automatic film that lies in its project. */
export const isMadeFilm = (message: ChatMessage): boolean =>
  message.role === 'auto_step' && message.phase === 'commit' && message.status === 'done'

const isOfAutoRun = (message: ChatMessage) =>
  message.role.startsWith('auto_') || ('step' in message && message.step === 'autovideo')

function modeOf({ attachments }: MessageOf<'user'>, answers: readonly ChatMessage[]): ChatModeId {
  const slots = new Set(attachments?.map(({ slot }) => slot))
  const isPro = answers.some((message) => message.role.startsWith('pro_') && !isOfAutoRun(message))
  if (isPro || (slots.has('reference') && slots.has('target'))) return 'pro'
  return answers.some(isOfAutoRun) ? 'auto' : 'standard'
}

/** What a request of each kind leaves in its chat once it is done. */
const RESULTS: Readonly<Record<ChatModeId, (message: ChatMessage) => boolean>> = {
  auto: isMadeFilm,
  pro: ({ role }) => role === 'pro_video',
  standard: (message) => message.role === 'model' && !message.error,
}

/** The last request of a chat that has messages but no record. */
export function inferChatRun(messages: readonly ChatMessage[] | null | undefined): ChatRunRecord | null {
  if (!Array.isArray(messages)) return null
  const at = messages.findLastIndex((message) => message?.role === 'user' && isRequest(message))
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
    status: answers.some(RESULTS[mode]) ? 'done' : 'stopped',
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
