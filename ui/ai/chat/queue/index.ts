import { createChatQueue } from './queue'

export type { QueuedChatMessage, SendOptions } from './queue'

export const {
  subscribeChatQueue,
  queuedChatMessages,
  enqueueChatMessage,
  takeQueuedChatMessage,
  releaseChatQueueTake,
  isChatQueueTaken,
  registerChatQueueView,
  queuedChatsWithoutOwner,
  moveQueuedChatMessages,
  cancelQueuedChatMessage,
  releaseChatQueueOwner,
} = createChatQueue()
