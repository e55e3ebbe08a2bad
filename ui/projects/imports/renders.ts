/*
 * Polls the render jobs of processing projects until there are none or too many rounds in a row
 * bring no answer. Each round takes the projects from the store anew, notes progress, imports what
 * is completed and then refreshes the list.
 */
import { getJob } from '@/making/editing-backend'
import { importDuzProject } from './import'
import { backendProjects, note, refreshBackendProjects } from './store'

const BETWEEN_MS = 2000
const MOST_MISSED = 15

let isFollowing = false

/** Renders that the backend works on; a finished one becomes a project at once. */
export async function followRenders() {
  // The loop itself changes the store through its notes. A caller that starts it on each change of
  // the store would otherwise add a loop every time.
  if (isFollowing) return
  isFollowing = true
  let missed = 0
  // A backend that has gone tells when it is back.
  while (missed < MOST_MISSED) {
    const working = backendProjects
      .get()
      .projects.filter(({ status, latest_render_job_id }) => status === 'processing' && latest_render_job_id)
    if (working.length === 0) break
    const jobs = await Promise.all(
      working.map(async ({ id, latest_render_job_id }) => ({
        id: String(id),
        job: await getJob(latest_render_job_id!).catch(() => null),
      })),
    )
    // One answer among several jobs resets the count; 15 silent rounds mean at least 30 seconds of
    // pauses.
    missed = jobs.some(({ job }) => job) ? 0 : missed + 1
    for (const { id, job } of jobs) if (typeof job?.progress === 'number') note('progress', id, job.progress)
    const ended = jobs.filter(({ job }) => job?.status === 'completed' || job?.status === 'failed')
    for (const { id, job } of ended) if (job!.status === 'completed') await importDuzProject(id)
    if (ended.length > 0) await refreshBackendProjects()
    await new Promise((resolve) => setTimeout(resolve, BETWEEN_MS))
  }
  isFollowing = false
}
