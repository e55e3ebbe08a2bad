import { messageOf } from '@/common/basics'
import { runRegistry } from '@/ui/ai/runs'
import { isChatQueueTaken, releaseChatQueueTake, subscribeChatQueue, takeQueuedChatMessage } from '../queue'
import type { Chat } from './chat'
import type { createSender } from './send'

/**
 * Sends what waits in the shown chat, one after another, once nothing runs there any more. A run that waits for an
 * answer isn't over: what was meant for its result would come too early.
 */
export function drainQueue(chat: Chat, { sendPrompt, isPreparing }: ReturnType<typeof createSender>) {
  let isDraining = false
  let ended = false

  async function drain() {
    const { chatId, isStreaming } = chat.state.get()
    const isFree = !isStreaming && !isPreparing() && !runRegistry.hasActiveRun(chatId)
    if (ended || isDraining || !isFree || isChatQueueTaken(chatId)) return
    isDraining = true
    const next = takeQueuedChatMessage(chatId, chat.token)
    if (!next) {
      isDraining = false
      return
    }
    await sendPrompt(next.text, true, next.opts).catch((error) => chat.patch({ error: messageOf(error) }))
    isDraining = false
    releaseChatQueueTake(chatId)
  }

  const look = () => void drain()
  const stops = [chat.state, runRegistry].map((source) => source.subscribe(look))
  stops.push(subscribeChatQueue(look))
  look()
  return () => {
    ended = true
    for (const stop of stops) stop()
  }
}
