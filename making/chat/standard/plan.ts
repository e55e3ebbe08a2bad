import { messageOf } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import { type AgentPlan, applyPlan } from '@/making/agent'
import { applyActionsToProjectOnDisk, type ProjectApi } from '@/making/world/projects'

/** Applies a plan that the user accepted to a project that no editor has open. */
export async function applyPlanOnDisk(
  plan: AgentPlan,
  projectPath: string,
  api?: ProjectApi,
): Promise<ReturnType<typeof applyPlan>> {
  let answer: ReturnType<typeof applyPlan> | undefined
  try {
    await applyActionsToProjectOnDisk({
      projectPath,
      api,
      by: 'assistant',
      label: 'KI-Bearbeitung',
      actions(state) {
        const wanted: EditorAction[] = []
        answer = applyPlan(plan, { state: () => state, apply: (actions) => void wanted.push(...actions) })
        return answer.ok ? wanted : null
      },
    })
    return answer!
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}
