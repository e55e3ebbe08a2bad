import type { ChatMessage, MessageOf, StoredAttachment } from '../messages'
import { CONTINUE_PATTERN, parseSlashCommand } from '../modes'

/** "/retry" and "weiter" mean the request before them, and its videos. */
const isRequest = ({ text, attachments = [] }: MessageOf<'user'>) =>
  attachments.length > 0 || !(parseSlashCommand(text) || CONTINUE_PATTERN.test(text.trim()))

/** The videos that came along with the last request, and what is saved of others. */
export function attachedVideos(messages: readonly ChatMessage[]): readonly StoredAttachment[] {
  const request = messages.findLast((message) => message.role === 'user' && isRequest(message))
  const attachments = request?.role === 'user' ? (request.attachments ?? []) : []
  return attachments.filter(({ sourcePath, saved }) => sourcePath || saved)
}
