import { messageOf } from '@/common/basics'
import { type AgentPlan, applyPlan } from '@/making/agent'
import { followProject, type ProjectApi } from '@/making/world/projects'

export async function applyPlanOnDisk(plan: AgentPlan, projectPath: string, api?: ProjectApi) {
  try {
    const project = await followProject(projectPath, { api, graceMs: () => 0 })
    try {
      const answer = await applyPlan(plan, project)
      if (answer.ok) await project.commit()
      return answer
    } finally {
      project.end()
    }
  } catch (error) {
    return { ok: false, stale: false, error: messageOf(error) } as const
  }
}
