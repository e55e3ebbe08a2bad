import { endingAll } from '@/common/store'
import { deleteProject, getJob, isDuzConfigured } from '@/making/editing-backend'
import { serverChanges } from '@/making/model'
import { loadProjects } from '../list'
import { markDuzProjectDeleted, unmarkDuzProjectDeleted } from '../tombstones'
import { importDuzProject } from './import'
import { duzIdOf } from './placeholders'
import { backendProjects, note, refreshBackendProjects, stopListing } from './store'

const BETWEEN_MS = 2000
const MOST_MISSED = 15

let isFollowing = false

/** Renders that the backend works on; a finished one becomes a project at once. */
async function followRenders() {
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
    missed = jobs.some(({ job }) => job) ? 0 : missed + 1
    for (const { id, job } of jobs) if (typeof job?.progress === 'number') note('progress', id, job.progress)
    const ended = jobs.filter(({ job }) => job?.status === 'completed' || job?.status === 'failed')
    for (const { id, job } of ended) if (job!.status === 'completed') await importDuzProject(id)
    if (ended.length > 0) await refreshBackendProjects()
    await new Promise((resolve) => setTimeout(resolve, BETWEEN_MS))
  }
  isFollowing = false
}

/** Takes projects off the list that were never imported; the backend's own go when it is too late to undo. */
export function removePlaceholders(entryIds: readonly string[]) {
  const ids = entryIds.map(duzIdOf)
  for (const id of ids) markDuzProjectDeleted(id)
  if (ids.length > 0) void refreshBackendProjects()
  return {
    async finish() {
      for (const id of ids) await deleteProject(id).catch(() => {})
    },
    undo() {
      for (const id of ids) unmarkDuzProjectDeleted(id)
      if (ids.length > 0) void refreshBackendProjects()
    },
  }
}

/** Keeps the list in step with the backend and with imports that others start; answers what ends it. */
export function followBackendProjects(): () => void {
  const api = globalThis.desktopApi
  if (!api || !isDuzConfigured()) return () => {}
  void refreshBackendProjects()
  return endingAll(
    stopListing,
    backendProjects.subscribe(() => void followRenders()),
    serverChanges.subscribe(() => void refreshBackendProjects()),
    // It starts after the first window, and its projects with it.
    api.duzAPI.onStatusEvent(({ running }) => running && void refreshBackendProjects()),
    api.projectAPI.onMaterializeProgress(({ duzProjectId, phase, received, total }) => {
      const isOver = phase === 'done' || phase === 'error'
      note('imports', duzProjectId, isOver ? null : { phase, received, total })
      if (phase !== 'done') return
      void loadProjects()
      // One that is here already changes nothing in the list.
      const isListed = backendProjects.get().projects.some(({ id }) => String(id) === duzProjectId)
      if (isListed) void refreshBackendProjects()
    }),
  )
}
