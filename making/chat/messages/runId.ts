import type { ChatMessage, Timing } from './types'

/** The run that wrote a message; older messages tell it by their id alone. */
export function runIdOfMessage(message?: Pick<ChatMessage, 'id' | 'runId'> | null): string | null {
  if (message?.runId && typeof message.runId === 'string') return message.runId
  return /^(auto_[a-z0-9]+_[a-z0-9]+)_\d+$/.exec(String(message?.id ?? ''))?.[1] ?? null
}

/** Milliseconds, or null for a message that isn't timed. */
export function elapsedOf({ startedAt, endedAt, priorMs }: Timing): number | null {
  if (typeof startedAt !== 'number') return null
  return Math.max(0, (priorMs ?? 0) + (endedAt ?? Date.now()) - startedAt)
}
