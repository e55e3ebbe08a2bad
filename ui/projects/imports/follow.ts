import { endingAll } from '@/common/store'
import { deleteProject, isDuzConfigured } from '@/making/editing-backend'
import { serverChanges } from '@/making/model'
import { loadProjects } from '../list'
import { markDuzProjectDeleted, unmarkDuzProjectDeleted } from '../tombstones'
import { duzIdOf } from './placeholders'
import { followRenders } from './renders'
import { backendProjects, note, refreshBackendProjects, stopListing } from './store'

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
      const work = isOver ? null : { phase, received, total }
      note('imports', duzProjectId, work)
      if (phase !== 'done') return
      void loadProjects()
      // One that is here already changes nothing in the list.
      const isListed = backendProjects.get().projects.some(({ id }) => String(id) === duzProjectId)
      if (isListed) void refreshBackendProjects()
    }),
  )
}
