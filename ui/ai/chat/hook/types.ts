import type { AutoBrief } from '@/making/auto'
import type { NewProjectRunResult } from '@/making/chat/handoff'
import type {
  BlockedDecision,
  ChatMessage,
  MessageOf,
  QuestionsDecision,
  ReviewAnswer,
  StoredAttachment,
} from '@/making/chat/messages'
import type { ChatModeId, ChatTypeId } from '@/making/chat/modes'
import type { Reading } from '@/making/chat/reading'
import type { ChatListEntry } from '@/making/chat/storage'
import type { EditorAgent, RunJob, RunOutcome } from '@/making/runs'
import type { QueuedChatMessage, SendOptions } from '../queue'
import type { AttachmentOperations } from './attachments/operations'
import type { Busy } from './busy'
import type { Room } from './room'

interface HandoffOptions {
  fromChatId: string
  /** Videos that go along. */
  attachments: readonly StoredAttachment[]
  fromDraft: boolean
  shown: boolean
  /** Of a film that had to wait. */
  order?: AutoBrief
  reading?: Reading | null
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

export type CreateProjectForPrompt = (
  text: string,
  options: { mode: ChatModeId; fileNames: string[] },
) => Promise<string | null | undefined>

export interface AIChatInputs {
  /** The chat that the screen is bound to. */
  pinnedChatId?: string | null
  /** The open editor's project. */
  agent?: EditorAgent | null
  onProjectHandoff?: ProjectHandoff | null
  onCreateProjectForPrompt?: CreateProjectForPrompt | null
  /** Nobody sees this instance: it sends what waits in chats that no screen shows. */
  unseen?: boolean
}

export interface ActiveChatMeta {
  isProject: boolean
  isDraft: boolean
  projectId: string | null
  projectName: string
  label: string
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
  readonly fullAnalysis: boolean
  readonly lastPickReason: string | null
  /** "/style" was sent. */
  readonly stylePickerWanted: boolean
}

export interface AIChat extends AIChatState, AttachmentOperations {
  readonly isPinned: boolean
  /** Null when the next request begins at once. */
  readonly busy: Busy | null
  /** A request that is on its way, and stands in no chat yet. */
  readonly preparedRequest: string | null
  readonly activeChatMeta: ActiveChatMeta
  readonly mode: ChatModeId
  readonly modelTier: ChatModeId
  /** Requests go to the project without an editor. */
  readonly handsOffToProject: boolean
  readonly activeRun: RunJob | null
  readonly queuedPrompts: readonly QueuedChatMessage[]

  /** Resolves when the request is done, or has started as a run of its own. */
  sendPrompt(text: string, fromQueue?: boolean, options?: SendOptions): Promise<void>
  stopStreaming(): void
  newChat(): void
  /** False for what is no project's chat. */
  openChat(chatId: string): boolean
  deleteChat(chatId: string): void
  deleteMessage(id: string): void
  refreshChatList(): void
  setChatType(type: ChatTypeId): void
  setFullAnalysis(on: boolean): void
  setAiVideos(on: boolean): void
  clearReturnedPrompt(): void
  cancelQueuedPrompt(id: string): void
  undoTurn(cardId: string): void
  retryTurn(): void
  consumeStylePicker(): void
  /** The user's word on what a run costs. */
  autoDecision(messageId: string, approved: boolean): void
  /** Answers to what a run asks before it cuts. */
  proQuestionsAnswer(
    messageId: string,
    answer: { answers: QuestionsDecision['answers']; auto: boolean; text: string },
  ): void
  /** What to do about a film whose engine doesn't run. */
  autoBlockedDecision(messageId: string, action: BlockedDecision): Promise<void>
  /** The user's word on what a run has made so far; false when no run waits for it. */
  reviewAnswer(messageId: string, answer: ReviewAnswer): boolean
  /** Makes a film of the project as it stands, into a card of its own. */
  renderPreview(messageId: string, isWhole?: boolean): Promise<void>
  /** Makes the film of a card anew. */
  retryRender(message: MessageOf<'pro_video'>): Promise<void>
  /** The card shows what it had before. */
  stopRender(messageId: string): void
  /** "discard", or anything else to apply. */
  planDecision(messageId: string, decision: string): Promise<void>
}
