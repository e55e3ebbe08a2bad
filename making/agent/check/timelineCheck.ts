import { messageOf } from '@/common/basics'
import type { DryRun, DryRunStep } from '@/common/editing'
import type { EditorState } from '@/common/project'
import type { CheckView } from './editListClient'

/** Nobody could judge the changes. */
interface Unchecked {
  unchecked: true
  error: string
}

export type TimelineCheck = (
  state: EditorState,
  steps: readonly DryRunStep[],
  view?: CheckView,
) => Promise<DryRun | Unchecked>

/** Has changes judged before they are made. */
export const runTimelineCheck: TimelineCheck = async (state, steps, view) => {
  let reason = 'no answer'
  try {
    const { simulateOps } = await import('./editListClient')
    const answer = await simulateOps(state, steps, view, undefined, (failure) => {
      reason = failure
    })
    if (answer) return answer
  } catch (error) {
    reason = messageOf(error)
  }
  return { unchecked: true, error: `timeline checker unavailable: ${reason}` }
}
