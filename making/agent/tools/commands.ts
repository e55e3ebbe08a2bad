import { isRecord, messageOf } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import type { EditorState } from '@/common/project'
import { world } from '@/making/world'
import type { AgentTool } from '../types'
import { listed, refuse } from './input'

const MOST_SUGGESTIONS = 12

function refuseCommand(reason: string): never {
  const ids = world.editor.commands().map(({ id }) => id)
  return refuse(
    ids.length > 0
      ? `${reason}. Available: ${listed(ids.slice(0, MOST_SUGGESTIONS))} (call run_command without command_id for all).`
      : `${reason}. No commands are available to the agent.`,
  )
}

function planned(id: string, state: EditorState, args: unknown): EditorAction[] {
  try {
    return world.editor.plan(id, state, isRecord(args) ? args : {})
  } catch (error) {
    return refuse(`command ${id} failed: ${messageOf(error)}`)
  }
}

export const runCommand: AgentTool = {
  name: 'run_command',
  description:
    'Run a command of the editor, such as clip.duplicate or timeline.splitAll, on the selection or at the playhead (args.time for another time in seconds). Without command_id it lists all commands that can be run.',
  input: { command_id: { type: 'string' }, args: { type: 'object' } },
  changes: true,
  run(project, { command_id: id, args }) {
    if (!id) {
      return { commands: world.editor.commands().map(({ id, label, category }) => ({ id, label, category })) }
    }
    if (!world.editor.isKnown(id)) refuseCommand(`unknown command ${id}`)
    if (!world.editor.commands().some((command) => command.id === id))
      refuseCommand(`command ${id} cannot be run by the agent`)
    const state = project.state()
    if (!world.editor.isEnabled(id, state))
      refuse(`command ${id} is not available in the current state (e.g. nothing selected)`)
    const actions = planned(id, state, args)
    if (actions.length === 0) refuse(`command ${id} had nothing to do in the current state`)
    project.apply(actions)
    return { command_id: id, actions: actions.map(({ type }) => type) }
  },
}
