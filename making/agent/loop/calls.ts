/*
 * Carries out the tool calls of one reply in order and records what came of them. runCalls pushes
 * the assistant's message, sends a call through execute and withRepeats, and pushes its tool
 * message before the next call starts. execute refuses what may not run, hands a caller's own
 * tools to runExtraTool and runs the built-in ones on the live project or, in review, on its
 * shadow. What the steps share lies in run; the returned word tells whether the run was stopped,
 * is drawn or goes on.
 */
import { generateId } from '@/common/basics'
import type { EditOptions } from '@/common/editing'
import type { ModelCallSuccess } from '@/common/models'
import { plannedCall } from '../plannedCalls'
import { createReplyTimes, type ReplyTimes } from '../replyTimes'
import { AGENT_MUTATING_TOOLS, isFilmToolInGraphic } from '../tools'
import { setPlayhead } from '../tools/core/project'
import { executeToolCall, runTool } from '../tools/execute'
import { assistantToolCallMessage, toolResultMessage } from '../tools/format'
import { listState } from '../tools/state'
import type { AgentToolResult, ParsedToolCall } from '../types'
import { strangePlace } from './addresses'
import { runExtraTool } from './extraTools'
import { editedProject, type Run } from './run'
import {
  HANDED_OVER,
  notInGraphics,
  notNamed,
  repeatedDone,
  repeatedRefused,
  repeatedWarnings,
} from './texts'

const LABEL_LETTERS = 60

/** Built-in calls that stand together are one step of the history, however long their checks take. */
const stepOf = (run: Run, batch: string): EditOptions => ({
  by: 'assistant',
  label: `KI: ${run.instruction.slice(0, LABEL_LETTERS) || 'Bearbeitung'}`,
  partOf: batch,
})

async function execute(run: Run, call: ParsedToolCall, step: EditOptions, times: ReplyTimes) {
  if (call.parseError) return { ok: false, error: call.parseError }
  const extra = run.extraTools.get(call.name)
  if (run.isHandedOver && (extra || AGENT_MUTATING_TOOLS.has(call.name)))
    return { ok: false, error: HANDED_OVER }
  if (extra) {
    // The model called it by itself, so judgeAnswer need not call it again.
    if (extra === run.owed) run.owed = undefined
    return runExtraTool(run, extra, call.input)
  }
  if (isFilmToolInGraphic(call.name, run.toolsets)) return { ok: false, error: notInGraphics(call.name) }
  const before = editedProject(run).state()
  const strange = strangePlace(call.input, run.words, before)
  if (strange) return { ok: false, error: notNamed(strange) }
  // Marks where this call's actions begin: with 3 staged before and 5 after, slice(3) gives its
  // own two.
  const staged = run.shadow?.actions.length ?? 0
  const ids = generateId('call')
  const { result, hasChanged } = await executeToolCall(call, {
    ids,
    project: editedProject(run),
    check: run.check,
    step,
    places: run.shadow ? undefined : run.places,
    times,
  })
  if (call.name === listState.name) run.places.look(run.live.state())
  // Showing a place is no change: it waits for nobody's word.
  if (run.shadow && hasChanged && call.name === setPlayhead.name) {
    run.hasActed = true
    return runTool(setPlayhead, run.live, call.input)
  }
  if (hasChanged) {
    run.hasActed = true
    run.done.push({ name: call.name, input: call.input })
    if (run.shadow) {
      const actions = run.shadow.actions.slice(staged)
      run.planned.push(plannedCall(call, ids, { before, after: run.shadow.state(), actions }))
    }
  }
  return result
}

/** Tells the model when it goes round in circles. */
function withRepeats(run: Run, call: ParsedToolCall, result: AgentToolResult): AgentToolResult {
  if (call.parseError) return result
  // Equal name and input make a repeat, wherever in the run the earlier call stood; the order of
  // keys in the input counts too.
  const signature = `${call.name} ${JSON.stringify(call.input ?? {})}`
  const count = (run.seen.get(signature) ?? 0) + 1
  run.seen.set(signature, count)
  if (count < 2) return result
  const note = !result.ok ? repeatedRefused : result.warnings?.length ? repeatedWarnings : repeatedDone
  return { ...result, repeated: count, note: note(count) }
}

const isClean = (result: AgentToolResult) => result.ok && !('problems' in result) && !('error' in result)

/** Carries out what the model asked for; answers whether a whole drawing is done with it. */
export async function runCalls(run: Run, reply: ModelCallSuccess, calls: readonly ParsedToolCall[]) {
  run.calls += calls.length
  run.messages.push(assistantToolCallMessage(reply, calls))
  const results: AgentToolResult[] = []
  const turn = `agent_${Date.now()}_${run.turns}`
  const times = createReplyTimes()
  // A caller's tool raises the number before and after itself: split, split, recut, delete get 0,
  // 0, 1 and 2, so the two splits form one step of undo and the delete another.
  let batch = 0
  for (const call of calls) {
    if (run.signal?.aborted) return 'aborted'
    if (run.extraTools.has(call.name)) batch++
    const result = withRepeats(run, call, await execute(run, call, stepOf(run, `${turn}_${batch}`), times))
    if (run.extraTools.has(call.name)) batch++
    results.push(result)
    run.tell({ kind: 'tool_call', id: call.id, name: call.name, input: call.input, result })
    run.messages.push(toolResultMessage(call.id, result))
  }
  run.turns++
  // One new, readable call sets the count back to 0; a reply of nothing but repeats or unreadable
  // calls raises it.
  const isNews = calls.some(({ parseError }, at) => !parseError && !('repeated' in results[at]!))
  run.circles = isNews ? 0 : run.circles + 1
  const isDrawn = calls.every(({ name }) => name === 'draw') && results.every(isClean)
  // In review the drawing is still staged, so the run goes on to the model's answer.
  if (run.toolsets.script && !run.shadow && isDrawn) return 'drawn'
  return 'go on'
}
