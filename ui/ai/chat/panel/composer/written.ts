import { createStore } from '@/common/store'

/** What stands in each chat's field. When another panel has taken its place, it comes back with the chat. */
export const written = createStore<Readonly<Record<string, string>>>({})

export const noteWritten = (chatId: string, text: string) =>
  written.set((all) => ({ ...all, [chatId]: text }))
