import { analysesForWave, type Directed } from '../director'
import { snapshotProject } from './snapshot'
import type { ProBuiltCut, ProWaveInput } from './types'

/** What no further request of a run says again. */
export const ANSWERED = {
  replay: null,
  laying: null,
  hasFreshAnalyses: false,
  uploadsForGoneParent: null,
  resendVideos: false,
  sendProjectState: false,
  answers: null,
} as const satisfies Partial<ProWaveInput>

/** The next cut goes on from the one that stands in the project. */
export async function nextWaveInput(
  input: ProWaveInput,
  { move, results }: Pick<Directed, 'move' | 'results'>,
  { captionRequest, projectPath, projectId, projectName }: ProBuiltCut,
): Promise<ProWaveInput> {
  const existingProject = { projectPath, projectId, projectName, fresh: false }
  return {
    ...input,
    ...ANSWERED,
    captionRequestFallback: captionRequest ?? input.captionRequestFallback,
    text: move.prompt || input.text,
    analyses: await analysesForWave(results, move.use),
    existingProject,
    plannedFor: await snapshotProject(existingProject),
    parentRequestId: null,
  }
}
