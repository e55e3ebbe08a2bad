/*
 * Renames a stored chat from the id made of its project's folder to the id made of the project's
 * own id, and keeps a flag in localStorage that says whether the migration is done. Messages are
 * copied first, then the two list entries become one, and the old id is cleared last, because each
 * step reads what the next one removes or replaces.
 */
import { legacyPathChatId, projectChatId } from './ids'
import { activeChatId, guarded, setActiveChatId, storedList, storeList } from './list'
import { forgetMessages, loadChatMessages, MESSAGES_KEY, putBackMessages } from './messages'
import { removeChatSettings } from './settings'
import type { ChatListEntry } from './types'

const DONE_KEY = 'videoeditor_chat_migration_v1'

/**
 * A storage that can't be read counts as migrated, so a failure here doesn't start the work.
 */
export const isChatMigrationDone = (): boolean =>
  guarded('read the migration', true, () => localStorage.getItem(DONE_KEY) === 'true')
export const finishChatMigration = (): void =>
  guarded('end the migration', undefined, () => localStorage.setItem(DONE_KEY, 'true'))

/** Gives a chat that was named after its project's folder the project's own id. */
export const migrateLegacyProjectChat = (project: { projectId?: string; projectPath?: string }): boolean =>
  guarded('migrate legacy project chat', false, () => {
    const { projectId, projectPath } = project
    const id = projectChatId(projectId)
    const oldId = legacyPathChatId(projectPath)
    if (!id || !oldId || id === oldId) return false
    const list = storedList()
    const raw = localStorage.getItem(MESSAGES_KEY + oldId)
    const old = list.find((entry) => entry.id === oldId)
    if (raw === null && !old) return false
    // Messages already under the new id win: the old text is copied only while that chat is empty.
    // Old text that yields no messages isn't copied either.
    if (raw !== null && loadChatMessages(oldId).length > 0 && loadChatMessages(id).length === 0)
      putBackMessages(id, raw)
    const known = list.find((entry) => entry.id === id)
    // Later spreads win, so fields of the new id's entry override those of the old one. The title
    // is different: an entry with messageCount 0 gives way to the old title, one with 3 messages
    // keeps its own.
    const entry: ChatListEntry = {
      provider: 'qwen',
      ...old,
      ...known,
      id,
      projectId: projectId!,
      projectPath,
      title: (known?.messageCount ? known.title : (old?.title ?? known?.title)) ?? 'Projekt-Chat',
      timestamp: old?.timestamp ?? known?.timestamp ?? Date.now(),
      messageCount: loadChatMessages(id).length,
    }
    storeList([entry, ...list.filter((other) => other.id !== id && other.id !== oldId)])
    forgetMessages(oldId)
    removeChatSettings(oldId)
    if (activeChatId() === oldId) setActiveChatId(id)
    return true
  })
