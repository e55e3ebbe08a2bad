import { getOrMake, isRecord } from '@/common/basics'
import { createListeners } from '@/common/store'
import type { ChatMessage } from '@/making/chat/messages'
import { activeChatId, guarded, setActiveChatId, storedList, storeList } from './list'
import { readJson, writeJson, writeText } from './page'
import { carrySettings, removeChatSettings } from './settings'
import { storedMessages, withoutBlobs } from './stored'
import type { ChatStorageEvent } from './types'

export const MESSAGES_KEY = 'videoeditor_chat_'

const NONE: readonly ChatMessage[] = Object.freeze([])

/** Every chat that this page has read or written, with what is never stored: all screens and runs share it. */
let chats = new Map<string, readonly ChatMessage[]>()
/** Chats that found no room: they are tried again. */
const unwritten = new Set<string>()

let storage: Storage | undefined
function known() {
  // Another storage is another page.
  if (storage !== globalThis.localStorage) {
    storage = globalThis.localStorage
    chats = new Map()
    unwritten.clear()
  }
  return chats
}

/** Every write is told, also to whoever made it. */
const { subscribe, tell } = createListeners<[ChatStorageEvent]>((error) =>
  console.error('[chatStorage] a listener failed:', error),
)
export const subscribeChatStorage = subscribe

const write = (chatId: string) => {
  writeJson(MESSAGES_KEY + chatId, storedMessages(known().get(chatId) ?? []))
  unwritten.delete(chatId)
}

/** There may be room by now. */
function writeWaiting(): void {
  for (const chatId of [...unwritten])
    try {
      write(chatId)
    } catch {
      return
    }
}

function store(chatId: string, messages: readonly ChatMessage[], what: string): void {
  guarded(what, undefined, () => {
    known().set(chatId, messages)
    unwritten.add(chatId)
    write(chatId)
    writeWaiting()
  })
}

function forget(chatId: string): void {
  known().delete(chatId)
  unwritten.delete(chatId)
  localStorage.removeItem(MESSAGES_KEY + chatId)
  writeWaiting()
}

export function forgetMessages(chatId: string): void {
  forget(chatId)
  tell({ chatId, messages: NONE, token: null })
}

/** Brings back what `snapshotProjectChat` has kept of a chat. */
export function putBackMessages(chatId: string, text: string): void {
  writeText(MESSAGES_KEY + chatId, text)
  known().delete(chatId)
  tell({ chatId, messages: loadChatMessages(chatId), token: null })
}

/** With the mark by which cards say that they are of an earlier session and were interrupted. */
function restored(chatId: string): readonly ChatMessage[] {
  const stored = readJson(MESSAGES_KEY + chatId)
  if (!Array.isArray(stored)) return NONE
  return stored.flatMap((message) =>
    isRecord(message) ? [{ ...withoutBlobs(message as unknown as ChatMessage), restored: true }] : [],
  )
}

/** The same list until something changes there. */
export const loadChatMessages = (chatId?: string | null): readonly ChatMessage[] =>
  guarded('load chat messages', NONE, () =>
    chatId ? getOrMake(known(), chatId, () => restored(chatId)) : NONE,
  )

/** Replaces messages at their place and appends new ones. */
export function mergeMessagesById(
  base: readonly ChatMessage[] | null | undefined,
  upserts?: readonly ChatMessage[] | null,
): readonly ChatMessage[] {
  const old = Array.isArray(base) ? (base as readonly ChatMessage[]) : NONE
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

interface ChangeOptions {
  /** It only says how far something is, and isn't written. */
  isPassing?: boolean
}

export function changeChatMessages(
  chatId: string,
  change: (messages: readonly ChatMessage[]) => readonly ChatMessage[],
  { isPassing = false }: ChangeOptions = {},
): void {
  const messages = loadChatMessages(chatId)
  const changed = change(messages)
  if (changed === messages) return
  if (isPassing) {
    known().set(chatId, changed)
    tell({ chatId, messages: changed, token: null })
  } else saveChatMessages(chatId, changed)
}

export function upsertChatMessages(chatId: string, upserts: readonly ChatMessage[], token?: unknown) {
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
export function moveChatMessages(from: string, to: string, token?: unknown): readonly ChatMessage[] {
  const target = loadChatMessages(to)
  if (!from || !to || from === to) return target
  const messages = mergeMessagesById(target, loadChatMessages(from))
  guarded('move chat messages', undefined, () => {
    known().set(to, messages)
    unwritten.add(to)
    write(to)
    forget(from)
    carrySettings(from, to)
    removeChatSettings(from)
    storeList(storedList().filter(({ id }) => id !== from))
    if (activeChatId() === from) setActiveChatId(to)
    tell({ chatId: to, messages, token, movedFrom: from })
  })
  return messages
}
