import type { ModelCallRequest } from '@/common/models'
import type { ServiceResult } from '@/common/results'

/** What pages ask the models for, and what comes back. */

export type ChatCall = Pick<ModelCallRequest, 'messages' | 'model' | 'temperature' | 'max_tokens'>

export interface StreamCall extends ChatCall {
  streamId: string
}

export type StreamAnswer = ServiceResult<{ totalChars: number; fullText: string } | { aborted: true }>

export type EditingAnswer = ServiceResult<
  {
    fullText: string
    totalChars: number
    reason: string
    model: string
    status?: number
    body?: unknown
    error?: string
  },
  { body: unknown }
>

export interface VisionQuestion {
  /** Asks for a strict JSON answer. */
  question: string
  /** As base64, with or without the front of a data address. */
  images: string[]
  /** For questions that need reasoning: the bigger model. */
  deep?: boolean
  /** For the caller's own log. */
  label?: string
  /** The question can be given up by it. */
  questionId?: string
}

export type Health = ServiceResult<
  { status: number; body: unknown; configured_model?: string; base_url: string },
  { status: number; body: unknown; configured_model: string; base_url: string | null }
>
