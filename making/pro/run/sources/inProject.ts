/*
 * Swaps a run's target files for those that its existing project uses, matched by name and link
 * against the project's media. The state of an open editor goes before the stored one. Where
 * project, match or file on disk is lacking, the attached file stays, so the result keeps the
 * number and order of the targets.
 */
import { desktop } from '@/host/bridge'
import type { ProFile, ProRunTurn } from '@/making/runs'
import { editorOf, loadProjectState } from '@/making/world/projects'
import type { SourceUrls } from './urls'

/** The files that a project was cut from: a run may have loaded its links once more, with another sound. */
export async function filesInProject(
  { existingProject, proTargetFiles, uploadNames }: ProRunTurn,
  { targets: urls }: SourceUrls,
): Promise<readonly ProFile[]> {
  const path = existingProject?.projectPath
  if (!path || !urls.some(Boolean)) return proTargetFiles
  const state = editorOf(path)?.state() ?? (await loadProjectState(path).catch(() => null))?.state
  return Promise.all(
    proTargetFiles.map(async (file, index) => {
      const name = uploadNames[index] || file.name
      // The check for a filled sourceUrl keeps a medium without a link from matching a target that
      // has none either.
      const used = state?.media.find(
        (item) =>
          item.type === 'video' && item.name === name && item.sourceUrl && item.sourceUrl === urls[index],
      )?.originalPath
      if (!used || used === file.path) return file
      const facts = await desktop()
        .fs.stat(used)
        .catch(() => null)
      return facts?.success ? { ...file, path: used, size: facts.size } : file
    }),
  )
}
