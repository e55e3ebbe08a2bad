/*
 * Holds the backend's projects that aren't imported yet, together with their progress, imports and
 * posters. A refresh asks the backend and the host side by side, leaves out what is imported or
 * deleted, publishes the rest and lets the posters follow in the background. Each refresh aborts
 * the one before it, so an older answer can't overwrite a newer one.
 */
import { inWords } from '@/common/reasons'
import { createStore } from '@/common/store'
import {
  DuzDashboardClientError,
  type DuzProject,
  isDuzConfigured,
  listProjects,
} from '@/making/editing-backend'
import { deletedDuzProjectIds } from '../tombstones'
import type { Known } from './placeholders'
import { firstPosters, makePosters } from './posters'

interface BackendProjects extends Known {
  /** Those without a folder here. */
  projects: readonly DuzProject[]
}

const MOST = 50

/** What the editing backend has made and nobody has imported yet. */
export const backendProjects = createStore<BackendProjects>({
  projects: [],
  progress: new Map(),
  imports: new Map(),
  posters: firstPosters,
})

const patch = (change: Partial<BackendProjects>) => backendProjects.set((now) => ({ ...now, ...change }))

/** Notes something of one project; null forgets it. */
export function note<Name extends 'progress' | 'imports'>(
  name: Name,
  id: string,
  value: (Known[Name] extends ReadonlyMap<string, infer Value> ? Value : never) | null,
) {
  // Copied before the change, so that whoever still holds the earlier state sees it unaltered.
  const next = new Map<string, unknown>(backendProjects.get()[name])
  if (value === null) next.delete(id)
  else next.set(id, value)
  patch({ [name]: next })
}

let listing = new AbortController()
export const stopListing = () => listing.abort()

/** Asks the backend anew. One that isn't there has nothing to show, which is no trouble. */
export async function refreshBackendProjects(): Promise<void> {
  const api = globalThis.desktopApi?.projectAPI
  if (!api || !isDuzConfigured()) return
  listing.abort()
  listing = new AbortController()
  // Kept in a constant of this run: the next refresh replaces the shared controller, and the
  // checks below must ask about their own.
  const { signal } = listing
  try {
    const [{ items }, { origins }] = await Promise.all([
      listProjects({ limit: MOST, signal }),
      api.listDuzOrigins(),
    ])
    // The host's call takes no signal, so a run that was aborted can still get here with both
    // answers.
    if (signal.aborted) return
    const hidden = new Set([...origins.map(({ duzProjectId }) => duzProjectId), ...deletedDuzProjectIds()])
    const projects = items.filter(({ id }) => !hidden.has(String(id)))
    patch({ projects })
    void makePosters(projects, signal, (posters) => patch({ posters }))
  } catch (error) {
    // Missing credentials and network errors stay silent, and the projects listed last remain in
    // the store.
    const isAbsent =
      error instanceof DuzDashboardClientError && (error.code === 'NO_CREDS' || error.isNetwork)
    if (!signal.aborted && !isAbsent) console.warn('[useAiProjectImport]', inWords(error))
  }
}
