import { mayFail } from '@/common/basics'
import { createListeners } from '@/common/store'
import { projectChatId, projectIdFromChatId } from './ids'
import { readJson, writeJson } from './page'
import type { ChatListEntry } from './types'

const LIST_KEY = 'videoeditor_chat_list'
const ACTIVE_KEY = 'videoeditor_active_chat'
const NAMELESS = 'Projekt-Chat'

export const storedList = (): ChatListEntry[] => {
  const list = readJson(LIST_KEY)
  return Array.isArray(list) ? list : []
}

const listeners = createListeners()

/** Projects are renamed and moved elsewhere; a chat that shows has to know. */
export const subscribeChatList = listeners.subscribe

export function storeList(entries: readonly ChatListEntry[]): void {
  writeJson(LIST_KEY, entries)
  listeners.tell()
}

/** Failures of the storage are told in the log; the caller goes on with what it has. */
export const guarded = <T>(what: string, fallback: T, work: () => T): T =>
  mayFail(`[chatStorage] Failed to ${what}:`, work) ?? fallback

export const loadChatList = (): ChatListEntry[] =>
  guarded('load chat list', [], () => storedList().sort((a, b) => b.timestamp - a.timestamp))

export const saveChatList = (entries: readonly ChatListEntry[]): void =>
  guarded('save chat list', undefined, () => storeList(entries))

const newEntry = (id: string, projectId: string): ChatListEntry => ({
  id,
  title: NAMELESS,
  timestamp: Date.now(),
  provider: 'qwen',
  messageCount: 0,
  projectId,
})

/** Notes what happened in a chat. Its title is the project's name and changes with that alone. */
export function upsertChatListEntry(chatId: string, { title: _, ...fields }: Partial<ChatListEntry>): void {
  const projectId = projectIdFromChatId(chatId)
  if (!projectId) {
    console.warn('[chatStorage] refused a chat-list entry without a project:', chatId)
    return
  }
  guarded('save chat list', undefined, () => {
    const list = storedList()
    const at = list.findIndex(({ id }) => id === chatId)
    const entry = { ...(list[at] ?? newEntry(chatId, projectId)), ...fields, timestamp: Date.now() }
    storeList(at < 0 ? [entry, ...list] : list.with(at, entry))
  })
}

type ProjectOfChat = Partial<Pick<ChatListEntry, 'projectId' | 'projectPath' | 'projectName' | 'timestamp'>>

/** The list with a project's chat under the project's name; the same list when nothing changed. */
function withProject(list: readonly ChatListEntry[], project: ProjectOfChat): readonly ChatListEntry[] {
  const { projectId, projectPath = null, projectName = '', timestamp } = project
  const id = projectChatId(projectId)
  if (!id || !projectId) return list
  const at = list.findIndex((entry) => entry.id === id)
  const known = list[at]
  if (!known) {
    const time = Number.isFinite(timestamp) ? { timestamp: timestamp! } : {}
    const entry = { ...newEntry(id, projectId), projectPath, projectName, ...time }
    return [{ ...entry, title: projectName || NAMELESS }, ...list]
  }
  const path = projectPath || known.projectPath || null
  const name = projectName || known.projectName || ''
  const title = name || known.title
  const isSame = known.projectId === projectId && known.projectPath === path && known.projectName === name
  if (isSame && title === known.title) return list
  const preview = known.preview || (title === known.title ? undefined : known.title)
  const next = { ...known, projectId, projectPath: path, projectName: name, title }
  return list.with(at, preview ? { ...next, preview } : next)
}

export const upsertProjectChatEntries = (projects: readonly ProjectOfChat[]): void =>
  guarded('ensure project chat', undefined, () => {
    const list = storedList()
    const next = projects.reduce(withProject, list as readonly ChatListEntry[])
    if (next !== list) storeList(next)
  })

export function upsertProjectChatEntry(project: ProjectOfChat): string | null {
  upsertProjectChatEntries([project])
  return projectChatId(project.projectId)
}

export const activeChatId = (): string | null =>
  guarded('read active chat', null, () => localStorage.getItem(ACTIVE_KEY))

export const setActiveChatId = (chatId?: string | null): void =>
  guarded('set active chat', undefined, () =>
    chatId ? localStorage.setItem(ACTIVE_KEY, chatId) : localStorage.removeItem(ACTIVE_KEY),
  )
