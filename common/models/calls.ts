/** One turn of a conversation with a language model; tool turns carry more. */
export interface ModelMessage {
  role: 'system' | 'user' | 'assistant' | 'tool'
  content: unknown
  [more: string]: unknown
}

/** One question to the language model, answered in one piece. */
export interface ModelCallRequest {
  messages: readonly ModelMessage[]
  /** The configured model without one. */
  model?: string
  temperature?: number
  max_tokens?: number
  response_format?: { type: string; [more: string]: unknown }
  tools?: readonly Record<string, unknown>[]
  tool_choice?: unknown
  /** With it the call can be cancelled. */
  requestId?: string
}

export interface ModelCallSuccess {
  ok: true
  fullText: string
  totalChars: number
  reason: string | null
  /** "length" when the answer was cut off. */
  finishReason: string | null
  toolCalls: Record<string, unknown>[] | null
  /** As the model wrote it, to be sent back before the results of its tools. */
  message: Record<string, unknown> | null
  answeredModel: string | null
  model: string
}

/** No server is named, its name is no address, nobody answers there, or what answers can't be read. */
export type ModelFaultCode = 'unset' | 'address' | 'away' | 'unreadable'

export interface ModelCallFailure {
  ok: false
  /** For reports; what it means is told by the code, or by the server's status. */
  error?: string
  code?: ModelFaultCode
  status?: number
  /** Cancelled by the user, not failed. */
  aborted?: boolean
}

export type ModelCallAnswer = ModelCallSuccess | ModelCallFailure
