import type { AutoBrief } from '@/making/auto'
import type { NewProjectRunResult } from '@/making/chat/handoff'
import type { ChatMessage, StoredAttachment } from '@/making/chat/messages'
import type { ChatModeId, ChatTypeId } from '@/making/chat/modes'
import type { Reading } from '@/making/chat/reading'
import type { ChatListEntry } from '@/making/chat/storage'
import type { CraftAnswer, EditorAgent, RunOutcome } from '@/making/runs'
import type { Room } from './room'

/** How a question's choice shall look, whichever it is and however it is named. */
export type SetOnCard = Pick<CraftAnswer, 'controls' | 'position'>

export interface HandoffOptions {
  /** The chat that it was written in. */
  fromChatId: string
  /** Videos that go along. */
  attachments: readonly StoredAttachment[]
  fromDraft: boolean
  shown: boolean
  /** Of a film that had to wait; otherwise the form's counts. */
  order?: AutoBrief
  /** What the language model has read of the request; null when it gave no answer. */
  reading?: Reading | null
  /** Whoever wrote it has taken it back. */
  signal?: AbortSignal
}

export interface HandoffResult extends NewProjectRunResult {
  /** Settles when its run ends. */
  finished?: Promise<RunOutcome>
}

/** Puts a request where it runs while no editor is open. */
export type ProjectHandoff = (
  text: string,
  mode: ChatModeId,
  options: HandoffOptions,
) => Promise<HandoffResult>

export interface AIChatInputs {
  /** The chat that the screen is bound to. */
  pinnedChatId?: string | null
  /** The open editor's project. */
  agent?: EditorAgent | null
  onProjectHandoff?: ProjectHandoff | null
  /** Nobody sees this instance: it sends what waits in chats that no screen shows. */
  unseen?: boolean
}

/** What changes while one looks at a chat. */
export interface AIChatState extends Room {
  readonly chatId: string
  /** How often another chat was brought here; a new chat that gets its project stays the same. */
  readonly visit: number
  readonly messages: readonly ChatMessage[]
  readonly isDraft: boolean
  readonly chatList: readonly ChatListEntry[]
  readonly chatType: ChatTypeId
  /** Requests of this chat order films. */
  readonly aiVideos: boolean
  readonly lastPickReason: string | null
  /** "/style" was sent. */
  readonly stylePickerWanted: boolean
}
