import { inWords } from '@/common/reasons'
import { handoffMessages } from '@/making/chat/handoff'
import type { ChatModeId } from '@/making/chat/modes'
import { newMessageId } from '@/making/chat/pieces'
import { storeAiVideos, storeChatType, upsertChatMessages } from '@/making/chat/storage'
import { moveQueuedChatMessages } from '../queue'
import type { Chat } from './chat'
import { isShown, tellFailure } from './failure'
import type { Request } from './request'
import { returnPrompt, type SendingMark } from './room'
import { userMessage } from './userMessage'

/** Has others make a project of a request, which goes on in the chat of that one. False when it could not be. */
export async function handOff(
  chat: Chat,
  request: Request,
  mode: ChatModeId,
  { signal }: SendingMark,
): Promise<boolean> {
  const { chatId, isDraft: fromDraft, text, attachments, order, reading, inputs } = request
  let reason: string
  try {
    const options = { fromChatId: chatId, fromDraft, shown: true, attachments, order, reading, signal }
    const result = await inputs.onProjectHandoff!(text, mode, options)
    if (result.ok && result.chatId) {
      storeChatType(result.chatId, request.chatType)
      storeAiVideos(result.chatId, request.aiVideos)
      upsertChatMessages(result.chatId, handoffMessages({ mode, nextId: newMessageId }), 'handoff')
      moveQueuedChatMessages(chatId, result.chatId)
      if (isShown(chat, chatId) && !chat.isPinned()) chat.goOnIn(result.chatId)
      return true
    }
    if (signal.aborted) return false
    reason = inWords(result.error)
  } catch (error) {
    reason = inWords(error)
    tellFailure(chat, chatId, `Projekt konnte nicht erstellt werden: ${reason}`)
  }
  returnPrompt(chatId, text)
  chat.say(chatId, userMessage(text, attachments), {
    id: newMessageId(),
    role: 'model',
    error: true,
    text: `Das hat nicht geklappt: ${reason.replace(/\.$/, '')}. Sag mir, ob ich es noch einmal versuchen soll.`,
    createdAt: Date.now(),
  })
  return false
}
