import { inWords } from '@/common/reasons'
import { createStore } from '@/common/store'
import {
  DuzDashboardClientError,
  type DuzProject,
  deleteProject,
  getJob,
  isDuzConfigured,
  listProjects,
} from '@/making/editing-backend'
import { serverChanges } from '@/making/model'
import { globalToast } from '@/ui/shell/toast'
import { loadProjects } from '../list'
import { deletedDuzProjectIds, markDuzProjectDeleted, unmarkDuzProjectDeleted } from '../tombstones'
import { duzIdOf, type Known, placeholderOf } from './placeholders'
import { firstPosters, makePosters } from './posters'

interface BackendProjects extends Known {
  /** Those without a folder here. */
  projects: readonly DuzProject[]
}

const MOST = 50
const BETWEEN_MS = 2000
const MOST_MISSED = 15

/** What the editing backend has made and nobody has imported yet. */
export const backendProjects = createStore<BackendProjects>({
  projects: [],
  progress: new Map(),
  imports: new Map(),
  posters: firstPosters,
})

const patch = (change: Partial<BackendProjects>) => backendProjects.set((now) => ({ ...now, ...change }))
const changed = <T>(map: ReadonlyMap<string, T>, id: string, value: T | null) => {
  const next = new Map(map)
  if (value === null) next.delete(id)
  else next.set(id, value)
  return next
}

export const placeholdersOf = (known: BackendProjects) =>
  known.projects.map((project) => placeholderOf(project, known))

let listing = new AbortController()

/** Asks the backend anew. One that isn't there has nothing to show, which is no trouble. */
export async function refreshBackendProjects(): Promise<void> {
  const api = globalThis.desktopApi?.projectAPI
  if (!api || !isDuzConfigured()) return
  listing.abort()
  listing = new AbortController()
  const { signal } = listing
  try {
    const [{ items }, { origins }] = await Promise.all([
      listProjects({ limit: MOST, signal }),
      api.listDuzOrigins(),
    ])
    if (signal.aborted) return
    const hidden = new Set([...origins.map(({ duzProjectId }) => duzProjectId), ...deletedDuzProjectIds()])
    const projects = items.filter(({ id }) => !hidden.has(String(id)))
    patch({ projects })
    followRenders()
    void makePosters(projects, signal, (posters) => patch({ posters }))
  } catch (error) {
    const isAbsent =
      error instanceof DuzDashboardClientError && (error.code === 'NO_CREDS' || error.isNetwork)
    if (!signal.aborted && !isAbsent) console.warn('[useAiProjectImport]', inWords(error))
  }
}

export async function importDuzProject(duzProjectId: string, { silent = false } = {}) {
  const setImport = (work: { phase: string } | null) =>
    patch({ imports: changed(backendProjects.get().imports, duzProjectId, work) })
  setImport({ phase: 'resolving' })
  try {
    const answer = await globalThis.desktopApi!.projectAPI.materializeDuz({ duzProjectId })
    if (!answer.success) throw new Error(answer.error || 'Unbekannter Fehler')
    if (!silent && !answer.alreadyExisted) globalToast.success('KI-Projekt importiert')
    if (!silent && answer.warnings[0]) globalToast.warning(answer.warnings[0])
    return answer
  } catch (error) {
    if (!silent) globalToast.error(`Import fehlgeschlagen: ${inWords(error)}`)
    return null
  } finally {
    setImport(null)
  }
}

/** One after the other: they are large. */
export async function importAllDuzProjects(): Promise<void> {
  const due = backendProjects.get().projects.filter(({ status }) => status === 'ready')
  let done = 0
  for (const [at, { id }] of due.entries()) {
    if (await importDuzProject(String(id), { silent: true })) done++
    globalToast.info(`KI-Projekte importiert: ${at + 1}/${due.length}`, 2000)
  }
  if (done === due.length) globalToast.success(`${done} KI-Projekt(e) importiert`)
  else globalToast.warning(`${done} von ${due.length} KI-Projekten importiert`)
}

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
    for (const { id, job } of jobs)
      if (typeof job?.progress === 'number')
        patch({ progress: changed(backendProjects.get().progress, id, job.progress) })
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
  const stops = [
    serverChanges.subscribe(() => void refreshBackendProjects()),
    // It starts after the first window, and its projects with it.
    api.duzAPI.onStatusEvent(({ running }) => running && void refreshBackendProjects()),
    api.projectAPI.onMaterializeProgress(({ duzProjectId, phase, received, total }) => {
      const isOver = phase === 'done' || phase === 'error'
      const work = isOver ? null : { phase, received, total }
      patch({ imports: changed(backendProjects.get().imports, duzProjectId, work) })
      if (phase !== 'done') return
      void loadProjects()
      // One that is here already changes nothing in the list.
      const isListed = backendProjects.get().projects.some(({ id }) => String(id) === duzProjectId)
      if (isListed) void refreshBackendProjects()
    }),
  ]
  return () => {
    listing.abort()
    for (const stop of stops) stop()
  }
}
