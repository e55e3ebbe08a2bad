import type { ChatMessage } from '@/making/chat/messages'
import type { RemoteOutcome } from '@/making/chat/remote'
import {
  dropChatData,
  loadChatMessages,
  projectChatId,
  projectIdFromChatId,
  saveChatMessages,
  storeAiVideos,
  storeChatType,
  upsertProjectChatEntry,
} from '@/making/chat/storage'
import { loadProjects } from '@/ui/projects'
import { globalToast } from '@/ui/shell/toast'
import { moveQueuedChatMessages } from '../../queue'
import type { Chat } from '../chat'
import { moveRoom } from '../room'

const KEY = 'zq_remote_job_key_'

/** By it the PC finds the chat in which it goes on. */
export const chatKeyOf = (chatId: string): string => localStorage.getItem(KEY + chatId) ?? chatId

/** Gives a project of the PC its chat here, and shows that where its request was written. */
export async function arrive(chat: Chat, chatId: string, outcome: RemoteOutcome): Promise<string | null> {
  const target = 'projectId' in outcome ? projectChatId(outcome.projectId) : null
  if (!target || !('projectId' in outcome)) return null
  const { projectId, projectPath, projectName = '', chatMessages = [] } = outcome
  const { chatType, aiVideos, chatId: shown } = chat.state.get()
  const messages = loadChatMessages(chatId)
  const received = (chatMessages as (ChatMessage | null)[]).filter((message) => message !== null)
  const isHere = shown === chatId
  const known = messages.filter(({ ephemeral }) => !ephemeral)
  // The list of projects decides which chats have one.
  await loadProjects().catch(() => {})
  upsertProjectChatEntry({ projectId, projectPath, projectName })
  localStorage.setItem(KEY + target, chatKeyOf(chatId))
  const all = received.length > 0 ? received : known
  if (all.length > 0) saveChatMessages(target, all, 'remote-job')
  if (target === chatId) return target
  moveQueuedChatMessages(chatId, target)
  const isDraft = projectIdFromChatId(chatId) === null
  if (isHere && !chat.isPinned()) {
    storeChatType(target, chatType)
    storeAiVideos(target, aiVideos)
    moveRoom(chatId, target)
    chat.show(target)
  } else globalToast.success(`Das Projekt „${projectName}“ ist vom PC gekommen.`)
  if (isDraft) dropChatData(chatId)
  return target
}
