import { jsonOrNull } from '@/common/basics'

/** A decoded frame of a stream, from whichever server: any field may be missing. */
export interface Frame {
  analysis?: unknown
  choices?: {
    delta?: { content?: unknown; text?: unknown }
    message?: { content?: unknown }
    text?: unknown
    finish_reason?: unknown
  }[]
  message?: { content?: unknown }
  response?: unknown
  content?: unknown
  text?: unknown
  finish_reason?: unknown
  done?: unknown
}

const END_REASONS: ReadonlySet<unknown> = new Set(['stop', 'length', 'eos'])

/** What a line of an event stream carries; also a bare JSON line. Null for lines without data. */
export function dataOf(line: string): string | null {
  if (/^(:|event:|id:|retry:)/.test(line)) return null
  return (line.startsWith('data:') ? line.slice('data:'.length) : line).trim() || null
}

/** What a frame adds to the answer. */
export function pieceOf(frame: Frame | null): string {
  const choice = frame?.choices?.[0]
  const text =
    choice?.delta?.content ??
    choice?.delta?.text ??
    choice?.message?.content ??
    choice?.text ??
    frame?.message?.content ??
    frame?.response ??
    frame?.content ??
    frame?.text
  return typeof text === 'string' ? text : ''
}

/** What one line adds to the answer, and whether it was the last. */
export function parseSseLine(line: string): { text: string; isEnd: boolean } {
  const data = dataOf(line)
  if (data === '[DONE]') return { text: '', isEnd: true }
  // Null for a sign of life, or half a frame.
  const frame = jsonOrNull<Frame>(data)
  const reason =
    frame?.choices?.[0]?.finish_reason ?? frame?.finish_reason ?? (frame?.done === true ? 'stop' : undefined)
  return { text: pieceOf(frame), isEnd: END_REASONS.has(reason) }
}
