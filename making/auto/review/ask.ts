import type { ReviewAnswer, ReviewCard } from '@/making/chat/messages'
import { cancelError } from '@/making/model'
import type { StepControl } from '@/making/runs'
import type { AutoDeps } from '../deps'
import { factsOf } from '../facts'
import type { AutoVideoManifest } from '../records'
import { releaseEngines } from '../room'

type ReviewStage = 'sheets' | 'script'

interface Shown extends Required<Pick<ReviewCard, 'title' | 'intro' | 'items'>> {
  stage: ReviewStage
}

/** Only films with drawn pictures are shown before they are made, and each stage until it is released. */
export const isToReview = (
  run: AutoVideoManifest,
  { awaitReview }: Pick<AutoDeps, 'awaitReview'>,
  stage: ReviewStage,
): boolean =>
  Boolean(awaitReview && run.storyboard) &&
  !factsOf(run).isSimple &&
  factsOf(run).startImages &&
  !run.approved?.[stage]

/** Shows what is planned and waits for the user; others have the lane and the card meanwhile. */
export async function askForReview(
  shown: Shown,
  deps: AutoDeps,
  ctl: StepControl<AutoVideoManifest>,
): Promise<{ answer: ReviewAnswer; isReleased: boolean }> {
  const { stage } = shown
  deps.tell({ phase: 'review', stage, status: 'waiting' })
  // From here on the script has the length that the user lets it have.
  await ctl.keep({ isFitted: true })
  await releaseEngines(deps, ctl)
  const earlier = ctl.state().reviews ?? []
  const round = 1 + earlier.filter((review) => review.stage === stage).length
  const answer = await ctl.waitForUser(() => deps.awaitReview!({ ...shown, round }))
  if (!answer) throw cancelError()
  const { approved, flags } = answer
  const isReleased = approved || flags.length === 0
  await ctl.keep({
    reviews: [...earlier, { stage, at: new Date().toISOString(), approved, flags }],
    // Whoever stops now has notes that nothing follows yet.
    isHalfRevised: !isReleased,
  })
  return { answer, isReleased }
}

/** Notes that the user is content, once all that the answer asks for is done: whoever is killed before asks again. */
export async function release(
  stage: ReviewStage,
  { tell }: Pick<AutoDeps, 'tell'>,
  ctl: StepControl<AutoVideoManifest>,
): Promise<void> {
  await ctl.keep(({ approved }) => ({ approved: { ...approved, [stage]: true } }))
  tell({ phase: 'review', stage, status: 'done' })
}

/** A new note goes on from the older ones. */
export const withNote = (earlier: string | undefined, note: string): string =>
  [earlier, note].filter(Boolean).join(' — and: ')
