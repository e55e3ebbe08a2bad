/*
 * Drives one request through a conversation with the model until it yields an answer, an abort or
 * an error. The opening messages go into the run, then each turn sends the whole conversation,
 * parses the reply and either runs its tool calls or judges its text. The run object is the shared
 * state: the helpers get it whole, and its messages, counters and staged changes decide whether
 * the loop goes on. Callers get a result object for these endings, and the same outcome is also
 * told as an event. In review mode a finished run can carry a plan of the staged changes.
 */
import { messageOf } from '@/common/basics'
import { type ModelCallAnswer, type ModelCallSuccess, withoutThoughts } from '@/common/models'
import { stoppable, withCallTimeout } from '@/making/model'
import { trimAgentConversation } from '../conversation'
import { buildPlan } from '../plan'
import { buildAgentSystemPrompt, SCRIPT_SYSTEM_PROMPT } from '../prompt'
import { parseModelReply } from '../reply'
import { offeredTools } from '../tools'
import { toFunctionTools } from '../tools/format'
import type { ChatMessage } from '../types'
import { judgeAnswer } from './answers'
import { runCalls } from './calls'
import { createRun, type Run } from './run'
import { IN_CIRCLES_TEXT } from './texts'
import type { AgentLoopOptions, AgentLoopResult } from './types'

/** Small computers need minutes for a long conversation; a server that hangs needs for ever. */
const ANSWER_WITHIN_MS = 1_800_000
const MOST_CIRCLES = 15
/** Says only what is meant: no change that waits for the user's word. */
const POINTS: ReadonlySet<string> = new Set(['SET_PLAYHEAD_POSITION', 'REQUEST_SEEK', 'SELECT_CLIPS'])

const NO_MODEL = 'Qwen ist nur in der Desktop-App verfügbar (die Brücke zum Host fehlt).'

function openingMessages(run: Run, { contextNote }: AgentLoopOptions, earlier: ChatMessage[]): ChatMessage[] {
  const has = (name: string) => run.extraTools.has(name)
  const system = run.toolsets.script
    ? SCRIPT_SYSTEM_PROMPT
    : buildAgentSystemPrompt({
        reviewMode: run.shadow !== undefined,
        hasGenerateVideo: has('generate_video'),
        hasRecut: has('recut_in_new_project'),
        hasGraphics: run.toolsets.graphics,
        hasGraphicProjects: has('create_graphic'),
        hasSaved: has('use_saved_items'),
      })
  // Notes come after the earlier conversation and just before the instruction; empty ones are
  // dropped here, so no blank system message is sent.
  const notes = [contextNote, ...[...run.extraTools.values()].map(({ reminder }) => reminder)]
  return [
    { role: 'system', content: system },
    ...earlier,
    ...notes.flatMap((content) => (content ? [{ role: 'system', content } as const] : [])),
    ...(run.instruction ? [{ role: 'user', content: run.instruction } as const] : []),
  ]
}

/** One question to the model; what goes wrong on the way is an answer too. */
async function ask(run: Run, options: AgentLoopOptions, tools: object[]): Promise<ModelCallAnswer> {
  const transport = stoppable(run.transport, run.signal)
  try {
    // Not awaited here, because the pending promise has to go to the time limit below. The
    // messages are copied, so later pushes to the run can't change a request under way.
    const answer = transport.chatBlocking({
      messages: [...run.messages],
      model: options.model,
      temperature: options.temperature ?? 0.2,
      max_tokens: options.maxTokens ?? undefined,
      tools: tools as Record<string, unknown>[],
      tool_choice: 'auto',
      requestId: `agent_${Date.now()}_${run.turns}`,
    })
    const { address } = run.transport
    return await withCallTimeout(answer, ANSWER_WITHIN_MS, {
      label: 'Das Sprachmodell',
      onExpire: transport.stop,
      address,
    })
  } catch (error) {
    // A stop by the user may also end up here as a plain error, which is why the loop looks at the
    // signal again after a failed reply.
    return { ok: false, error: messageOf(error) }
  }
}

/** Serves one request: the model calls tools until it has an answer. Failures come back as results. */
export async function runQwenAgentLoop(options: AgentLoopOptions): Promise<AgentLoopResult> {
  const earlier = trimAgentConversation(options.conversation)
  const run = createRun(options, earlier)

  // Leaves out the system prompt, which must therefore stay the first message. Before the opening
  // messages are pushed there is nothing to slice, so the early failures hand back the trimmed
  // conversation.
  const said = () => (run.messages.length > 0 ? run.messages.slice(1) : earlier)
  const fail = (error: string, more: { aborted?: boolean } = {}): AgentLoopResult => {
    const failure = { kind: 'error', error, ...more, turns: run.turns, conversation: said() } as const
    run.tell(failure)
    return failure
  }
  const aborted = () => fail('aborted', { aborted: true })

  const finish = async (
    answer: { text: string; empty: boolean; stuck: boolean; truncated: boolean },
    turns: number,
  ) => {
    const final = { kind: 'final', ...answer, hasActed: run.hasActed, turns } as const
    run.tell(final)
    const result = { ...final, conversation: said() }
    // The final event is already out by now; a plan follows as a second event and is added to the
    // result.
    if (!run.shadow || run.planned.length === 0) return result
    const plan = await buildPlan({
      baseState: run.base,
      actions: run.shadow.actions.filter(({ type }) => !POINTS.has(type)),
      calls: run.planned,
      check: (state, steps) =>
        run.check(state, steps, { editMode: state.editMode, soloEditClipId: state.soloEditClipId }),
    })
    if (!plan) return result
    run.tell({ kind: 'review', plan })
    return { ...result, plan }
  }

  // An empty instruction is fine as long as there is a conversation to continue.
  if (!run.instruction && earlier.length === 0) return fail('instruction (string) is required')
  if (!options.transport?.chatBlocking) return fail(NO_MODEL)

  run.messages.push(...openingMessages(run, options, earlier))
  const tools = toFunctionTools(offeredTools(run.toolsets, [...run.extraTools.values()]))

  // The body doesn't advance the turn count itself; it relies on the functions that receive the
  // run. Without a limit from the options the bound is infinite.
  while (run.turns < run.maxTurns) {
    if (run.signal?.aborted) return aborted()
    run.tell({
      kind: 'status',
      text: run.turns === 0 ? 'Qwen plant…' : `Qwen arbeitet… (Schritt ${run.turns + 1})`,
    })
    const reply = await ask(run, options, tools)
    if (!reply.ok) {
      if (reply.aborted || run.signal?.aborted) return aborted()
      return fail(reply.error || 'Qwen antwortete nicht.', { aborted: false })
    }
    const outcome = await takeReply(run, reply)
    if (outcome === 'aborted') return aborted()
    if (outcome === 'drawn')
      return finish({ text: 'Drawn.', empty: false, stuck: false, truncated: false }, run.turns)
    // The reply with the answer counts as a turn too: with run.turns at 0 the result says 1.
    if (outcome) return finish({ ...outcome, truncated: reply.finishReason === 'length' }, run.turns + 1)
    if (run.circles >= MOST_CIRCLES)
      return finish({ text: IN_CIRCLES_TEXT, empty: true, stuck: false, truncated: false }, run.turns)
  }
  // No plan is built on this way out, so with 3 staged actions the error says that 3 prepared
  // changes were discarded.
  const staged = run.shadow?.actions.length ?? 0
  const lost = staged > 0 ? ` — ${staged} vorbereitete Änderungen wurden verworfen` : ''
  return fail(`agent loop exceeded ${run.maxTurns} turns${lost}`)
}

/** Null when the model has to go on. */
async function takeReply(run: Run, reply: ModelCallSuccess) {
  const { calls, text } = parseModelReply({ ...reply, fullText: withoutThoughts(reply.fullText ?? '') })
  if (calls.length === 0) return judgeAnswer(run, reply, text)
  const outcome = await runCalls(run, reply, calls)
  // Null is falsy, so the loop falls through to its circle check and asks again.
  return outcome === 'go on' ? null : outcome
}
