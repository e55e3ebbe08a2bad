import type { ModelMessage } from '@/common/models'
import type { ChatModeId } from '@/making/chat/modes'

/** An automatic video that an earlier request left unfinished. */
export interface PendingAutoRef {
  autoRunId: string
  prompt: string
  projectPath: string | null
}

/** A cut that an earlier request left unfinished; its videos stand in the chat. */
export type PendingProRef = Omit<PendingAutoRef, 'autoRunId'>

/** The last request of a chat, and what is needed to go on with it. */
export interface ChatRunRecord {
  id: string
  chatId: string | null
  mode: ChatModeId
  prompt: string
  startedAt: number
  endedAt: number | null
  status: 'running' | 'done' | 'error' | 'stopped'
  conversation: readonly ModelMessage[] | null
  /** What tells whether the film is still as it says. */
  film?: string
  autoRunId: string | null
  pendingAuto: PendingAutoRef | null
  pendingPro?: PendingProRef | null
  /** Nobody wanted to pay for its film. */
  isDeclined?: boolean
  projectPath: string | null
  /** A project that the run made for itself. */
  detachedProject: { path: string; id: string; name: string } | null
  summary: { contextNote?: string; [more: string]: unknown } | null
  error: string | null
  /** Guessed from the chat's messages. */
  inferred?: boolean
}

export type RunContinuePlan =
  | { action: 'auto'; runId: string | null; prompt: string; projectPath: string | null }
  | { action: 'pro'; prompt: string; projectPath: string | null }
  | { action: 'standard'; conversation: readonly ModelMessage[] | null; prompt: string }
  | { action: 'notice'; reason: 'no_run' | 'still_running' | 'finished' }
