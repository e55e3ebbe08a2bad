import { CONTINUE_PATTERN, triesAgain } from '../meaning'
import type { ChatMessage, MessageOf, StoredAttachment } from '../messages'
import { parseSlashCommand } from '../modes'

/** "/retry", "weiter" and "noch mal" mean the request before them, and its videos. */
const isRequest = ({ text, attachments = [] }: MessageOf<'user'>) =>
  attachments.length > 0 ||
  !(parseSlashCommand(text) || CONTINUE_PATTERN.test(text.trim()) || triesAgain(text))

/** What the user asked for last, in their own words. */
export const lastRequest = (messages: readonly ChatMessage[]): MessageOf<'user'> | undefined =>
  messages.findLast((message): message is MessageOf<'user'> => message.role === 'user' && isRequest(message))

/** The videos that came along with the last request, and what is saved of others. */
export function attachedVideos(messages: readonly ChatMessage[]): readonly StoredAttachment[] {
  const { attachments = [] } = lastRequest(messages) ?? {}
  return attachments.filter(({ sourcePath, saved }) => sourcePath || saved)
}
