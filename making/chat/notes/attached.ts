import type { ChatMessage, StoredAttachment } from '../messages'

/** The videos that came along with the last request, and what is saved of others. */
export function attachedVideos(messages: readonly ChatMessage[]): readonly StoredAttachment[] {
  const request = messages.findLast(({ role }) => role === 'user')
  const attachments = request?.role === 'user' ? (request.attachments ?? []) : []
  return attachments.filter(({ sourcePath, saved }) => sourcePath || saved)
}
