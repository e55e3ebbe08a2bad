import { inTime } from '@/common/async'
import { messageOf } from '@/common/basics'
import type { ChatModeId } from '../modes'
import type { ProAttachments } from './attachments'

/** Asks the home page for a project of its own, with a run in it. */
const START_RUN_IN_NEW_PROJECT_EVENT = 'zq:start-run-in-new-project'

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

declare global {
  interface WindowEventMap {
    [START_RUN_IN_NEW_PROJECT_EVENT]: CustomEvent<
      NewProjectRun & { respond: (result: NewProjectRunResult) => void }
    >
  }
}

const ANSWER_WITHIN_MS = 60_000

export function requestNewProjectRun(run: NewProjectRun, withinMs = ANSWER_WITHIN_MS) {
  const answer = new Promise<NewProjectRunResult>((respond) => {
    dispatchEvent(new CustomEvent(START_RUN_IN_NEW_PROJECT_EVENT, { detail: { ...run, respond } }))
  })
  return inTime(answer, withinMs, () => ({ ok: false, error: 'no answer from the project manager' }))
}

/** Answers such requests until it is ended. */
export function answerNewProjectRuns(
  start: (run: NewProjectRun) => Promise<NewProjectRunResult | undefined>,
): () => void {
  const listener = ({ detail: { respond, ...run } }: WindowEventMap[typeof START_RUN_IN_NEW_PROJECT_EVENT]) =>
    void start(run).then(
      (result) => respond(result ?? { ok: false, error: 'no result' }),
      (error) => respond({ ok: false, error: messageOf(error) }),
    )
  addEventListener(START_RUN_IN_NEW_PROJECT_EVENT, listener)
  return () => removeEventListener(START_RUN_IN_NEW_PROJECT_EVENT, listener)
}
