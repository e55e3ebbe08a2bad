/*
 * Finds the objects that a reference film shows and settles what they really are. Sampled frames
 * are first described one by one, then a text model merges the notes, or the notes are grouped by
 * name where no merge comes back. Readings that sound doubtful are weighed again against the
 * frames that show them, and at the end a best moment is added where one matches. The notes per
 * frame and the frames themselves are kept side by side throughout, because the later steps look
 * things up in both.
 */
import { someOf } from '@/common/basics'
import type { FetchBytes } from '@/making/lookup'
import { unlessStopped } from '@/making/model'
import type { ReferenceItem, ReferenceStory } from '@/making/script'
import type { FootageServices, VisionServices } from '../../deps'
import type { AskJson } from '../../transport'
import { isDoubtful, judged } from './judge'
import { itemMergePrompt, type SeenThings } from './questions'
import { itemsIn, lookForThings, type SampledFrame } from './seen'
import { bestItemView } from './views'

export { isSuspectItem } from './judge'
export { referenceItemsText, whatItIsText } from './text'
export { itemSampleTimes } from './times'
export { bestItemView, faceShareAt, referenceItemNamed } from './views'

interface ItemsRequest {
  story?: ReferenceStory | null
  sourcePath?: string | null
  extractFrameAt?: FootageServices['extractFrameAt']
  ask?: VisionServices['ask'] | null
  askJson?: AskJson | null
  fetchBytes?: FetchBytes | null
  /** What the film is about. */
  context?: string
  onProgress?: (done: number, total: number) => void
  throwIfCancelled?: () => void
}

/** Models that see take only so many pictures at once. */
const MOST_PICTURES = 6

/** Things by their names, when no model has merged them. */
function grouped(seen: readonly SeenThings[]): ReferenceItem[] {
  const groups = new Map<string, ReferenceItem>()
  for (const { t, items } of seen)
    for (const item of items) {
      const key = item.name.toLowerCase()
      // Names are compared in lower case, and on equal confidence the earlier reading stays. Cup
      // at 1 s with 0.5, cup at 3 s with 0.9 and CUP at 5 s with 0.7 become one cup with 0.9 and
      // the views 1, 3 and 5.
      const known = groups.get(key)
      const views = [...new Set([...(known?.views ?? []), t])]
      groups.set(key, { ...(known && known.confidence >= item.confidence ? known : item), views })
    }
  return [...groups.values()]
}

function picturesOf({ views }: ReferenceItem, seen: readonly SeenThings[], frames: readonly SampledFrame[]) {
  // Views may come from a model and hit no sampled moment exactly, so the nearest frame stands in.
  // The first note is there to fall back on because the caller returns early when nothing was
  // seen.
  const times = views.length > 0 ? views : [seen[0]!.t]
  const nearest = times.map((time) =>
    frames.reduce((best, frame) => (Math.abs(frame.t - time) < Math.abs(best.t - time) ? frame : best)),
  )
  return someOf([...new Set(nearest)], MOST_PICTURES).map(({ base64 }) => base64)
}

/** Finds out which things a reference film shows, and what they really are. */
export async function identifyReferenceItems(request: ItemsRequest): Promise<ReferenceItem[]> {
  const { story, sourcePath, extractFrameAt, ask, askJson = null, fetchBytes = null, context = '' } = request
  const { throwIfCancelled } = request
  if (!story || !sourcePath || !extractFrameAt || !ask) return []
  const { seen, frames } = await lookForThings({
    ...request,
    story,
    sourcePath,
    extractFrameAt,
    ask,
    context,
  })
  if (seen.length === 0) return []
  // Without a text model the answer is undefined, which reads as an empty list and leads to the
  // grouping by name.
  const answer = await askJson?.(itemMergePrompt(seen, context)).catch(unlessStopped(null))
  const merged = itemsIn(answer)
  const items: ReferenceItem[] = []
  for (const first of merged.length > 0 ? merged : grouped(seen)) {
    throwIfCancelled?.()
    const item = isDoubtful(first)
      ? await judged(first, picturesOf(first, seen, frames), { ask, askJson, fetchBytes, context })
      : first
    // The judging may have renamed the thing while the notes still hold its old name, so both
    // names are searched for.
    const bestView = bestItemView({ name: item.name, firstName: first.name }, seen, story)
    items.push({ ...item, ...(bestView !== null && { bestView }) })
  }
  return items
}
