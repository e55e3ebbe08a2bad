import { createStore } from '@/common/store'

/** What stands in each chat's field just now. */
export const written = createStore<Readonly<Record<string, string>>>({})

export const noteWritten = (chatId: string, text: string) =>
  written.set((all) => ({ ...all, [chatId]: text }))
