import { createStore } from '@/common/store'
import type { SavedItem } from '@/making/chat/saved'

/** A saved item on its way into the chat of the home page. */
export const savedForChat = createStore<SavedItem | null>(null)
