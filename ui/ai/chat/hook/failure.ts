import { globalToast } from '@/ui/shell/toast'
import type { Chat } from './chat'
import { returnPrompt } from './room'

export const isShown = ({ state }: Chat, chatId: string) => state.get().chatId === chatId

/** The line above the field stays with its chat; who looks at another one hears of it at once. */
export function tellFailure(chat: Chat, chatId: string, error: string, returnedPrompt = '') {
  chat.patch({ error }, chatId)
  returnPrompt(chatId, returnedPrompt)
  if (!isShown(chat, chatId)) globalToast.error(error)
}
