import { useMemo, useRef } from 'react'
import type { BlockedDecision, MessageOf, QuestionsDecision, ReviewAnswer } from '@/making/chat/messages'
import type { AIChat } from '../hook'

/** Stays the same while a chat changes, so that only changed messages are drawn anew. */
export function useChatActions(
  chat: AIChat,
  props: { agent?: unknown; isGraphic?: boolean; onOpenProject?: (path: string) => void },
) {
  const { agent, isGraphic, onOpenProject } = props
  const latest = useRef({ ...chat, openProject: onOpenProject })
  latest.current = { ...chat, openProject: onOpenProject }
  const { startingLocalServer, renderingMsgId } = chat
  const opensProjects = Boolean(onOpenProject)
  // What a graphic's tracks would show is empty; its canvas is in view anyway.
  const rendersPreviews = Boolean(agent) && !isGraphic
  return useMemo(
    () => ({
      onPlanDecision: (id: string, decision: 'apply' | 'discard') =>
        void latest.current.planDecision(id, decision),
      startingLocalServer,
      renderingMsgId,
      onRenderPreview: rendersPreviews ? (id: string) => void latest.current.renderPreview(id) : undefined,
      onRetryRender: (message: MessageOf<'pro_video'>) => void latest.current.retryRender(message),
      onStopRender: (id: string) => latest.current.stopRender(id),
      /** By its folder, or the id of one that only the editing backend has. */
      onOpenProject: opensProjects ? (path: string) => latest.current.openProject?.(path) : undefined,
      onAutoBlockedDecision: (id: string, decision: BlockedDecision) =>
        void latest.current.autoBlockedDecision(id, decision),
      onAutoDecision: (id: string, approved: boolean) => latest.current.autoDecision(id, approved),
      onProQuestionsAnswer: (
        id: string,
        answers: QuestionsDecision['answers'],
        more: { auto: boolean; text: string },
      ) => latest.current.proQuestionsAnswer(id, { answers, ...more }),
      onReviewAnswer: (id: string, answer: ReviewAnswer) => latest.current.reviewAnswer(id, answer),
      onUndoTurn: (id: string) => latest.current.undoTurn(id),
      onRetryTurn: () => latest.current.retryTurn(),
      onDeleteMessage: (id: string) => latest.current.deleteMessage(id),
    }),
    [startingLocalServer, renderingMsgId, rendersPreviews, opensProjects],
  )
}

/** What people can do from the messages of a chat. An action that is missing isn't offered. */
export type ChatActions = Omit<ReturnType<typeof useChatActions>, 'onRetryTurn'> & {
  onRetryTurn?: () => void
}
