import type { MessagePatch } from '@/making/chat/messages'
import type { RunJob } from './types'
import type { RunWriter } from './writer'

type WaitField = 'gate' | 'question' | 'review'

interface Pending {
  messageId: string
  resolve(answer: unknown): void
}

/** What a run hears, and what its card says, when the run ends before the user answers. */
const UNANSWERED: Readonly<Record<WaitField, { answer: false | null; card: () => MessagePatch }>> = {
  gate: { answer: false, card: () => ({ decision: 'declined' }) },
  question: { answer: null, card: () => ({ decision: 'cancelled' }) },
  review: { answer: null, card: () => ({ cancelled: true, decidedAt: Date.now() }) },
}

/** A run's waits for the user's word: one card each, and one answer. */
export function createRunWaits(writer: RunWriter, patchJob: (fields: Partial<RunJob>) => void) {
  const pending = new Map<WaitField, Pending>()

  function settle(field: WaitField, card: MessagePatch, answer: unknown, fields: Partial<RunJob>): boolean {
    const wait = pending.get(field)
    if (!wait) return false
    pending.delete(field)
    writer.patch(wait.messageId, card)
    patchJob({ ...fields, [field]: null })
    writer.flush()
    wait.resolve(answer)
    return true
  }

  return {
    wait<Answer>(field: WaitField, messageId: string, fields: Partial<RunJob>): Promise<Answer> {
      return new Promise((resolve) => {
        pending.set(field, { messageId, resolve: resolve as Pending['resolve'] })
        patchJob(fields)
        writer.flush()
      })
    },
    answer: (field: WaitField, card: MessagePatch, answer: unknown) =>
      settle(field, card, answer, { status: 'running' }),
    cancel(): void {
      for (const field of [...pending.keys()]) {
        const { card, answer } = UNANSWERED[field]
        settle(field, card(), answer, {})
      }
    },
  }
}
