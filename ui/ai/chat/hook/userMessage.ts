import type { ChatMessage, StoredAttachment } from '@/making/chat/messages'
import { newMessageId } from '@/making/chat/pieces'
import type { Reading } from '@/making/chat/reading'

export const notice = (content: string, asks?: string | null): ChatMessage => ({
  id: newMessageId(),
  role: 'system',
  isNotice: true,
  content,
  ...(asks !== undefined && { asks }),
  createdAt: Date.now(),
})

export const userMessage = (
  text: string,
  attachments: readonly StoredAttachment[] = [],
  reading?: Reading | null,
): ChatMessage => ({
  id: newMessageId(),
  role: 'user',
  text,
  attachments: [...attachments],
  ...(reading && { reading }),
  createdAt: Date.now(),
})
