import type { OpenProject } from '@/common/editing'
import type { QwenTransport } from '@/making/model'
import type { TimelineCheck } from '../check'
import type { AgentPlan } from '../plan'
import type { AgentToolResult, ChatMessage, RunTool, ToolInput, Toolsets } from '../types'

export interface AgentLoopOptions {
  project: OpenProject
  transport: QwenTransport
  /** The user's new request; without one an earlier conversation goes on. */
  instruction?: string | null
  /** The request was read as a question or the like: its first answer holds. */
  isTalk?: boolean
  conversation?: readonly ChatMessage[] | null
  contextNote?: string | null
  /** Gives a plan that the user accepts or rejects, and leaves the project as it is. */
  reviewMode?: boolean
  extraTools?: readonly RunTool[]
  toolsets?: Toolsets
  model?: string
  temperature?: number
  maxTokens?: number | null
  maxTurns?: number
  signal?: AbortSignal
  onProgress?: (event: AgentEvent) => void
  /** Judges changes before they are made. */
  check?: TimelineCheck
}

interface FinalAnswer {
  kind: 'final'
  text: string
  /** The text stands in for an answer that the model did not give. */
  empty: boolean
  /** The model ran out of space. */
  truncated: boolean
  /** It did so without saying anything. */
  stuck: boolean
  /** Something was changed, staged or started; without it an answer that says so is wrong. */
  hasActed: boolean
  turns: number
}

interface RunFailure {
  kind: 'error'
  error: string
  aborted?: boolean
  turns: number
  conversation: ChatMessage[]
}

export type AgentEvent =
  | { kind: 'status'; text: string }
  | { kind: 'tool_call'; id: string; name: string; input: ToolInput; result: AgentToolResult }
  | { kind: 'review'; plan: AgentPlan }
  | FinalAnswer
  | RunFailure

/** `conversation` is all that was said, to go on with next time. */
export type AgentLoopResult = (FinalAnswer & { conversation: ChatMessage[]; plan?: AgentPlan }) | RunFailure
