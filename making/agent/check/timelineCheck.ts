import { messageOf } from '@/common/basics'
import type { DryRun, DryRunStep } from '@/common/editing'
import type { EditorState } from '@/common/project'
import { world } from '@/making/world'
import { editListPayload } from './payload'

/** Nobody could judge the changes. */
interface Unchecked {
  unchecked: true
  error: string
}

export type TimelineCheck = (state: EditorState, steps: readonly DryRunStep[]) => Promise<DryRun | Unchecked>

const ANSWER_WITHIN_MS = 120_000

async function ask(state: EditorState, ops: readonly DryRunStep[]): Promise<DryRun> {
  const token = world.account.token()
  if (!token) throw new Error('not signed in')
  const { editMode = 'overwrite', soloEditClipId = null, compositions } = state
  const timeline = editListPayload(state)
  const response = await fetch(`${await world.account.address()}/v1/edl/simulate`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
    credentials: 'include',
    body: JSON.stringify({ timeline, ops, ui: { editMode, soloEditClipId }, compositions }),
    signal: AbortSignal.timeout(ANSWER_WITHIN_MS),
  })
  if (!response.ok) throw new Error(`HTTP ${response.status} ${(await response.text()).slice(0, 300)}`.trim())
  return response.json()
}

/** Has changes judged by the account's service before they are made. */
export const runTimelineCheck: TimelineCheck = async (state, steps) => {
  try {
    return await ask(state, steps)
  } catch (error) {
    const reason = messageOf(error)
    console.warn(`[edlClient] /v1/edl/simulate failed: ${reason}`)
    return { unchecked: true, error: `timeline checker unavailable: ${reason}` }
  }
}
