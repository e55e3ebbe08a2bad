import { isRecord } from '@/common/basics'
import type { ChatMessage } from '@/making/chat/messages'
import { activeChatId, guarded, setActiveChatId, storedList, storeList } from './list'
import { readJson, writeJson } from './page'
import { carrySettings, removeChatSettings } from './settings'
import { storedMessages, withoutBlobs } from './stored'
import type { ChatStorageEvent } from './types'

export const MESSAGES_KEY = 'videoeditor_chat_'

/** Chats that found no room: they live here until a write succeeds. */
const unwritten = new Map<string, readonly ChatMessage[]>()

const listeners = new Set<(event: ChatStorageEvent) => void>()

/** Is told of every write, also of the listener's own. */
export function subscribeChatStorage(listener: (event: ChatStorageEvent) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

function tell(event: ChatStorageEvent): void {
  for (const listener of [...listeners])
    try {
      listener(event)
    } catch (error) {
      console.error('[chatStorage] a listener failed:', error)
    }
}

/** There may be room by now. */
function writeWaiting(): void {
  for (const [chatId, messages] of [...unwritten])
    try {
      writeJson(MESSAGES_KEY + chatId, storedMessages(messages))
      unwritten.delete(chatId)
    } catch {
      return
    }
}

function store(chatId: string, messages: readonly ChatMessage[], what: string): void {
  guarded(what, undefined, () => {
    unwritten.set(chatId, messages)
    writeJson(MESSAGES_KEY + chatId, storedMessages(messages))
    unwritten.delete(chatId)
    writeWaiting()
  })
}

export function forgetMessages(chatId: string): void {
  unwritten.delete(chatId)
  localStorage.removeItem(MESSAGES_KEY + chatId)
  writeWaiting()
}

export const loadChatMessages = (chatId?: string | null): ChatMessage[] =>
  guarded('load chat messages', [], () => {
    if (!chatId) return []
    const messages = unwritten.get(chatId) ?? readJson(MESSAGES_KEY + chatId)
    const list: readonly ChatMessage[] = Array.isArray(messages) ? messages : []
    return list.filter((message) => isRecord(message)).map(withoutBlobs)
  })

/** With the mark of an earlier session, by which cards say that they were interrupted. */
export const loadRestoredChatMessages = (chatId?: string | null): ChatMessage[] =>
  loadChatMessages(chatId).map((message) =>
    message && typeof message === 'object' ? { ...message, restored: true } : message,
  )

/** Replaces messages at their place and appends new ones. */
export function mergeMessagesById(
  base: readonly ChatMessage[] | null | undefined,
  upserts?: readonly ChatMessage[] | null,
): ChatMessage[] {
  const old = (Array.isArray(base) ? base : []) as ChatMessage[]
  if (!Array.isArray(upserts) || upserts.length === 0) return old
  const merged = [...old]
  const places = new Map(merged.map((message, index) => [message?.id, index]))
  for (const message of upserts as ChatMessage[]) {
    if (!message?.id) continue
    const at = places.get(message.id)
    if (at === undefined) places.set(message.id, merged.push(message) - 1)
    else merged[at] = message
  }
  return merged
}

export function upsertChatMessages(
  chatId: string,
  upserts: readonly ChatMessage[],
  token?: unknown,
): ChatMessage[] {
  const messages = mergeMessagesById(loadChatMessages(chatId), upserts)
  store(chatId, messages, 'upsert chat messages')
  tell({ chatId, messages, token, upserts })
  return messages
}

export function saveChatMessages(chatId: string, messages: readonly ChatMessage[], token?: unknown): void {
  store(chatId, messages, 'save chat messages')
  tell({ chatId, messages, token })
}

/** A run that began in one chat goes on in another one and takes its messages along. */
export function moveChatMessages(from: string, to: string, token?: unknown): ChatMessage[] {
  const target = loadChatMessages(to)
  if (!from || !to || from === to) return target
  const messages = mergeMessagesById(target, loadChatMessages(from))
  guarded('move chat messages', undefined, () => {
    unwritten.set(to, messages)
    writeJson(MESSAGES_KEY + to, storedMessages(messages))
    unwritten.delete(to)
    forgetMessages(from)
    carrySettings(from, to)
    removeChatSettings(from)
    storeList(storedList().filter(({ id }) => id !== from))
    if (activeChatId() === from) setActiveChatId(to)
    tell({ chatId: to, messages, token, movedFrom: from })
  })
  return messages
}
