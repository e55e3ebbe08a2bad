import { type ChatMessage, runIdOfMessage } from '@/making/chat/messages'
import { mergeMessagesById } from '@/making/chat/storage'
import { runRegistry } from '@/making/runs'
import type { Chat } from '../chat'
import { notice } from '../userMessage'

/** What the PC says, in the chat that asked, whichever the user looks at by now. */
export function messagesFromPc(chat: Chat, chatId: string, requestId: string) {
  const status = { ...notice(''), ephemeral: true }
  const isOwn = ({ id }: ChatMessage) => id === status.id || id === requestId

  const runs = new Set<string>()

  return {
    /** Nobody hears answers to its cards any more. */
    end: () => runRegistry.noteElsewhere([...runs], false),
    say(content: string) {
      const now = { ...status, content } as ChatMessage
      chat.changeChat(chatId, (messages) => mergeMessagesById(messages, [now]))
    },
    silence: () => chat.changeChat(chatId, (messages) => messages.filter(({ id }) => id !== status.id)),
    note: (to: string, content: string) => chat.say(to, notice(content)),
    /** The PC's chat has the request, too: then its own message goes. */
    take(received: readonly ChatMessage[]) {
      const isNew = received.flatMap((message) => runIdOfMessage(message) ?? []).filter((id) => !runs.has(id))
      for (const id of isNew) runs.add(id)
      if (isNew.length > 0) runRegistry.noteElsewhere(isNew, true)
      const hasRequest = received.some(({ role }) => role === 'user')
      chat.changeChat(chatId, (messages) => {
        const others = hasRequest ? messages.filter((message) => !isOwn(message)) : messages
        return mergeMessagesById(others, received)
      })
    },
    /** The film lies here now: its card plays it from this disk. */
    place(path: string) {
      chat.changeChat(chatId, (messages) => {
        const at = messages.findLastIndex((message) => message.role === 'pro_video' && message.outputPath)
        return at < 0 ? messages : messages.with(at, { ...messages[at], outputPath: path } as ChatMessage)
      })
    },
  }
}
