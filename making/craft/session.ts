import { unlessStopped } from '@/making/model'
import { type CraftAnswer, craftQuestionBroker } from '@/making/runs'
import type { CraftCatalog } from './catalog'
import { CRAFT_PLANNER_PROMPT, craftPlannerRequest } from './planner'
import { type AskedQuestion, buildCraftQuestions, type CraftDecision } from './questions'

interface CraftOptions {
  runId: string
  prompt: string
  /** English sentences. */
  settled: readonly string[]
  /** What this run may ask, since it reads the answer. */
  asks: Readonly<Record<CraftDecision, boolean>>
  catalog: CraftCatalog | Promise<CraftCatalog>
  askJson(question: { system: string; user: string }): Promise<object | null>
  language?: string
  frame?: string | null
  /** Of a run that is taken up again: only what was open then is asked once more. */
  before?: CraftAnswers
  board?: Pick<typeof craftQuestionBroker, 'ask' | 'closeRun'>
  /** Hears how many questions there are, in words. */
  onAsked?: (questions: string) => void
  onAnswers?: (answers: CraftAnswers) => void
}

/** What the user has decided so far; where the answer is still due, what was asked, or null in older runs. */
export type CraftAnswers = Partial<Record<CraftDecision, CraftAnswer | AskedQuestion | null>>

const answerIn = (answers: CraftAnswers | undefined, kind: CraftDecision) => {
  const given = answers?.[kind]
  return given && !('kind' in given) ? given : null
}

export const isAllAnswered = (answers: CraftAnswers): boolean =>
  Object.keys(answers).every((kind) => answerIn(answers, kind as CraftDecision))

export interface CraftSession {
  /** Undefined as long as nobody knows what is open. */
  readonly answered: CraftAnswers | undefined
  /** What was asked; resolves before the answers are there. */
  ready: Promise<readonly AskedQuestion[]>
  /** Whether the user still has to answer; known once `ready`. */
  isOpen(kind: CraftDecision): boolean
  /** Null for what was not asked, and when the run ends first. */
  settle(kind: CraftDecision): Promise<CraftAnswer | null>
  close(): void
}

/** Of a run that is taken up again: what was answered then still holds, and nothing is asked. */
export const answeredBefore = (answered: CraftAnswers): CraftSession => ({
  answered,
  ready: Promise.resolve([]),
  isOpen: () => false,
  settle: async (kind) => answerIn(answered, kind),
  close() {},
})

/** Asks the user what a request leaves open, while the run goes on until it needs the answer. */
export function startCraftSession(options: CraftOptions): CraftSession {
  const { runId, prompt, settled, asks, askJson, language = '', frame = null } = options
  const { board = craftQuestionBroker, before, onAsked, onAnswers } = options
  const answers = new Map<CraftDecision, Promise<CraftAnswer | null>>()
  let answered = before
  let isClosed = false

  function note(answer: CraftAnswers) {
    answered = { ...answered, ...answer }
    onAnswers?.(answered)
  }

  async function findOpen(): Promise<readonly AskedQuestion[]> {
    // The model may find the same request clear by now.
    const known = Object.values(before ?? {}).flatMap((one) => (one && 'kind' in one ? one : []))
    if (known.length > 0) return known.filter(({ kind }) => asks[kind])
    const catalog = await options.catalog
    const user = craftPlannerRequest({ prompt, language, settled, catalog })
    const plan = await askJson({ system: CRAFT_PLANNER_PROMPT, user })
    return buildCraftQuestions(plan, asks, { catalog, frame }).filter(
      ({ kind }) => !before || before[kind] === null,
    )
  }

  async function ask(): Promise<readonly AskedQuestion[]> {
    const questions = await findOpen()
    // The run may have ended while the model was thinking.
    if (isClosed) return []
    note(Object.fromEntries(questions.map((question) => [question.kind, question])))
    for (const question of questions) {
      const answer = board.ask(runId, question)
      answers.set(question.kind, answer)
      void answer.then((given) => given && note({ [question.kind]: given }))
    }
    const { length } = questions
    if (length > 0) onAsked?.(length === 1 ? 'Eine Frage' : `${length} Fragen`)
    return questions
  }

  const ready = ask().catch(unlessStopped([], '[craft] session failed:'))
  // Whoever waits for an answer hears of a stop.
  ready.catch(() => {})
  return {
    get answered() {
      return answered
    },
    ready,
    isOpen: (kind) => answers.has(kind) && !answerIn(answered, kind),
    async settle(kind) {
      await ready
      return (await answers.get(kind)) ?? answerIn(before, kind)
    },
    close() {
      isClosed = true
      board.closeRun(runId)
    },
  }
}
