import type { MediaKind } from '@/common/project'
import { addAIResultToMediaLibrary } from '@/making/generation'
import type { MadeByTool, ToolTask } from './MediaTool'

interface Result {
  url: string
}

/**
 * Takes what was paid for into the media while the service has it; without room on the disk the next start fetches it
 * again.
 */
export async function bringHome(
  { project, signal, setPhase }: ToolTask,
  kind: MediaKind,
  name: string,
  work: (take: (result: Result) => Promise<boolean>) => Promise<Result>,
): Promise<MadeByTool> {
  let kept: MadeByTool['kept']
  const { url } = await work(async (result) => {
    setPhase('Speichern')
    kept = await addAIResultToMediaLibrary(project, result.url, kind, name, signal)
    return !kept.url?.startsWith('blob:')
  })
  return { url, name, kept }
}
