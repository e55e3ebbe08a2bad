import { fileNameOf } from '@/common/basics'
import type { GraphicClip } from '@/common/graphics'
import { desktop } from '@/host/bridge'

export type GraphicPlace = Pick<GraphicClip, 'graphicProjectId' | 'graphicProjectPath'>

/** Where the project of a clip's graphic lies now, which may have been moved or renamed; null when it is gone. */
export async function findGraphicProject({
  graphicProjectId: id,
  graphicProjectPath: path,
}: GraphicPlace): Promise<string | null> {
  if (path === null) return null
  const { projectAPI, fs } = desktop()
  const { projects } = await projectAPI.listAll()
  const own = projects.find((project) => (id ? project.id === id : project.path === path))
  if (own) return own.path
  // Another one may have taken its place since.
  const isTaken = projects.some((project) => project.path === path)
  if (!isTaken && (await fs.exists(`${path}/project.json`)).exists) return path
  // Older clips know the path alone.
  const alike = projects.filter(
    (project) => project.projectType === 'graphic' && fileNameOf(project.path) === fileNameOf(path),
  )
  return !id && alike.length === 1 ? alike[0]!.path : null
}
