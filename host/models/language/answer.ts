/*
 * Sorts the body of a successful HTTP answer into one of four outcomes, told apart by `reason`.
 * Parsing comes first, then the search for an error inside the body, then the search for text, so
 * a refusal sent with status 200 isn't mistaken for an answer. The caller adds what is missing
 * here, such as the model asked for and the length of the text.
 */
import type { ModelCallSuccess } from '@/common/models'

/** The fields of a chat server's whole answer that callers rely on; any may be missing. */
interface Completion {
  model?: string
  choices?: {
    message?: { content?: unknown; tool_calls?: unknown } & Record<string, unknown>
    text?: unknown
    finish_reason?: string
    error?: unknown
  }[]
  message?: { content?: unknown }
  content?: unknown
  error?: unknown
}

/**
 * Checking `reason` narrows the type: `status` exists only for `upstream-error`, the text and its
 * companions only for `done`.
 */
type ReadAnswer =
  | { reason: 'parse-error' | 'parse-empty'; error: string }
  | { reason: 'upstream-error'; error: string; status: number }
  | ({ reason: 'done' } & Omit<ModelCallSuccess, 'ok' | 'totalChars' | 'reason' | 'model'>)

export function readAnswer(body: string): ReadAnswer {
  let value: Completion | string | null
  try {
    value = JSON.parse(body)
  } catch (error) {
    const reason = (error as Error).message
    return {
      reason: 'parse-error',
      error: `Server response wasn't JSON: ${reason}. First 200 chars: ${body.slice(0, 200)}`,
    }
  }
  // JSON may also be `null` or a bare value; an empty record lets the lookups below run without
  // throwing.
  const record: Completion = typeof value === 'object' && value !== null ? value : {}
  const choice = record.choices?.[0]
  // Some gateways refuse with status 200, or break off; taken as an answer, that would be silence, or half of one.
  const { error } = choice ?? record
  if (error) {
    // Only a numeric code serves as status: 429 is passed on, while a code in words, or an error
    // that is a mere string, gives 200.
    const { code } = error as { code?: unknown }
    const status = typeof code === 'number' ? code : 200
    return { reason: 'upstream-error', status, error: `Upstream HTTP ${status}: ${body.slice(0, 500)}` }
  }
  // `??` keeps an empty string as the answer. A null content, usual beside tool calls, moves on
  // and ends as ''.
  const text = choice?.message?.content ?? choice?.text ?? record.message?.content ?? record.content ?? ''
  if (typeof text !== 'string')
    return { reason: 'parse-empty', error: `Unexpected JSON shape: keys=${Object.keys(record).join(',')}` }
  const calls = choice?.message?.tool_calls
  return {
    reason: 'done',
    fullText: text,
    finishReason: choice?.finish_reason ?? null,
    toolCalls: Array.isArray(calls) ? calls : null,
    message: choice?.message ?? null,
    answeredModel: record.model ?? null,
  }
}
