import { useMemo, useRef } from 'react'
import { runRegistry } from '@/making/runs'
import type { AIChat } from '../hook'
import type { ChatActions } from './messages/actions'

/** Stays the same while a chat changes, so that only changed messages are drawn anew. */
export function useChatActions(chat: AIChat): ChatActions {
  const latest = useRef(chat)
  latest.current = chat
  const { startingLocalServer } = chat
  return useMemo(
    () => ({
      onPlanDecision: (id, decision) => void latest.current.planDecision(id, decision),
      startingLocalServer,
      onAutoBlockedDecision: (id, decision) => void latest.current.autoBlockedDecision(id, decision),
      onAutoDecision: (id, approved) => latest.current.autoDecision(id, approved),
      onProQuestionsAnswer: (id, answers, more) =>
        void runRegistry.answerQuestionsByMessage(id, { answers, ...more }),
      onReviewAnswer: (id, answer) => latest.current.reviewAnswer(id, answer),
      onUndoTurn: (id) => latest.current.undoTurn(id),
      onRetryTurn: () => latest.current.retryTurn(),
      onDeleteMessage: (id) => latest.current.deleteMessage(id),
    }),
    [startingLocalServer],
  )
}
