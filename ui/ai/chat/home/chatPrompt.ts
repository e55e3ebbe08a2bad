import { createStore } from '@/common/store'

/** A request from another screen of the home page, on its way into the chat's field. */
export const chatPrompt = createStore('')
