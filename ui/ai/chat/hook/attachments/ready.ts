import type { StoredAttachment } from '@/making/chat/messages'
import type { Chat } from '../chat'
import { tellFailure } from '../failure'
import { type Attachments, storedAttachments } from './types'

/** As a request takes them; null when one can't be had. */
export function readyVideos(
  chat: Chat,
  { chatId, text }: { chatId: string; text: string },
  attachments: Attachments,
): readonly StoredAttachment[] | null {
  const failed = attachments.find(({ state }) => state === 'error')
  if (!failed) return storedAttachments(attachments)
  const reason = `„${failed.fileName}“ lässt sich nicht mitschicken: ${failed.errorMessage}`
  tellFailure(chat, chatId, `${reason} Entferne das Video, oder klicke daneben auf „Wiederholen“.`, text)
  return null
}
