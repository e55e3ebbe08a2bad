import { useMemo, useRef } from 'react'
import type { ChatRole, MessageOf } from '@/making/chat/messages'
import type { AIChat } from '../hook'

/** Stays the same while a chat changes, so that only changed messages are drawn anew. */
export function useChatActions(
  chat: AIChat,
  props: { agent?: unknown; isGraphic?: boolean; onOpenProject?: (path: string) => void },
) {
  const { agent, isGraphic, onOpenProject } = props
  const openProject = useRef(onOpenProject)
  openProject.current = onOpenProject
  const { startingLocalServer, renderingMsgId } = chat
  const opensProjects = Boolean(onOpenProject)
  // What a graphic's tracks would show is empty; its canvas is in view anyway.
  const rendersPreviews = Boolean(agent) && !isGraphic
  // biome-ignore lint/correctness/useExhaustiveDependencies: a chat's operations stay the same
  return useMemo(
    () => ({
      startingLocalServer: startingLocalServer !== null,
      renderingMsgId,
      onPlanDecision: chat.planDecision,
      onRenderPreview: rendersPreviews ? chat.renderPreview : undefined,
      onRetryRender: chat.retryRender,
      onStopRender: chat.stopRender,
      /** By its folder, or the id of one that only the editing backend has. */
      onOpenProject: opensProjects ? (path: string) => openProject.current?.(path) : undefined,
      onAutoBlockedDecision: chat.autoBlockedDecision,
      onAutoDecision: chat.autoDecision,
      onProQuestionsAnswer: chat.proQuestionsAnswer,
      onReviewAnswer: chat.reviewAnswer,
      onUndoTurn: chat.undoTurn,
      onRetryTurn: chat.retryTurn,
      onDeleteMessage: chat.deleteMessage,
    }),
    [startingLocalServer, renderingMsgId, rendersPreviews, opensProjects],
  )
}

/** What people can do from the messages of a chat. An action that is missing isn't offered. */
export type ChatActions = Omit<ReturnType<typeof useChatActions>, 'onRetryTurn'> & {
  onRetryTurn?: () => void
}

/** Each card of a chat gets its message, and all that people can do. */
export type CardProps<Role extends ChatRole> = ChatActions & { message: MessageOf<Role> }
