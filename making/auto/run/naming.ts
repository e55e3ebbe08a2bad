import { isPromptName } from '@/common/names'
import type { RunControl, RunJob } from '@/making/runs'
import { world } from '@/making/world'

/** Names the project after its film, as long as nobody but the run has named it. */
export function createNaming(job: RunJob, { setProject }: Pick<RunControl, 'setProject'>) {
  let name = job.projectName
  let isNamedHere = job.autoNamed
  return async (title: string): Promise<void> => {
    if (!isNamedHere && !isPromptName(name, job.prompt)) return
    const project = { path: job.projectPath!, id: job.projectId, name }
    const given = await world.projects.retitle(project, title).catch(() => null)
    if (!given) return
    name = given
    isNamedHere = true
    setProject({ projectName: name })
  }
}
