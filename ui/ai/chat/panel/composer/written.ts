import { storedJson, storeJson } from '@/common/basics'
import { createStore } from '@/common/store'
import { projectIdFromChatId } from '@/making/chat/storage'

const KEY = 'videoeditor_unsent'

/** What stands in each chat's field, in every panel that shows the chat and after a restart. */
export const written = createStore<Readonly<Record<string, string>>>(storedJson(KEY) ?? {})
written.subscribe(() => storeJson(KEY, written.get()))

/** All new chats are one place: whoever looks into another chat meanwhile goes on writing there. */
export const placeOf = (chatId: string) => projectIdFromChatId(chatId) ?? 'new'

export const writeIn = (place: string, change: (text: string) => string) =>
  written.set((all) => ({ ...all, [place]: change(all[place] ?? '') }))

interface Deferred {
  text: string
  /** Videos that were there already: another one means that a video has come. */
  videoIds: string
}

/** Messages that wait for a video, by the chat that they were written in, whichever panel is in view. */
export const deferred = createStore<Readonly<Record<string, Deferred | null>>>({})
export const setWaiting = (chatId: string, next: Deferred | null) =>
  deferred.set((all) => ({ ...all, [chatId]: next }))
