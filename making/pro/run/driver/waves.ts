import type { SavedPlan } from '@/making/chat/saved'
import { cancelError } from '@/making/model'
import { proRunExists } from '@/making/pro/gateway'
import type { Reply } from '../checkpoint/types'
import { answersFromBoard } from '../craft'
import { isStop } from '../progress'
import { compilationTurn } from '../turns/clips'
import { narrationTurn } from '../turns/narration'
import { ANSWERED, nextWaveInput } from '../wave/next'
import type { ProBuiltCut, ProWaveInput, QuestionCard } from '../wave/types'
import { runWave } from '../wave/wave'
import type { RunWork } from '../wave/work'
import { freeCard } from './card'
import type { Direction } from './directed'
import { noteProgress } from './noteProgress'
import { finish, reviewCut } from './review'

/** How a run ends: without a word, or with what went wrong. */
export interface End {
  outcome: 'done' | 'error'
  error: string | null
  /** It only made the film of an earlier run's cut. */
  resumed?: true
}

/** Answers without a cut that the run may go on from by itself: each next request is paid for. */
const MOST_UNASKED = 5

export const ended = (error: string | null): End => ({ outcome: error ? 'error' : 'done', error })

const withReply = (input: ProWaveInput, reply: Partial<Reply>): ProWaveInput => ({
  ...input,
  ...ANSWERED,
  ...reply,
  narration: null,
  research: '',
})

/** The gateway goes on with what the user has answered, or with what it suggests. */
async function answered(input: ProWaveInput, card: QuestionCard, work: RunWork) {
  const { chat, craft, runId } = work
  chat.label('Wartet auf deine Antworten …')
  const given = await work.away<{ answers: Record<string, unknown>; auto?: boolean; text: string } | null>(
    () => (craft ? answersFromBoard(runId, card.questions) : chat.io.awaitAnswers(card)),
  )
  chat.label('')
  if (!given) throw cancelError()
  const reply: Reply = {
    text: given.text.trim() || 'ok',
    parentRequestId: card.requestId ?? input.parentRequestId,
    answers: given.answers,
    auto: given.auto ?? input.auto,
  }
  work.notes.noteSaid({ reply })
  return { next: withReply(input, reply), isDecided: !given.auto }
}

/** The gateway writes its plan once more, so that it can be read. */
const rewritten = (
  input: ProWaveInput,
  { lines, requestId }: { lines: readonly string[]; requestId: string | null },
) =>
  withReply(input, {
    text: [
      'Diese Zeilen des Schnittplans sind nicht lesbar. Schick den ganzen Plan noch einmal, jede Zeile in ihrer üblichen Form:',
      ...lines,
    ].join('\n'),
    parentRequestId: requestId ?? input.parentRequestId,
  })

/** Asks for cuts and builds them until one is the film. */
export async function runWaves(
  first: ProWaveInput,
  direction: Direction | null,
  work: RunWork,
  /** Hears of each cut: should the run hang, the last one still becomes a film. */
  onBuilt: (cut: ProBuiltCut) => void,
  /** Of an earlier run, whose questions the gateway need not ask again. */
  reply?: Reply,
): Promise<End> {
  const { chat } = work
  const point = direction?.resumed
  let input = first
  let wave = 0
  let waiting: ProBuiltCut | null = null
  let unasked = 0
  if (direction && point?.from === 'finish') {
    onBuilt(point.built)
    return { ...ended(await finish(point.built, work)), resumed: true }
  }
  if (point?.from === 'review') {
    waiting = point.built
    wave = point.wave - 1
    input = { ...input, existingProject: { ...point.built, fresh: false } }
  } else if (direction && point?.from === 'plan' && point.built) {
    wave = point.wave - 1
    input = await nextWaveInput(input, direction.directed, point.built)
  }
  let stands = point && 'built' in point ? point.built : null
  if (point?.from === 'plan' && point.plan)
    input = { ...input, replay: point.plan, laying: point.laying ?? null }
  if (reply && !input.replay && (await proRunExists(reply.parentRequestId)) !== false)
    input = withReply(input, reply)
  /** Whatever ends the run now, the next one goes on with this plan and pays for no other. */
  const keepPlan = (plan: SavedPlan | null) => {
    if (direction) return noteProgress(direction, 'planned', { waveNo: wave, built: stands, plan })
    const { sourceFiles, sourceUrls, uploadNames, narrationMedia, captionRequestFallback } = input
    const material = { sourceFiles, sourceUrls, uploadNames, narrationMedia, captionRequestFallback }
    return work.notes.note('planned', { plan, material })
  }
  // A saved one comes from no gateway that would tell of it.
  if (!direction && input.replay && !input.laying) await keepPlan(input.replay)

  for (;;) {
    wave++
    const result = waiting
      ? ({ outcome: 'done', built: waiting, videoError: null } as const)
      : await runWave(input, work, {
          number: wave,
          finishLater: direction !== null,
          onPlan: keepPlan,
        }).catch(async (error) => {
          if (input.replay && !isStop(error, chat.signal)) await keepPlan(null)
          throw error
        })
    waiting = null
    if (result.outcome === 'done') unasked = 0
    else if (++unasked > MOST_UNASKED)
      return {
        outcome: 'error',
        error: `Das Gateway hat ${unasked}-mal nachgefragt und keinen Schnitt geplant. Der Lauf endet, damit er nicht immer weiter kostet.`,
      }
    switch (result.outcome) {
      case 'done': {
        const { built, videoError } = result
        onBuilt(built)
        stands = built
        if (!direction) {
          if (!videoError) await work.notes.note('done')
          return ended(videoError)
        }
        const next = await reviewCut(built, wave, input, direction, work)
        if (!next) return ended(await finish(built, work))
        input = next
        break
      }
      case 'waiting': {
        const { next, isDecided } = await answered(input, result.card, work)
        input = next
        if (isDecided) unasked = 0
        break
      }
      case 'error':
        // A plan that fails twice, or by itself, is no help.
        if (result.plan === 'gone' || (input.replay && result.plan !== 'waits')) await keepPlan(null)
        return { outcome: 'error', error: result.error ?? 'Das Gateway hat keinen Schnittplan geschickt.' }
      case 'unread':
        await keepPlan(null)
        input = rewritten(input, result)
        unasked = 0
        break
      case 'narration': {
        const { script } = result
        input = await chat.clock.time('Sprecher', () => narrationTurn(script, input, work))
        await freeCard(chat)
        break
      }
      case 'clips': {
        const { wishes } = result
        input = await chat.clock.time('Clips suchen', () => compilationTurn(wishes, input, work))
        await freeCard(chat)
        break
      }
    }
  }
}
