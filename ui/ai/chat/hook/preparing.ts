import type { Chat } from './chat'

/** Notes one more chat that the request is on its way into. */
export type Hold = (chatId: string) => void

/** Chats whose project is being made: until the run has started, their further requests wait. */
export function createPreparing({ state, patch }: Chat) {
  /** With the request that is on its way into each. */
  const preparing = new Map<string, string>()
  return {
    isPreparing: () => preparing.has(state.get().chatId),
    preparedRequest: () => preparing.get(state.get().chatId) || null,
    async whilePreparing<T>(work: (hold: Hold) => Promise<T>, request = ''): Promise<T> {
      const held: string[] = []
      const hold = (chatId: string) => {
        held.push(chatId)
        preparing.set(chatId, request)
      }
      hold(state.get().chatId)
      patch({})
      try {
        return await work(hold)
      } finally {
        for (const chatId of held) preparing.delete(chatId)
        // What waits looks again.
        patch({})
      }
    },
  }
}
