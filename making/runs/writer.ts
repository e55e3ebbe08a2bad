import { mayFail } from '@/common/basics'
import type { ChatMessage, MessagePatch } from '@/making/chat/messages'
import type { ChatWriters } from '@/making/chat/storage'

/** By it the registry's writes are told from those of a chat. */
const RUN_WRITE_TOKEN = Symbol('run')

interface WriterOptions {
  runId: string
  chatId: string
  storage: ChatWriters
  seedMessages: readonly ChatMessage[]
  /** Writes within it go out together. */
  delayMs: number
  setTimer(work: () => void, ms: number): unknown
  clearTimer(timer: unknown): void
  /** Nothing more is kept of it. */
  isOrphaned(): boolean
  onMessage(message: ChatMessage): void
}

export function createRunWriter(options: WriterOptions) {
  const { runId, storage, seedMessages, delayMs, setTimer, clearTimer, isOrphaned, onMessage } = options
  const own = new Map<string, ChatMessage>()
  let unwritten = new Set<string>()
  let { chatId } = options
  let mirrorId: string | null = null
  let timer: unknown
  let count = 0

  function flush(): void {
    if (timer !== undefined) clearTimer(timer)
    timer = undefined
    if (isOrphaned()) unwritten.clear()
    if (unwritten.size === 0) return
    const messages = [...own.values()].filter(({ id }) => unwritten.has(id))
    mayFail('[runRegistry] chat write failed:', () => {
      storage.upsertChatMessages(chatId, messages, RUN_WRITE_TOKEN)
      if (mirrorId && mirrorId !== chatId) storage.upsertChatMessages(mirrorId, messages, RUN_WRITE_TOKEN)
      unwritten = new Set()
    })
  }

  function write(message: ChatMessage): void {
    const mine = message.runId === runId ? message : { ...message, runId }
    own.set(mine.id, mine)
    unwritten.add(mine.id)
    onMessage(mine)
    if (delayMs <= 0) flush()
    else timer ??= setTimer(flush, delayMs)
  }

  return {
    chatId: () => chatId,
    nextId: () => `${runId}_${++count}`,
    messages: () => [...own.values()],
    flush,
    push(message?: ChatMessage | null): void {
      if (message?.id) write(message)
    },
    patch(id: string, fields: MessagePatch): void {
      const message = own.get(id)
      if (message) write({ ...message, ...fields } as ChatMessage)
    },
    rebind(next: string): boolean {
      // In the place of a deleted chat there may be a new one.
      if (!next || next === chatId || isOrphaned()) return false
      flush()
      mayFail('[runRegistry] chat move failed:', () =>
        storage.moveChatMessages(chatId, next, RUN_WRITE_TOKEN),
      )
      chatId = next
      return true
    },
    mirror(next: string): void {
      if (!next || next === chatId || isOrphaned()) return
      mirrorId = next
      mayFail('[runRegistry] chat write failed:', () =>
        storage.upsertChatMessages(next, [...seedMessages, ...own.values()], RUN_WRITE_TOKEN),
      )
    },
  }
}

export type RunWriter = ReturnType<typeof createRunWriter>
