/*
 * Renames a project through the host and announces it with a window event. The wished name is
 * tidied and made unique among the other projects first, so the name in the answer can differ from
 * the one asked for. A refused or skipped rename sends no event.
 */
import { namesFromListing, uniqueProjectName } from '@/common/names'
import type { ProjectRenamed } from '../companions'

export const PROJECT_RENAMED_EVENT = 'zq:project-renamed'

/**
 * Gives listeners the type of the event's detail; the key has to match the constant's text.
 */
declare global {
  interface WindowEventMap {
    'zq:project-renamed': CustomEvent<ProjectRenamed>
  }
}

interface RenameRequest {
  projectPath?: string | null
  name: string
  projectId?: string | null
  /** Renames only while the project still has this name: one that the user typed meanwhile stays. */
  ifName?: string
}

export type RenameAnswer =
  { success: true; name: string; skipped?: true } | { success: false; error?: string }

export async function renameProject(request: RenameRequest): Promise<RenameAnswer> {
  const { projectPath, projectId, ifName } = request
  const wished = request.name.replace(/\s+/g, ' ').trim()
  if (!projectPath || !wished) return { success: false }
  const api = globalThis.desktopApi?.projectAPI
  if (!api?.setName) {
    console.warn('[projectRename] app restart needed: project:setName missing')
    return { success: false, error: 'restart needed' }
  }
  const listing = await api.listAll().catch(() => null)
  // The project itself is left out, or its own name would count as taken. Without a listing no
  // name counts as taken and the rename still goes on.
  const others = listing?.success ? listing.projects.filter(({ path }) => path !== projectPath) : []
  const name = uniqueProjectName(wished, namesFromListing({ projects: others }))
  // The host compares ifName, as the name may have changed since the listing was read.
  const answer = await api.setName(projectPath, name, ifName === undefined ? undefined : { ifName })
  if (!answer.success) return answer
  if (answer.skipped) return { success: true, skipped: true, name: answer.name }
  const renamed = { projectId: projectId ?? answer.projectId, projectPath, name }
  dispatchEvent(new CustomEvent(PROJECT_RENAMED_EVENT, { detail: renamed }))
  return { success: true, name }
}
