import type { BlockedDecision, MessageOf, QuestionsDecision, ReviewAnswer } from '@/making/chat/messages'

/** What people can do from the messages of a chat. An action that is missing isn't offered. */
export interface ChatActions {
  onPlanDecision(messageId: string, decision: 'apply' | 'discard'): void
  /** Only beside an open editor. */
  onRenderPreview?(messageId: string): void
  /** The plan whose preview is being made. */
  renderingMsgId?: string | null
  /** A project's folder, or the id of one that only the editing backend has. */
  onOpenProject?(pathOrId: string): void
  /** Makes the film of a card anew, from its project as it is saved. */
  onRetryRender?(message: MessageOf<'pro_video'>): void
  onStopRender?(messageId: string): void
  onAutoDecision(messageId: string, approved: boolean): void
  onAutoBlockedDecision?(messageId: string, decision: BlockedDecision): void
  startingLocalServer?: boolean
  onProQuestionsAnswer(
    messageId: string,
    answers: QuestionsDecision['answers'],
    more: { auto: boolean; text: string },
  ): void
  /** False when no run waits for the answer. */
  onReviewAnswer(messageId: string, answer: ReviewAnswer): boolean
  onUndoTurn(cardId: string): void
  onRetryTurn?(): void
  onDeleteMessage?(messageId: string): void
}
