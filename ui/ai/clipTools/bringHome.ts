import type { MediaKind } from '@/common/project'
import { addAIResultToMediaLibrary } from '@/making/generation'
import type { MadeByTool, ToolTask } from './MediaTool'
import { type ShownPart, withShownPart } from './source'
import { withSoundOf } from './withSoundOf'

interface Result {
  url: string
}
type Take = (result: Result) => Promise<boolean>

/**
 * Takes what was paid for into the media while the service has it; without room on the disk the next start fetches it
 * again.
 */
export async function bringHome(
  { project, signal, setPhase }: ToolTask,
  kind: MediaKind,
  name: string,
  work: (take: Take) => Promise<Result>,
): Promise<MadeByTool> {
  let kept: MadeByTool['kept']
  const { url } = await work(async (result) => {
    setPhase('Speichern')
    kept = await addAIResultToMediaLibrary(project, result.url, kind, name, signal)
    return !kept.url?.startsWith('blob:')
  })
  return { url, name, kept }
}

/** The same for a film that is made of what the clip shows: it begins where that does. */
export async function filmOfShown(
  task: ToolTask,
  name: string,
  work: (part: ShownPart, take: Take) => Promise<Result>,
): Promise<MadeByTool> {
  let begins = 0
  const made = await bringHome(task, 'video', name, (take) =>
    withShownPart(task.clip, task.media, (part) => {
      begins = part.from
      return work(part, take)
    }),
  )
  return { ...made, marker: { begins } }
}

/** The same by a service that leaves the sound out: in the media, the film has it all the same. */
export const changedFilm: typeof filmOfShown = (task, name, work) =>
  filmOfShown(task, name, (part, take) =>
    work(part, async ({ url }) => take({ url: await withSoundOf(url, { ...part, from: undefined }) })),
  )
