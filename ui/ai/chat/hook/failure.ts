import { globalToast } from '@/ui/shell/toast'
import type { Chat } from './chat'

export const isShown = ({ state }: Chat, chatId: string) => state.get().chatId === chatId

/** The line above the field belongs to the shown chat. */
export function tellFailure(chat: Chat, chatId: string, error: string, returnedPrompt = '') {
  if (isShown(chat, chatId)) chat.patch({ error, ...(returnedPrompt && { returnedPrompt }) })
  else globalToast.error(error)
}
