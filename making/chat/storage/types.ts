import type { ChatMessage } from '@/making/chat/messages'

export interface ChatListEntry {
  id: string
  /** Follows the project's name. */
  title: string
  /** Milliseconds of the last change; the list shows the newest first. */
  timestamp: number
  preview?: string
  provider: 'qwen' | 'gateway'
  model?: string
  messageCount: number
  projectId: string | null
  projectPath?: string | null
  projectName?: string
}

export interface ChatStorageEvent {
  chatId: string
  /** The whole chat, with what is never stored. */
  messages: readonly ChatMessage[]
  /** The writer's own; it knows its events by it. */
  token: unknown
  /** Only these were merged in; a write of the whole list has none. */
  upserts?: readonly ChatMessage[]
  /** The chat that the messages came from. */
  movedFrom?: string
}

/** A deleted project's chat, for an undo. */
export interface ProjectChatSnapshot {
  chatId: string
  entry: ChatListEntry | null
  raw: string | null
  /** Earlier versions left them out. */
  settings?: (string | null)[]
}

/** What a run or a chat writes; all others read. */
export interface ChatWriters {
  upsertChatMessages(chatId: string, upserts: readonly ChatMessage[], token?: unknown): readonly ChatMessage[]
  upsertChatListEntry(chatId: string, fields: Partial<ChatListEntry>): void
  moveChatMessages(from: string, to: string, token?: unknown): readonly ChatMessage[]
}
