import { desktop } from '@/host/bridge'
import type { ProFile, ProRunTurn } from '@/making/runs'
import { editorOf, loadProjectState } from '@/making/world/projects'

export interface SourceUrls {
  reference: string | null
  targets: readonly (string | null)[]
}

/** The links that the videos came from, also where only the store of loaded links remembers them. */
export async function resolveSourceUrls(turn: ProRunTurn): Promise<SourceUrls> {
  const { proRefFile, proTargetFiles, sourceUrls } = turn
  const linkOf = async (known: string | null | undefined, file: ProFile | null) => {
    if (known || !file) return known ?? null
    const answer = await globalThis.desktopApi?.link.urlForPath(file.path).catch(() => null)
    return answer?.success ? answer.url : null
  }
  return {
    reference: await linkOf(sourceUrls?.reference, proRefFile),
    targets: await Promise.all(proTargetFiles.map((file, index) => linkOf(sourceUrls?.targets[index], file))),
  }
}

/** The files that a project was cut from: a run may have loaded its links once more, with another sound. */
export async function filesInProject(
  { existingProject, proTargetFiles, uploadNames }: ProRunTurn,
  { targets: urls }: SourceUrls,
): Promise<readonly ProFile[]> {
  const path = existingProject?.projectPath
  if (!path || !urls.some(Boolean)) return proTargetFiles
  const { fs } = desktop()
  const state = editorOf(path)?.state() ?? (await loadProjectState(path).catch(() => null))?.state
  return Promise.all(
    proTargetFiles.map(async (file, index) => {
      const name = uploadNames[index] || file.name
      const used = state?.media.find(
        (item) =>
          item.type === 'video' && item.name === name && item.sourceUrl && item.sourceUrl === urls[index],
      )?.originalPath
      if (!used || used === file.path) return file
      const facts = await fs.stat(used).catch(() => null)
      return facts?.success ? { ...file, path: used, size: facts.size } : file
    }),
  )
}

/** The videos of a run that is taken up again; null when one of them has gone. */
export async function followUpFilesOnDisk(
  turn: ProRunTurn,
): Promise<{ reference: ProFile; targets: ProFile[] } | null> {
  const { proRefFile, proTargetFiles, uploadNames } = turn
  if (!proRefFile || proTargetFiles.length === 0) return null
  const { fs } = desktop()
  const there = async (file: ProFile, name = file.name): Promise<ProFile | null> => {
    const facts = await fs.stat(file.path).catch(() => null)
    return facts?.success && facts.isFile !== false ? { name, path: file.path, size: facts.size } : null
  }
  const [reference, ...targets] = await Promise.all([
    there(proRefFile),
    ...proTargetFiles.map((file, index) => there(file, uploadNames[index] || file.name)),
  ])
  return reference && targets.every((file) => file !== null)
    ? { reference, targets: targets as ProFile[] }
    : null
}
