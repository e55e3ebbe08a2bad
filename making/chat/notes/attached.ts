import type { ChatMessage, StoredAttachment } from '../messages'

/** The videos that came along with the last request. */
export function attachedVideos(messages: readonly ChatMessage[]): readonly StoredAttachment[] {
  const request = messages.findLast(({ role }) => role === 'user')
  const attachments = request?.role === 'user' ? (request.attachments ?? []) : []
  return attachments.filter(({ sourcePath }) => sourcePath)
}
