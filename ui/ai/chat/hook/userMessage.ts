import type { ChatMessage, StoredAttachment } from '@/making/chat/messages'
import { newMessageId } from '@/making/chat/pieces'

export const userMessage = (text: string, attachments: readonly StoredAttachment[] = []): ChatMessage => ({
  id: newMessageId(),
  role: 'user',
  text,
  attachments: [...attachments],
  createdAt: Date.now(),
})
