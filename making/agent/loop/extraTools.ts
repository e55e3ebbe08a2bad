import { createShadow, isSameWork } from '@/common/editing'
import { valuesEqual } from '@/common/graphics'
import { runTool } from '../tools/execute'
import { asNativeCall, toolResultMessage } from '../tools/format'
import type { ParsedToolCall, RunTool } from '../types'
import { viewActions, viewOf } from '../view'
import type { Run } from './run'

/** Runs a tool that the caller brought along. It works on the project itself, so not over staged changes. */
export async function runExtraTool(run: Run, tool: RunTool, input: ParsedToolCall['input']) {
  const isLive = tool.touchesLiveTimeline !== false
  if (isLive && run.planned.length > 0)
    return {
      ok: false,
      error: `${tool.name} cannot run while edits are staged for review — finish the staged edits first, or ask the user to apply them and send the request again`,
    }
  const film = run.live.state()
  const result = await runTool(tool, run.live, input)
  // One that failed may have left what it made, such as a clip among the media.
  const isOther = isLive && !isSameWork(film, run.live.state())
  if (isOther || (result.ok && tool.changes !== false)) run.hasActed = true
  if (result.ok && tool.endsRequest) run.isHandedOver = true
  if (isLive) run.places.look(run.live.state())
  if (run.shadow && isOther) {
    run.base = run.live.state()
    run.shadow = createShadow(run.live)
    run.planned = []
  } else if (run.shadow) {
    const now = viewOf(run.live.state())
    if (!valuesEqual(viewOf(film), now)) run.shadow.apply(viewActions(run.shadow.state(), now))
  }
  return result
}

/** Calls a tool in the model's place. */
export async function callOwedTool(run: Run, tool: RunTool) {
  const call: ParsedToolCall = { id: `owed_${Date.now()}`, name: tool.name, input: tool.owed ?? {} }
  run.messages.push({ role: 'assistant', content: null, tool_calls: [asNativeCall(call)] })
  run.owed = undefined
  const result = await runExtraTool(run, tool, call.input)
  run.tell({ kind: 'tool_call', id: call.id, name: call.name, input: call.input, result })
  run.messages.push(toolResultMessage(call.id, result))
  run.calls++
  run.turns++
}
