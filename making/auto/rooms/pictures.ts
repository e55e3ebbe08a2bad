import type { Picture } from '@/common/media'
import { unlessStopped } from '@/making/model'
import type { StepControl } from '@/making/runs'
import { findReferencePerson, topSceneFrames } from '@/making/script'
import type { AutoDeps } from '../deps'
import type { AutoVideoManifest } from '../records'
import type { RoomCast } from './normalise'

const MOST_PLACES = 3

/** What a reference film shows of its rooms, each second once; nothing without a film. */
export async function roomPictures(
  { brief, referenceStyle, storyboard, referenceItems }: AutoVideoManifest,
  { extractFrameAt }: Pick<AutoDeps, 'extractFrameAt'>,
  { throwIfStopped }: Pick<StepControl, 'throwIfStopped'>,
) {
  const story = referenceStyle?.story
  const path = brief.reference?.sourcePath
  if (!story || !path || !extractFrameAt) return { frames: [], peopleOf: async () => [] }

  async function frameAt(t: number): Promise<Picture | null> {
    throwIfStopped()
    const frame = await extractFrameAt!(path!, t).catch(unlessStopped(null))
    throwIfStopped()
    return frame?.base64 ? frame : null
  }

  const items = storyboard?.referenceItems ?? referenceItems ?? []
  const times = [
    ...story.candidateTimes,
    ...topSceneFrames(story, MOST_PLACES).map(({ t }) => t),
    ...items.flatMap(({ bestView }) => bestView ?? []),
  ]
  const seconds = new Map<number, number>()
  for (const t of times) if (!seconds.has(Math.round(t))) seconds.set(Math.round(t), t)
  const frames: Picture[] = []
  for (const t of seconds.values()) {
    const frame = await frameAt(t)
    if (frame) frames.push(frame)
  }
  return {
    frames,
    /** Who is seen where in the film. */
    async peopleOf(cast: readonly (RoomCast & { figure?: string })[]) {
      const seen: { id: string; name: string; frame: Picture }[] = []
      for (const { id, name, figure } of cast) {
        const person = findReferencePerson(story.people, figure) ?? findReferencePerson(story.people, name)
        const frame = person?.view && (await frameAt(person.view.t))
        if (frame) seen.push({ id, name, frame })
      }
      return seen
    },
  }
}
