import { shortName } from '@/common/names'

let messages = 0

export const newMessageId = (): string => `msg_${Date.now()}_${++messages}`

/** Of a chat that has no project yet. */
export const newChatId = (): string =>
  `aichat_${Date.now()}_${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`

export function chatTitleFrom(prompt?: string | null, fileNames: readonly string[] = []): string {
  // What was changed of an order later stands behind it.
  const [order] = prompt?.trim().split('\nÄnderung: ') ?? []
  const text = (order || fileNames.find((name) => name?.trim()) || '').replace(/\s+/g, ' ').trim()
  return text ? shortName(text) : 'Neuer Chat'
}
