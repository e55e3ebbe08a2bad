import { textHash } from '@/common/hash'

const PREFIX = 'project_chat_'
const UUID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i

/** A project has one chat. */
export const projectChatId = (projectId?: unknown): string | null =>
  typeof projectId === 'string' && projectId ? PREFIX + projectId : null

export const isProjectChatId = (chatId?: unknown): boolean =>
  typeof chatId === 'string' && chatId.startsWith(PREFIX)

export function projectIdFromChatId(chatId?: unknown): string | null {
  const id = isProjectChatId(chatId) ? (chatId as string).slice(PREFIX.length) : ''
  return UUID.test(id) ? id : null
}

/** How chats were named after their project's folder. */
export const legacyPathChatId = (path?: string | null): string | null =>
  path ? PREFIX + Math.abs(textHash(path)).toString(36) : null
