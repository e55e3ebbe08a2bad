import type { ChatMessage } from '@/making/chat/messages'
import type { RunJob } from './types'

export function jobFieldsOf(message: ChatMessage, job: RunJob): Partial<RunJob> | null {
  if (message.role === 'run_step')
    return job.kind === 'standard' && message.status === 'running'
      ? { label: message.label ?? '', stepStartedAt: message.startedAt }
      : null
  if (message.role !== 'auto_step') return null
  const { phase = null, label = '', done = 0, total = 0, startedAt, status } = message
  const isReview = phase?.startsWith('review')
  const waits = !isReview && status === 'waiting'
  const goesOn = !isReview && status === 'running' && job.status === 'awaiting-editor'
  return {
    phase,
    label,
    done,
    total,
    stepStartedAt: startedAt,
    ...(waits && { status: 'awaiting-editor' }),
    ...(goesOn && { status: 'running' }),
  }
}
