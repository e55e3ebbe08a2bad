import { useMemo, useRef } from 'react'
import type { AIChat } from '../hook'
import type { ChatActions } from './messages/actions'

/** Stays the same while a chat changes, so that only changed messages are drawn anew. */
export function useChatActions(
  chat: AIChat,
  props: { agent?: unknown; isGraphic?: boolean; onOpenProject?: (path: string) => void },
): ChatActions {
  const { agent, isGraphic, onOpenProject } = props
  const latest = useRef({ ...chat, openProject: onOpenProject })
  latest.current = { ...chat, openProject: onOpenProject }
  const { startingLocalServer, renderingMsgId } = chat
  const opensProjects = Boolean(onOpenProject)
  // What a graphic's tracks would show is empty; its canvas is in view anyway.
  const rendersPreviews = Boolean(agent) && !isGraphic
  return useMemo(
    () => ({
      onPlanDecision: (id, decision) => void latest.current.planDecision(id, decision),
      startingLocalServer,
      renderingMsgId,
      onRenderPreview: rendersPreviews ? (id) => void latest.current.renderPreview(id) : undefined,
      onRetryRender: (message) => void latest.current.retryRender(message),
      onStopRender: (id) => latest.current.stopRender(id),
      onOpenProject: opensProjects ? (path) => latest.current.openProject?.(path) : undefined,
      onAutoBlockedDecision: (id, decision) => void latest.current.autoBlockedDecision(id, decision),
      onAutoDecision: (id, approved) => latest.current.autoDecision(id, approved),
      onProQuestionsAnswer: (id, answers, more) =>
        latest.current.proQuestionsAnswer(id, { answers, ...more }),
      onReviewAnswer: (id, answer) => latest.current.reviewAnswer(id, answer),
      onUndoTurn: (id) => latest.current.undoTurn(id),
      onRetryTurn: () => latest.current.retryTurn(),
      onDeleteMessage: (id) => latest.current.deleteMessage(id),
    }),
    [startingLocalServer, renderingMsgId, rendersPreviews, opensProjects],
  )
}
