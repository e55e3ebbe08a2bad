import { createStore } from '@/common/store'

/** What stands in each chat's field, in every panel that shows the chat. */
export const written = createStore<Readonly<Record<string, string>>>({})

export const writeIn = (chatId: string, change: (text: string) => string) =>
  written.set((all) => ({ ...all, [chatId]: change(all[chatId] ?? '') }))
