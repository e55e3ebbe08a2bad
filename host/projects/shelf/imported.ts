import { tellHost } from '@/host/ground'
import { readOrigin } from '../backend/origins'
import { projectsWithin } from './contents'

/** The editing backend's ids of a project, or of all in a folder, that are about to be removed. */
export async function originsWithin(path: string): Promise<string[]> {
  const origins = await Promise.all((await projectsWithin(path)).map(readOrigin))
  return origins.flatMap((origin) => (origin ? [String(origin.duz_project_id)] : []))
}

export function tellGone(duzProjectIds: readonly string[]) {
  for (const duzProjectId of duzProjectIds) tellHost('importedProjectGone', { duzProjectId })
}
