/*
 * Strips chat messages down to what is worth storing. On the way out, storedMessages drops
 * ephemeral messages, then transient fields, blob addresses and the actions of plans; withoutBlobs
 * also serves when messages are read back. Changes are made on copies, because the same message
 * objects are still in use on screen.
 */
import { isRecord } from '@/common/basics'
import type { ChatMessage } from '@/making/chat/messages'

/** They say what is going on while the chat is open. */
export const TRANSIENT_MESSAGE_FIELDS = [
  'isProcessing',
  'progress',
  'statusText',
  'stepStartedAt',
  'restored',
  'outputUrl',
  'projectMissing',
] as const

type Fields = Record<string, unknown>

const isBlob = (url: unknown) => typeof url === 'string' && url.startsWith('blob:')

/**
 * Builds a new object, so the message passed in keeps its fields.
 */
const without = (record: Fields, isDropped: (key: string, value: unknown) => boolean): Fields =>
  Object.fromEntries(Object.entries(record).filter(([key, value]) => !isDropped(key, value)))

/** Addresses of objects in memory mean nothing after a start. */
export function withoutBlobs(message: ChatMessage): ChatMessage {
  if (!isRecord(message)) return message
  const kept = without(
    message,
    (key, value) => (key === 'downloadUrl' || key === 'videoUrl') && isBlob(value),
  )
  // Assigning is fine here, as kept is already a copy; the attachments are copied one by one too.
  if (Array.isArray(kept.attachments))
    kept.attachments = kept.attachments.map((attachment) =>
      isRecord(attachment)
        ? without(attachment, (key, value) => key === 'thumbnailUrl' && isBlob(value))
        : attachment,
    )
  return kept as unknown as ChatMessage
}

const TRANSIENT: ReadonlySet<string> = new Set(TRANSIENT_MESSAGE_FIELDS)

function asStored(message: ChatMessage): ChatMessage {
  if (!isRecord(message)) return message
  const kept = without(withoutBlobs(message) as unknown as Fields, (key) => TRANSIENT.has(key))
  // A plan of 12 actions is stored with actionCount 12 instead. When read back and stored again it
  // has no actions array, so this step is skipped and the count survives.
  if (kept.role === 'review_plan' && isRecord(kept.plan) && Array.isArray(kept.plan.actions)) {
    const { actions, ...plan } = kept.plan
    kept.plan = { ...plan, actionCount: actions.length }
  }
  return kept as unknown as ChatMessage
}

/** Without what lives only while the chat is open. */
export const storedMessages = (messages: readonly ChatMessage[]): ChatMessage[] =>
  messages.filter((message) => !message?.ephemeral).map(asStored)
