/*
 * Asks a vision model whether a pictured person is one of those already known, and turns the
 * picture number it answers into that person's label. Whoever has no frame is left out, and
 * without a model, a candidate frame or a known frame nothing is asked.
 */
import { unlessStopped } from '@/making/model'
import type { VisionServices } from '../deps'

interface Pictured {
  label: string
  /** Base64; nothing when it could not be cut. */
  frame: string | null
}

/** Which of the known people somebody is, by their pictures; null for somebody new. */
export async function findSamePerson(
  candidate: Pictured,
  known: readonly Pictured[],
  ask?: VisionServices['ask'] | null,
): Promise<string | null> {
  const shown = known.filter(({ frame }) => frame)
  if (!ask || !candidate.frame || shown.length === 0) return null
  // The candidate is picture 1, so shown[0] is picture 2; two shown people make last 3.
  const last = shown.length + 1
  const question = [
    `Picture 1 shows one person of a film. Pictures 2-${last} show other people of the same film.`,
    'Is the person in picture 1 the SAME person as the one in one of the other pictures: the same face, hair and clothes, perhaps from another angle, further away or partly turned away?',
    'Answer as strict JSON only: {"same": picture number, or 0 if nobody}',
  ].join('\n')
  const images = [candidate.frame, ...shown.map(({ frame }) => frame!)]
  const answer = await ask({ images, question, label: 'Besetzung', deep: true }).catch(unlessStopped(null))
  // Answer 3 gives shown[1]. A 0, a missing number or one past the end finds no entry and ends as
  // null.
  const picture = Number(/"same"\s*:\s*"?(\d+)/.exec(answer?.answer ?? '')?.[1] ?? 0)
  return shown[picture - 2]?.label ?? null
}
