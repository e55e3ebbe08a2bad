import { subscribeChatRemoval } from '@/making/chat/storage'
import { createChatQueue } from './queue'

export type { QueuedChatMessage, SendOptions } from './queue'

const queue = createChatQueue()
subscribeChatRemoval(queue.dropQueuedChatMessages)

export const {
  subscribeChatQueue,
  queuedChatMessages,
  enqueueChatMessage,
  changeQueuedChatMessage,
  takeQueuedChatMessage,
  releaseChatQueueTake,
  isChatQueueTaken,
  registerChatQueueView,
  queuedChatsWithoutOwner,
  moveQueuedChatMessages,
  cancelQueuedChatMessage,
  releaseChatQueueOwner,
} = queue
