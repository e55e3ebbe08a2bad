import { inWords } from '@/common/reasons'
import { handoffMessages } from '@/making/chat/handoff'
import type { StoredAttachment } from '@/making/chat/messages'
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
import type { Hold } from './preparing'
import type { AIChatInputs, AIChatState } from './types'
import { userMessage } from './userMessage'

const NO_DESKTOP = 'ohne die Desktop-App gibt es kein Projekt, und ohne Projekt keinen Chat.'

interface Request {
  text: string
  mode: ChatModeId
  attachments: readonly StoredAttachment[]
}

function storeSettings(chatId: string, { chatType, aiVideos }: AIChatState) {
  storeChatType(chatId, chatType)
  storeAiVideos(chatId, aiVideos)
}

/** Has others make a project of a request, which goes on in the chat of that one. */
export async function handOff(
  chat: Chat,
  inputs: AIChatInputs,
  { text, mode, attachments }: Request,
): Promise<void> {
  const asked = chat.state.get()
  const { chatId } = asked
  let reason: string
  try {
    const options = { fromChatId: chatId, fromDraft: asked.isDraft, shown: true, attachments }
    const result = await inputs.onProjectHandoff!(text, mode, options)
    if (result.ok && result.chatId) {
      storeSettings(result.chatId, asked)
      upsertChatMessages(result.chatId, handoffMessages({ mode, nextId: newMessageId }), 'handoff')
      moveQueuedChatMessages(chatId, result.chatId)
      if (isShown(chat, chatId) && !chat.isPinned()) chat.goOnIn(result.chatId)
      return
    }
    reason = inWords(result.error)
  } catch (error) {
    reason = inWords(error)
    tellFailure(chat, chatId, `Projekt konnte nicht erstellt werden: ${reason}`)
  }
  if (isShown(chat, chatId)) chat.patch({ returnedPrompt: text })
  chat.say(chatId, userMessage(text, attachments), {
    id: newMessageId(),
    role: 'model',
    error: true,
    text: `Das hat nicht geklappt: ${reason.replace(/\.$/, '')}. Sag mir, ob ich es noch einmal versuchen soll.`,
    createdAt: Date.now(),
  })
}

/** Makes the project of a new chat and answers its chat; null when there is none to be had. */
export async function settleDraft(
  chat: Chat,
  inputs: AIChatInputs,
  { text, mode, attachments }: Request,
  hold: Hold,
): Promise<string | null> {
  const asked = chat.state.get()
  const { chatId } = asked
  try {
    const fileNames = attachments.map(({ fileName }) => fileName)
    const target = projectChatId(await inputs.onCreateProjectForPrompt?.(text, { mode, fileNames }))
    if (!target) throw new Error(NO_DESKTOP)
    hold(target)
    storeSettings(target, asked)
    moveQueuedChatMessages(chatId, target)
    if (isShown(chat, chatId)) chat.show(target, [])
    dropChatData(chatId)
    return target
  } catch (error) {
    const reason = inWords(error)
    const isToldWhole = error instanceof WithoutModel
    tellFailure(chat, chatId, isToldWhole ? reason : `Projekt konnte nicht angelegt werden — ${reason}`, text)
    return null
  }
}
