import { inTime } from '@/common/async'
import { messageOf } from '@/common/basics'
import { createOffer } from '@/common/store'
import type { ChatModeId } from '../modes'
import type { ProAttachments } from './attachments'

export interface NewProjectRunResult {
  ok: boolean
  chatId?: string
  projectName?: string
  error?: string
}

export interface NewProjectRun {
  prompt: string
  /** "pro" without one. */
  mode?: ChatModeId
  name?: string
  clips?: ProAttachments
  projectType?: 'graphic'
  resolution?: { width: number; height: number }
  /** Whoever asks works without an editor: none is to open for this either. */
  noOpen?: boolean
}

const ANSWER_WITHIN_MS = 60_000

/** The home page begins such runs, as long as it is there. */
const starter = createOffer<(run: NewProjectRun) => Promise<NewProjectRunResult | undefined>>()
export const answerNewProjectRuns = starter.offer

/** Has the home page make a project of its own, with a run in it. */
export async function requestNewProjectRun(
  run: NewProjectRun,
  withinMs = ANSWER_WITHIN_MS,
): Promise<NewProjectRunResult> {
  const late = () => ({ ok: false, error: 'no answer from the project manager' })
  const started = starter.get()?.(run)
  if (!started) return late()
  return inTime(started, withinMs, late).then(
    (result) => result ?? { ok: false, error: 'no result' },
    (error) => ({ ok: false, error: messageOf(error) }),
  )
}
