import { storedJson, storeJson } from '@/common/basics'
import { createStore } from '@/common/store'

const KEY = 'videoeditor_unsent'

/** What stands in each chat's field, in every panel that shows the chat and after a restart. */
export const written = createStore<Readonly<Record<string, string>>>(storedJson(KEY) ?? {})
written.subscribe(() => storeJson(KEY, written.get()))

export const writeIn = (chatId: string, change: (text: string) => string) =>
  written.set((all) => ({ ...all, [chatId]: change(all[chatId] ?? '') }))
