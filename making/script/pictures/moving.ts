import { isRecord, listIn, recordIn } from '@/common/basics'
import { type Asking, secondOpinion } from '../opinion'
import { hasStrongMotionVerb } from '../words/motion'

const SYSTEM =
  'You judge whether a viewer of a short clip sees something happen. You do not rewrite; you only judge.\nOutput JSON only.'

const actionsIn = (answer: unknown): string[] =>
  listIn(recordIn(answer).shots).flatMap((shot) =>
    isRecord(shot) && typeof shot.subject_action === 'string' ? shot.subject_action.trim() || [] : [],
  )

/** The actions in which nothing happens that a camera sees; none where nobody judges. */
export async function askWhatIsStill(
  answer: unknown,
  { language, ...asking }: Asking & { language: string },
): Promise<ReadonlySet<string>> {
  const actions = actionsIn(answer).filter((action) => !hasStrongMotionVerb(action, language))
  if (actions.length === 0) return new Set()
  const asked = {
    system: SYSTEM,
    user: [
      'THE ACTIONS:',
      ...actions.map((action, index) => `${index + 1}. ${action}`),
      '',
      'Which of them show nothing that happens? Somebody only stands, sits, looks, feels, thinks or is something, or only stirs (shifts, sways, tilts the head, breathes); or what acts is nothing that a camera films: a sound, a signal, an idea. Work done by hands, a touch, a blow, anything that changes what is seen, does happen.',
      'Return { "still": [ number ] } with the numbers of those in which nothing happens; an empty list when there are none.',
    ].join('\n'),
  }
  const { still } = await secondOpinion(asking, asked, 'nobody judged what moves')
  return new Set(listIn(still).flatMap((number) => actions[Number(number) - 1] ?? []))
}
