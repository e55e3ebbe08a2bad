import type { ChatRunRecord, RunContinuePlan } from './types'

const notice = <Reason extends string>(reason: Reason) => ({ action: 'notice', reason }) as const

export function planRunContinue(record: ChatRunRecord | null): RunContinuePlan {
  if (!record) return notice('no_run')
  const { status, mode, autoRunId, pendingAuto, pendingPro, prompt, projectPath, conversation, isDeclined } =
    record
  if (status === 'running') return notice('still_running')
  if (pendingPro && !autoRunId) return { action: 'pro', ...pendingPro }
  if (pendingAuto?.autoRunId && mode === 'standard')
    return {
      action: 'auto',
      runId: pendingAuto.autoRunId,
      prompt: pendingAuto.prompt,
      projectPath: pendingAuto.projectPath ?? projectPath ?? null,
    }
  if (status === 'done' || (isDeclined && !autoRunId)) return notice('finished')
  if (mode === 'pro') return { action: 'pro', prompt, projectPath }
  if (mode === 'auto' || autoRunId) return { action: 'auto', runId: autoRunId, prompt, projectPath }
  return { action: 'standard', conversation, prompt }
}

/** Whether "weiter" would make the last film or cut, of which nothing lies in its project yet. */
export function isUnmade(record: ChatRunRecord | null): boolean {
  const plan = planRunContinue(record)
  if (!record || typeof record.summary?.appliedCount === 'number') return false
  if (plan.action !== 'auto') return plan.action === 'pro'
  // The assistant may have made another one since.
  return record.mode !== 'standard' || !record.autoRunId || plan.runId === record.autoRunId
}
