import { isRequest } from '../meaning'
import type { ChatMessage, MessageOf, StoredAttachment } from '../messages'

export const lastRequest = (messages: readonly ChatMessage[]): MessageOf<'user'> | undefined =>
  messages.findLast((message): message is MessageOf<'user'> => message.role === 'user' && isRequest(message))

/** The videos that came along with the last request, and what is saved of others. */
export function attachedVideos(messages: readonly ChatMessage[]): readonly StoredAttachment[] {
  const { attachments = [] } = lastRequest(messages) ?? {}
  return attachments.filter(({ sourcePath, saved }) => sourcePath || saved)
}
