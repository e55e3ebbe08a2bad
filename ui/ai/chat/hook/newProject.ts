import { inWords } from '@/common/reasons'
import { handoffMessages } from '@/making/chat/handoff'
import type { ChatModeId } from '@/making/chat/modes'
import { newMessageId } from '@/making/chat/pieces'
import {
  dropChatData,
  projectChatId,
  storeAiVideos,
  storeChatType,
  upsertChatMessages,
} from '@/making/chat/storage'
import { WithoutModel } from '@/making/model'
import { moveQueuedChatMessages } from '../queue'
import type { Chat } from './chat'
import { isShown, tellFailure } from './failure'
import type { Request } from './request'
import { moveRoom, returnPrompt } from './room'
import { userMessage } from './userMessage'

function storeSettings(chatId: string, { chatType, aiVideos }: Request) {
  storeChatType(chatId, chatType)
  storeAiVideos(chatId, aiVideos)
}

/** Has others make a project of a request, which goes on in the chat of that one. False when it could not be. */
export async function handOff(chat: Chat, request: Request, mode: ChatModeId): Promise<boolean> {
  const { chatId, isDraft: fromDraft, text, attachments, order, reading, inputs } = request
  let reason: string
  try {
    const options = { fromChatId: chatId, fromDraft, shown: true, attachments, order, reading }
    const result = await inputs.onProjectHandoff!(text, mode, options)
    if (result.ok && result.chatId) {
      storeSettings(result.chatId, request)
      upsertChatMessages(result.chatId, handoffMessages({ mode, nextId: newMessageId }), 'handoff')
      moveQueuedChatMessages(chatId, result.chatId)
      if (isShown(chat, chatId) && !chat.isPinned()) chat.goOnIn(result.chatId)
      return true
    }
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

/** Makes the project of a new chat and answers its chat; null when there is none to be had. */
export async function settleDraft(chat: Chat, request: Request, mode: 'standard' | 'pro') {
  const { chatId, text, attachments, inputs } = request
  try {
    const fileNames = attachments.map(({ fileName }) => fileName)
    const target = projectChatId(await inputs.onCreateProjectForPrompt?.(text, { mode, fileNames }))
    if (!target) throw new Error('ohne die Desktop-App gibt es kein Projekt, und ohne Projekt keinen Chat.')
    storeSettings(target, request)
    moveQueuedChatMessages(chatId, target)
    moveRoom(chatId, target)
    if (isShown(chat, chatId)) chat.show(target)
    dropChatData(chatId)
    return target
  } catch (error) {
    const reason = inWords(error)
    const isToldWhole = error instanceof WithoutModel
    tellFailure(chat, chatId, isToldWhole ? reason : `Projekt konnte nicht angelegt werden — ${reason}`, text)
    return null
  }
}
