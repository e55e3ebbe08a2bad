import { subscribeChatRemoval } from '@/making/chat/storage'
import { runRegistry } from '@/making/runs'
import { createChatQueue } from './queue'

export type { QueuedChatMessage, SendOptions } from './queue'

const queue = createChatQueue()
subscribeChatRemoval(queue.dropQueuedChatMessages)

const stopped = new Set<string>()
runRegistry.subscribe(() => {
  for (const { id, chatId, isStopped } of runRegistry.getSnapshot().jobs)
    if (isStopped && !stopped.has(id)) {
      stopped.add(id)
      queue.holdQueuedChatMessages(chatId)
    }
})

export const {
  subscribeChatQueue,
  queuedChatMessages,
  enqueueChatMessage,
  changeQueuedChatMessage,
  holdQueuedChatMessages,
  resumeQueuedChatMessages,
  takeQueuedChatMessage,
  releaseChatQueueTake,
  isChatQueueTaken,
  registerChatQueueView,
  queuedChatsWithoutOwner,
  moveQueuedChatMessages,
  cancelQueuedChatMessage,
  releaseChatQueueOwner,
} = queue
