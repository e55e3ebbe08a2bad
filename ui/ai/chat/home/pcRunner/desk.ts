import { isRecord, sleep } from '@/common/basics'
import { desktop } from '@/host/bridge'
import type { ChatMessage } from '@/making/chat/messages'
import type { RemoteJob } from '@/making/chat/remote'
import type { JobKind } from '@/making/generation'

/** A device's request, with its videos where they lie on this PC. */
export type DeskJob = RemoteJob & {
  id: string
  /** What the device draws on its own card. */
  engines?: JobKind[]
}

export type JobCommand =
  | { type: 'cancel' }
  | {
      type: 'answers'
      msgId: string
      answers: Record<string, unknown>
      opts: { auto: boolean; text: string }
    }
  | { type: 'call'; name: string; args: unknown[] }

const AGAIN_AFTER_MS = 3000

/** Asks until there is an answer: the desk may just be starting anew. */
async function insist<Answer>(path: string, body: object, signal: AbortSignal): Promise<Answer | null> {
  while (!signal.aborted) {
    try {
      return (await desktop().remote.jobDesk(path, body)) as Answer
    } catch (error) {
      console.warn('[Jobs] the desk does not answer:', error)
      await sleep(AGAIN_AFTER_MS)
    }
  }
  return null
}

export async function nextJob(signal: AbortSignal): Promise<DeskJob | null> {
  while (!signal.aborted) {
    const answer = await insist<{ job: DeskJob | null }>('next', {}, signal)
    if (answer?.job) return answer.job
  }
  return null
}

export const tellDesk = (jobId: string, ...events: ({ type: string } & Record<string, unknown>)[]) =>
  insist(`${jobId}/events`, { events }, new AbortController().signal)

/** What the device says while its request is carried out. */
export async function hearCommands(jobId: string, obey: (command: JobCommand) => void, signal: AbortSignal) {
  let after = 0
  while (!signal.aborted) {
    const news = await insist<{ commands: JobCommand[]; next: number }>(
      `${jobId}/commands`,
      { after },
      signal,
    )
    if (!news || signal.aborted) return
    after = news.next
    news.commands.forEach(obey)
  }
}

/** A message as another computer can read it. */
export function toJobMessage(message: ChatMessage): ChatMessage {
  const isLeft = (value: unknown) =>
    (typeof value === 'string' && value.startsWith('blob:')) || value instanceof Blob
  const copy = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.filter((entry) => !isLeft(entry)).map(copy)
    if (!isRecord(value)) return value
    const kept = Object.entries(value).filter(([, entry]) => !isLeft(entry) && typeof entry !== 'function')
    return Object.fromEntries(kept.map(([name, entry]) => [name, copy(entry)]))
  }
  return copy(message) as ChatMessage
}
