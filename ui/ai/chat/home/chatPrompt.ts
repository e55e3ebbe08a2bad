import { createStore } from '@/common/store'
import type { SavedItem } from '@/making/chat/saved'

/** A request from another screen of the home page, on its way into the chat's field. */
export const chatPrompt = createStore('')

/** A saved item on its way there. */
export const savedForChat = createStore<SavedItem | null>(null)
