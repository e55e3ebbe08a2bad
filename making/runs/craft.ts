import type { Point } from '@/common/project'
import { createStore, type ReadableStore } from '@/common/store'

export interface CraftOption {
  id: string
  label: string
  detail?: string
  /** To listen to a voice. */
  sample?: { provider: string; voice?: string; voiceId?: string }
  fontFamily?: string
}

export const NO_MUSIC: CraftOption = { id: 'none', label: 'Keine Musik' }

interface CraftControl {
  id: string
  type: 'slider' | 'toggle'
  label: string
  value: number | boolean
  min?: number
  max?: number
  step?: number
}

interface CraftPreview {
  type: 'text_on_scene'
  text: string
  /** A picture of the reference. */
  frame: string | null
  /** In fractions of the frame. */
  position: Point
  aspect?: string
}

/** A small question that a run asks beside its work. */
export interface CraftQuestion {
  id: string
  kind: 'choice' | 'topic' | 'voice' | 'text_style' | 'music'
  question: string
  options: readonly CraftOption[]
  controls: readonly CraftControl[]
  preview: CraftPreview | null
  /** The option that is taken when the user leaves the choice to the run. */
  suggested: string | null
  freeText: boolean
}

export interface CraftAnswer {
  optionId: string | null
  option: CraftOption | null
  controls: Record<string, unknown>
  position: Point | null
  text: string
  /** The run was left to choose. */
  auto: boolean
}

type CraftReply = Partial<Pick<CraftAnswer, 'optionId' | 'controls' | 'position' | 'text'>>

interface CraftSnapshot {
  version: number
  byRun: Readonly<Record<string, readonly CraftQuestion[]>>
}

interface OpenQuestion {
  runId: string
  question: CraftQuestion
  resolve(answer: CraftAnswer | null): void
}

const NONE: readonly CraftQuestion[] = Object.freeze([])

function answerFor(
  question: CraftQuestion,
  { optionId, controls, position, text }: CraftReply,
  auto = false,
) {
  const option = question.options.find(({ id }) => id === optionId) ?? null
  return {
    optionId: option?.id ?? null,
    option,
    controls: { ...Object.fromEntries(question.controls.map(({ id, value }) => [id, value])), ...controls },
    position: position ?? null,
    text: String(text ?? '').trim(),
    auto,
  }
}

/** What a run takes when the user leaves the choice to it. */
const defaultCraftAnswer = (question: CraftQuestion): CraftAnswer =>
  answerFor(question, { optionId: question.suggested }, true)

export function createCraftQuestionBroker() {
  const snapshot = createStore<CraftSnapshot>({ version: 0, byRun: {} })
  let open: readonly OpenQuestion[] = []
  let asked = 0

  function publish(next: readonly OpenQuestion[]): void {
    open = next
    const byRun: Record<string, CraftQuestion[]> = {}
    for (const { runId, question } of open) {
      byRun[runId] ??= []
      byRun[runId].push(question)
    }
    snapshot.set(({ version }) => ({ version: version + 1, byRun }))
  }

  function settle(id: string, answer: (question: CraftQuestion) => CraftAnswer): boolean {
    const asker = open.find(({ question }) => question.id === id)
    if (!asker) return false
    publish(open.filter((other) => other !== asker))
    asker.resolve(answer(asker.question))
    return true
  }

  return {
    /** Null when the run ends before somebody answers. */
    ask(runId?: string | null, fields?: Partial<CraftQuestion> | null): Promise<CraftAnswer | null> {
      if (!runId || !fields) return Promise.resolve(null)
      const question: CraftQuestion = {
        id: `craft_${Date.now().toString(36)}_${++asked}`,
        kind: 'choice',
        question: '',
        options: [],
        controls: [],
        preview: null,
        suggested: null,
        freeText: false,
        ...fields,
      }
      return new Promise((resolve) => publish([...open, { runId, question, resolve }]))
    },
    answer: (id: string, reply: CraftReply): boolean => settle(id, (question) => answerFor(question, reply)),
    skip: (id: string): boolean => settle(id, defaultCraftAnswer),
    closeRun(runId: string): void {
      const closed = open.filter((asker) => asker.runId === runId)
      if (closed.length === 0) return
      publish(open.filter((asker) => asker.runId !== runId))
      for (const { resolve } of closed) resolve(null)
    },
    questionsFor: (runId?: string | null): readonly CraftQuestion[] =>
      snapshot.get().byRun[runId ?? ''] ?? NONE,
    subscribe: snapshot.subscribe,
    getSnapshot: snapshot.get,
    /** For screens. */
    store: snapshot as ReadableStore<CraftSnapshot>,
  }
}

export const craftQuestionBroker = createCraftQuestionBroker()
