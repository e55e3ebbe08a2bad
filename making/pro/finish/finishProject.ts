import { type RunProject, runProject } from '@/making/pro/plan/project'
import { type Finished, type Finishing, finishingPasses } from './passes'
import { writeThumbnail } from './thumbnail'

interface Order extends Omit<Finishing, 'project'> {
  projectPath: string
  projectName?: string | null
  runId: string
  thumbnailRequest?: { file?: string } | null
}

/** Finishes and renders a film that was left for later, as it stands by now. */
export async function finishProject({
  projectPath,
  projectName = null,
  runId,
  thumbnailRequest,
  ...work
}: Order): Promise<
  Finished & Pick<RunProject, 'changes' | 'steps'> & { thumbnail: { path: string } | null }
> {
  const project = runProject({ projectPath, projectName, projectId: null }, runId)
  const finished = await finishingPasses({ project, ...work })
  const { video, unapplied } = finished
  const thumbnail =
    thumbnailRequest && video ? await writeThumbnail(video, thumbnailRequest.file, unapplied) : null
  const { changes, steps } = project
  return { ...finished, thumbnail, changes, steps }
}
