import { isRecord, listIn, recordIn } from '@/common/basics'
import { type Asking, secondOpinion } from '../opinion'
import { hasStrongMotionVerb } from '../words/motion'

const SYSTEM =
  'You judge whether a viewer of a short clip sees something happen. You do not rewrite; you only judge.\nOutput JSON only.'

const actionsIn = (answer: unknown): string[] =>
  listIn(recordIn(answer).shots).flatMap((shot) =>
    isRecord(shot) && typeof shot.subject_action === 'string' ? [shot.subject_action.trim()] : [],
  )

/** Which of the actions move although no list has their verb as a strong one: no list is long enough for a good writer. */
export async function askWhatMoves(
  answer: unknown,
  { language, ...asking }: Asking & { language: string },
): Promise<ReadonlySet<string>> {
  const unknown = actionsIn(answer).filter((action) => action && !hasStrongMotionVerb(action, language))
  if (unknown.length === 0) return new Set()
  const asked = {
    system: SYSTEM,
    user: [
      'THE ACTIONS:',
      ...unknown.map((action, index) => `${index + 1}. ${action}`),
      '',
      'Which of them show nothing that happens: somebody only stands, sits, looks, feels, thinks or is something, or only stirs (shifts, sways, tilts the head, breathes)? Work done by hands, a touch, a blow, anything that changes what is seen, does happen.',
      'Return { "still": [ number ] } with the numbers of those in which nothing happens; an empty list when there are none.',
    ].join('\n'),
  }
  const { still } = await secondOpinion(asking, asked, 'nobody judged what moves')
  // A picture is not refused for a word that nobody knows.
  return new Set(
    unknown.filter(
      (_, index) =>
        !listIn(still)
          .map(Number)
          .includes(index + 1),
    ),
  )
}
