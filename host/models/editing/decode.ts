/*
 * Reduces a response body to its JSON, its joined text and its error, whichever form the server
 * chose. `decodeChatBody` first tries the body as one JSON text and only then goes through it line
 * by line as frames. An error found either way goes through `failure`, which unwraps nested
 * messages and ends the reading, so text collected before it is dropped.
 */
import { attempt, isRecord, recordIn } from '@/common/basics'
import { dataOf, type Frame, pieceOf } from '../chat/streamLine'

interface DecodedBody {
  json: unknown
  /** The pieces of a stream, joined. */
  text: string
  error: string | null
  errorStatus: number | null
}

const EMPTY: DecodedBody = { json: null, text: '', error: null, errorStatus: null }
/**
 * Bounds the loop in `innermost`. Parsing a string and stepping into a field each cost a pass, so
 * a message with two JSON layers around its sentence takes five.
 */
const MOST_WRAPPINGS = 6

/**
 * The wrapper object tells a parsed `null` from a text that couldn't be parsed.
 */
const parsed = (text: string): { value: unknown } | null => attempt(() => ({ value: JSON.parse(text) }), null)

/** The plain sentence within errors that servers wrap in each other as JSON texts. */
function innermost(start: unknown): string {
  let value = start
  for (let pass = 0; pass < MOST_WRAPPINGS; pass++) {
    if (typeof value === 'string') {
      const text = value.trim()
      const inner = /^[{[]/.test(text) ? parsed(text) : null
      // Text that doesn't look like JSON, or only looks like it, is the sentence sought.
      if (!inner) return text
      value = inner.value
    } else if (isRecord(value)) {
      const next = value.detail ?? value.message
      if (next === undefined || next === null) return JSON.stringify(value)
      value = next
    } else return Array.isArray(value) ? JSON.stringify(value) : String(value)
  }
  return typeof value === 'string' ? value : JSON.stringify(value)
}

function failure(error: unknown, json: unknown): DecodedBody {
  if (typeof error === 'string') return { ...EMPTY, json, error }
  const record = recordIn(error)
  return {
    ...EMPTY,
    json,
    error: innermost(record.message ?? record.detail ?? error),
    errorStatus: (record.status as number | undefined) ?? null,
  }
}

const hasError = (value: unknown): value is { error: unknown } => isRecord(value) && 'error' in value

/** Reads an answer whether it came as JSON or, unasked, as a stream of frames. */
export function decodeChatBody(body: string): DecodedBody {
  if (!body.trim()) return EMPTY
  const whole = parsed(body)
  if (whole) {
    const { value } = whole
    return hasError(value) ? failure(value.error, value) : { ...EMPTY, json: value }
  }
  let first: { value: unknown } | undefined
  let telling: { value: unknown } | undefined
  let text = ''
  for (const line of body.split(/\r?\n/)) {
    const data = dataOf(line)
    // Sign-of-life lines, `[DONE]` and half frames all end up null here and are skipped.
    const frame = data && data !== '[DONE]' ? parsed(data) : null
    if (!frame) continue
    if (hasError(frame.value)) return failure(frame.value.error, frame.value)
    first ??= frame
    const fields = frame.value as Frame | null
    text += pieceOf(fields)
    // The last frame with an analysis or a whole message becomes `json`; without one the first
    // frame does. Of the pieces 'J', 'a' with analysis and '!', the second is returned while the
    // text is 'Ja!'.
    if (fields?.analysis !== undefined || fields?.choices?.[0]?.message?.content) telling = frame
  }
  return { ...EMPTY, json: (telling ?? first)?.value ?? null, text }
}
