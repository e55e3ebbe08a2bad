/*
 * Keeps the settings of each chat as plain strings in localStorage, under a prefix followed by the
 * chat's id, and one more value for the type last sent in any chat. Nothing is cached here, so
 * each read sees the current storage, and modes and types are checked when read. Moving a chat
 * needs carrySettings before removeChatSettings, which clears the source.
 */
import { type ChatModeId, type ChatTypeId, isChatMode, isChatType } from '../modes'
import { guarded } from './list'
import { RUN_KEY } from './page'

const MODE_KEY = 'videoeditor_aichat_tier:'
const AI_VIDEOS_KEY = 'videoeditor_aichat_aivideos:'
const TYPE_KEY = 'videoeditor_aichat_type:'
const LAST_TYPE_KEY = 'videoeditor_aichat_type_last_sent'

const read = (key: string) => guarded('read a setting', null, () => localStorage.getItem(key))
const write = (key: string, value: string) =>
  guarded('store a setting', undefined, () => localStorage.setItem(key, value))

/** Only chats of older versions have one. */
export function storedChatMode(chatId?: string | null): ChatModeId | null {
  const mode = chatId ? read(MODE_KEY + chatId) : null
  return isChatMode(mode) ? mode : null
}

export function aiVideosFor(chatId?: string | null): boolean {
  if (!chatId) return false
  const stored = read(AI_VIDEOS_KEY + chatId)
  // A stored choice decides. Without one, the old mode does: nothing stored and mode auto gives
  // true, while a stored 'false' stays false even with auto.
  return stored === 'true' || (stored !== 'false' && storedChatMode(chatId) === 'auto')
}

export function storeAiVideos(chatId: string, on: boolean): void {
  if (chatId) write(AI_VIDEOS_KEY + chatId, String(on))
}

export function storedChatType(chatId?: string | null): ChatTypeId | null {
  const type = chatId ? read(TYPE_KEY + chatId) : null
  return isChatType(type) ? type : null
}

export function storeChatType(chatId: string, type: unknown): void {
  if (chatId && isChatType(type)) write(TYPE_KEY + chatId, type)
}

export function rememberSentChatType(type: unknown): void {
  if (isChatType(type)) write(LAST_TYPE_KEY, type)
}

export function chatTypeFor(chatId?: string | null): ChatTypeId | null {
  const last = read(LAST_TYPE_KEY)
  // The chat's own type goes before the one last sent anywhere; null means that neither is a known
  // type.
  return storedChatType(chatId) ?? (isChatType(last) ? last : null)
}

/** Gives a chat the settings of the one that moves into it, where it has none. */
export function carrySettings(from: string, to: string): void {
  const mode = storedChatMode(from)
  if (mode && !storedChatMode(to)) write(MODE_KEY + to, mode)
  for (const key of [AI_VIDEOS_KEY, TYPE_KEY]) {
    const value = read(key + from)
    // Compared with null, because a stored 'false' in the target is a choice as well and must not
    // be replaced.
    if (value !== null && read(key + to) === null) write(key + to, value)
  }
}

/**
 * The order matters: chatSettings answers with values in this order and putBackSettings matches
 * them by index, so reordering would put values of an existing snapshot under the wrong keys. As
 * RUN_KEY is among them, removing the settings also removes the record of the last run.
 */
const OF_CHAT = [RUN_KEY, MODE_KEY, AI_VIDEOS_KEY, TYPE_KEY]

export function removeChatSettings(chatId: string): void {
  for (const key of OF_CHAT)
    guarded('remove a setting', undefined, () => localStorage.removeItem(key + chatId))
}

/** What the chat is set to and knows of its last request, for its return. */
export const chatSettings = (chatId: string): (string | null)[] => OF_CHAT.map((key) => read(key + chatId))

export function putBackSettings(chatId: string, values: readonly (string | null)[]): void {
  for (const [index, key] of OF_CHAT.entries()) {
    const value = values[index]
    // A missing value writes nothing and leaves what is stored there now.
    if (value) write(key + chatId, value)
  }
}
