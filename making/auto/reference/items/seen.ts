/*
 * Looks at frames from the whole film and turns what a model says of them into lists of things.
 * Frames are taken one after another: cut, shown to the model, read, and noted if anything was
 * found. Answers are read leniently, with defaults for what is missing, while a model that stays
 * silent several times in a row ends the search with an error.
 */
import { isNumber, isRecord, textIn } from '@/common/basics'
import { extractModelJson, unlessStopped } from '@/making/model'
import { ITEM_ROLES, type ReferenceItem, type ReferenceStory } from '@/making/script'
import type { FootageServices, VisionServices } from '../../deps'
import { itemsQuestion, type SeenThings } from './questions'
import { itemSampleTimes } from './times'

export interface SampledFrame {
  t: number
  base64: string
}

interface LookingRequest {
  story: ReferenceStory
  sourcePath: string
  extractFrameAt: FootageServices['extractFrameAt']
  ask: VisionServices['ask']
  context: string
  onProgress?: (done: number, total: number) => void
  throwIfCancelled?: () => void
}

/**
 * Matches without regard to case; undefined lets the caller choose its own default.
 */
export const roleIn = (value: unknown): ReferenceItem['role'] | undefined =>
  ITEM_ROLES.find((role) => role === textIn(value).toLowerCase())

/** A thing as a model describes it; null for one without a name. */
function itemFrom(value: unknown): ReferenceItem | null {
  // The name is the one thing that cannot be missing, since grouping and matching go by it. A
  // missing confidence becomes 0, which later makes the thing doubtful.
  if (!isRecord(value) || !textIn(value.name)) return null
  const { views, confidence } = value
  return {
    name: textIn(value.name),
    what: textIn(value.what),
    role: roleIn(value.role) ?? 'other',
    where: textIn(value.where),
    usedBy: textIn(value.usedBy),
    look: textIn(value.look),
    views: Array.isArray(views) ? views.filter(Number.isFinite) : [],
    confidence: isNumber(confidence) ? confidence : 0,
    touchesPerson: value.touchesPerson === true,
  }
}

export const itemsIn = (answer: unknown): ReferenceItem[] =>
  isRecord(answer) && Array.isArray(answer.items) ? answer.items.flatMap((item) => itemFrom(item) ?? []) : []

/** What a model that sees answers: null for nothing of use, undefined when nobody answered. */
export async function askAboutPictures(
  ask: VisionServices['ask'],
  images: string[],
  question: string,
): Promise<unknown> {
  const asked = ask({ images, question, deep: true, label: 'reference-items' })
  const answer = await asked.catch(unlessStopped(null))
  // Undefined tells a silent model from one that answered uselessly, and the patience of the
  // search rests on that difference.
  return answer?.ok ? extractModelJson(answer.answer) : undefined
}

/** So many silent answers in a row, and nobody is asked any more. */
const PATIENCE = 3

/** Looks at pictures from all of the film, and notes the things in each. */
export async function lookForThings(
  request: LookingRequest,
): Promise<{ seen: SeenThings[]; frames: SampledFrame[] }> {
  const { story, sourcePath, extractFrameAt, ask, context, onProgress, throwIfCancelled } = request
  const times = itemSampleTimes(story)
  const seen: SeenThings[] = []
  const frames: SampledFrame[] = []
  let silent = 0
  onProgress?.(0, times.length)
  for (const [index, t] of times.entries()) {
    throwIfCancelled?.()
    const picture = await extractFrameAt(sourcePath, t).catch(unlessStopped(null))
    if (picture?.base64) {
      // The frame is kept before the model is asked, so each noted moment has its picture.
      frames.push({ t, base64: picture.base64 })
      const answer = await askAboutPictures(ask, [picture.base64], itemsQuestion(context))
      // An answer sets the count back even if it names nothing. A frame that could not be cut
      // leaves the count as it was.
      silent = answer === undefined ? silent + 1 : 0
      if (silent === PATIENCE) throw new Error('Das Modell, das Bilder ansieht, antwortet nicht.')
      const items = itemsIn(answer)
      if (items.length > 0) seen.push({ t, items })
    }
    onProgress?.(index + 1, times.length)
  }
  return { seen, frames }
}
