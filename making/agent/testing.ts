// A project and a scripted model for tests of the assistant.
import { createEditorHistory, dryRun, type OpenProject } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import type { ModelCallRequest } from '@/common/models'
import { scriptedTransport } from '@/common/models/testing'
import { type EditorState, sourceRange } from '@/common/project'
import type { TimelineCheck } from './check'
import { type AgentEvent, type AgentLoopOptions, runQwenAgentLoop } from './loop'
import { executeToolCall } from './tools/execute'
import type { ToolInput } from './types'

export const localCheck: TimelineCheck = async (state, steps) => dryRun(state, steps)

/**
 * Two clips that touch, a at 0–4 s and b at 4–8 s, above an empty track a1.
 */
export const beach = (more: Partial<EditorState> = {}) =>
  project(
    [
      track('v2', [clip('a', 0, 4, { title: 'Strand', ...sourceRange(0, 4) }), clip('b', 4, 4)]),
      track('a1', []),
    ],
    more,
  )

/**
 * The project reads and edits through the returned history, so a test can look at the state after
 * a tool ran, or undo it.
 */
export function openProject(state: EditorState = beach()) {
  const history = createEditorHistory(state)
  const open: OpenProject = {
    path: '/projects/test',
    id: null,
    state: history.getState,
    apply: history.apply,
    // Reports success and writes nothing.
    save: async () => true,
    signal: new AbortController().signal,
  }
  return { history, project: open }
}

type Call = [name: string, input: ToolInput]

/** What a model answers: words, calls, or a whole record. */
export type Said = string | Call[] | { fullText?: string; [field: string]: unknown }

/**
 * Brings the short forms of an answer into what the transport gives back: a string passes
 * unchanged, a record gets ok: true, which its own ok can override, and a list becomes tool calls.
 */
const asReply = (said: Said) => {
  if (!Array.isArray(said)) return typeof said === 'string' ? said : { ok: true, ...said }
  // The ids begin at c0 again in each answer. The input is written as JSON text, the form in which
  // a model sends arguments.
  const toolCalls = said.map(([name, input], index) => ({
    id: `c${index}`,
    type: 'function',
    function: { name, arguments: JSON.stringify(input) },
  }))
  return { ok: true, fullText: '', toolCalls }
}

/** Runs one request against answers given in advance; the last one stays. */
export async function runScript(
  script: (Said | ((request: ModelCallRequest) => Said))[],
  options: Partial<AgentLoopOptions> = {},
  state?: EditorState,
) {
  const { history, project: open } = openProject(state)
  const { transport, requests } = scriptedTransport((request, call) => {
    // A call number past the end is held at the last index: with two answers, 5 reads index 1. The
    // script needs at least one entry.
    const said = script[Math.min(call, script.length - 1)]!
    return asReply(typeof said === 'function' ? said(request) : said)
  })
  const events: AgentEvent[] = []
  // Options come last, so they replace the values set here; a test that passes its own onProgress
  // gets empty events and results.
  const result = await runQwenAgentLoop({
    project: open,
    transport,
    instruction: 'Teile den Clip bei 2 s',
    check: localCheck,
    maxTurns: 20,
    onProgress: (event) => events.push(event),
    ...options,
  })
  const results = events.flatMap((event) => (event.kind === 'tool_call' ? [event.result] : []))
  return { history, project: open, requests, events, results, result }
}

/**
 * Runs one tool without a model or a loop. The state is read after the call has ended, and history
 * still allows an undo.
 */
export async function callTool(name: string, input: ToolInput, state?: EditorState) {
  const { history, project: open } = openProject(state)
  const { result } = await executeToolCall({ id: 'x', name, input }, { project: open, check: localCheck })
  return { result, after: history.getState(), history }
}
