import { messageOf } from '@/common/basics'
import type { ProjectDetails } from '@/common/details'
import { loadProjectDetails } from '@/making/world/details'
import type { AutoBrief } from '../brief'
import type { AutoDeps } from '../deps'

/** The facts of the folder whose world the film lives in; the film can do without. */
export async function readDetails(
  folder: AutoBrief['projectFolder'],
  { tell }: Pick<AutoDeps, 'tell'>,
): Promise<ProjectDetails | null> {
  if (!folder?.path) return null
  try {
    return await loadProjectDetails(folder)
  } catch (error) {
    const message =
      `Projekt-Details von „${folder.name}“ nicht lesbar — das Video entsteht ohne sie. ${messageOf(error)}`.trim()
    tell({ phase: 'warning', message })
    return null
  }
}

/** How the films of the folder are cut, where that was measured. */
export const rhythmOf = (details: ProjectDetails | null): AutoBrief['referenceRhythm'] =>
  (details?.cameraAndEditing?.measured as AutoBrief['referenceRhythm']) ?? null
