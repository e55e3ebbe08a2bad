/*
 * Deletes chats, keeps what a deletion needs to be undone, and prunes chats that have lost their
 * project. Deletions by id, project or path, and of gone projects' empty chats, meet in removeAll,
 * which clears messages and settings, tells the removal listeners, and then mends the list and the
 * active chat. A project's chat can return: snapshotProjectChat has to run before the deletion,
 * and restoreProjectChat takes its result afterwards. What the host keeps for such a chat is
 * released separately, once no undo is possible.
 */
import { createListeners } from '@/common/store'
import type { ChatMessage } from '@/making/chat/messages'
import { legacyPathChatId, projectChatId, projectIdFromChatId } from './ids'
import { activeChatId, guarded, setActiveChatId, storedList, storeList } from './list'
import { forgetMessages, loadChatMessages, MESSAGES_KEY, putBackMessages } from './messages'
import { keysOfPage } from './page'
import { chatSettings, putBackSettings, removeChatSettings } from './settings'
import type { ProjectChatSnapshot } from './types'

/** The entry in the list stays. */
export function dropChatData(chatId: string): void {
  // Guarded on its own, so that the settings go even when forgetting the messages fails.
  guarded('delete chat', undefined, () => forgetMessages(chatId))
  removeChatSettings(chatId)
}

/** The host keeps what the cards of a chat offer to save. */
function releaseKept(messages: readonly ChatMessage[]): void {
  const ids = new Set(
    messages.flatMap((message) =>
      'proRequestId' in message && message.proRequestId ? [message.proRequestId] : [],
    ),
  )
  // Without a host nothing happens, and a refused request is ignored: the deletion of the chat
  // doesn't wait for it.
  if (ids.size > 0) void globalThis.desktopApi?.library?.pendingDelete([...ids]).catch(() => {})
}

const removal = createListeners<[chatId: string]>()
/** Whoever remembers something of a chat forgets it with the chat: a new one in its place begins anew. */
export const subscribeChatRemoval = removal.subscribe

function removeAll(chatIds: readonly string[], mayReturn = false): void {
  const gone = new Set(chatIds)
  for (const chatId of gone) {
    // This has to come before dropChatData, after which the messages that name the ids are gone. A
    // chat that may return keeps them at the host, as its cards would offer them again;
    // releaseProjectChat lets go of them later.
    if (!mayReturn) releaseKept(loadChatMessages(chatId))
    dropChatData(chatId)
    removal.tell(chatId)
  }
  storeList(storedList().filter(({ id }) => !gone.has(id)))
  if (gone.has(activeChatId() ?? '')) setActiveChatId(null)
}

export const deleteStoredChat = (chatId: string): void =>
  guarded('delete chat', undefined, () => removeAll([chatId]))

/** Takes a chat away whose project may come back. */
export const deleteProjectChat = (projectId?: string | null): void =>
  guarded('delete chat', undefined, () => {
    const chatId = projectChatId(projectId)
    if (chatId) removeAll([chatId], true)
  })

/** Nobody can take the deletion of its project back with a click any more. */
export const releaseProjectChat = ({ raw }: ProjectChatSnapshot): void =>
  guarded('release project chat', undefined, () => releaseKept(JSON.parse(raw ?? '[]')))

export const deleteChatsForProjectPath = (projectPath?: string | null): void =>
  guarded('delete chats for project path', undefined, () => {
    if (!projectPath) return
    const legacy = legacyPathChatId(projectPath)
    // Chats that were named after the folder are found by their id, even if their entry has no
    // path.
    const chats = storedList().filter((entry) => entry.projectPath === projectPath || entry.id === legacy)
    if (chats.length > 0) removeAll(chats.map(({ id }) => id))
  })

export const snapshotProjectChat = (projectId?: string | null): ProjectChatSnapshot | null =>
  guarded('keep project chat', null, () => {
    const chatId = projectChatId(projectId)
    if (!chatId) return null
    const raw = localStorage.getItem(MESSAGES_KEY + chatId)
    const entry = storedList().find(({ id }) => id === chatId) ?? null
    // An entry without messages is worth keeping too; null means that there was neither.
    return raw === null && !entry ? null : { chatId, entry, raw, settings: chatSettings(chatId) }
  })

export const restoreProjectChat = (snapshot?: ProjectChatSnapshot | null): boolean =>
  guarded('restore project chat', false, () => {
    if (!snapshot?.chatId) return false
    const { chatId, entry, raw, settings = [] } = snapshot
    // Settings come first: putBackMessages tells the listeners, and they should find the chat
    // complete.
    putBackSettings(chatId, settings)
    if (raw !== null) putBackMessages(chatId, raw)
    if (entry) storeList([entry, ...storedList().filter(({ id }) => id !== entry.id)])
    return true
  })

/**
 * MESSAGES_KEY is also the beginning of RUN_KEY and of the migration's flag. Cutting it off leaves
 * ids such as run_project_chat_…, which this pattern rejects because it is tied to the start.
 * Without it, pruning would take run records for chats.
 */
const LOOSE = /^(?:aichat_|chat_|project_chat_)/

/** Removes what belongs to no project. Answers how much it was. */
export const pruneLooseChats = (): number =>
  guarded('prune loose chats', 0, () => {
    const list = storedList()
    const kept = list.filter(({ id }) => projectIdFromChatId(id))
    if (kept.length < list.length) storeList(kept)
    const loose = keysOfPage()
      .filter((key) => key.startsWith(MESSAGES_KEY))
      .map((key) => key.slice(MESSAGES_KEY.length))
      .filter((id) => LOOSE.test(id) && !projectIdFromChatId(id))
    for (const chatId of loose) dropChatData(chatId)
    if (!projectIdFromChatId(activeChatId())) setActiveChatId(null)
    return list.length - kept.length + loose.length
  })

/** Removes the empty chats of projects that are gone. */
export const pruneProjectChats = (liveProjectIds: Iterable<string>): number =>
  guarded('prune project chats', 0, () => {
    const live = new Set(liveProjectIds)
    // No live ids at all would make every project look gone, so nothing is pruned then.
    if (live.size === 0) return 0
    const list = storedList()
    // A chat of a gone project stays as long as it has a message, and so does an entry without a
    // projectId.
    const gone = list.filter(
      ({ id, projectId }) =>
        projectIdFromChatId(id) && projectId && !live.has(projectId) && loadChatMessages(id).length === 0,
    )
    if (gone.length > 0) removeAll(gone.map(({ id }) => id))
    return gone.length
  })
