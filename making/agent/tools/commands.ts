/*
 * Lets the model list the editor's commands or run one of them. A run is worked out on a state of
 * its own: the clips meant are selected there, the command is planned on it, and the plan is
 * compared with those clips. Only then do the selection and the planned actions reach the project
 * together, so a refusal on the way leaves it unchanged.
 */
import { isRecord, messageOf } from '@/common/basics'
import { type EditorAction, editorReducer, withLinkedSounds } from '@/common/editing'
import type { EditorState } from '@/common/project'
import { world } from '@/making/world'
import type { AgentTool } from '../types'
import { clipNamed, isText, listed, refuse } from './input'

const MOST_SUGGESTIONS = 12

function refuseCommand(reason: string): never {
  const ids = world.editor.commands().map(({ id }) => id)
  return refuse(
    ids.length > 0
      ? `${reason}. Available: ${listed(ids.slice(0, MOST_SUGGESTIONS))} (call run_command without command_id for all).`
      : `${reason}. No commands are available to the agent.`,
  )
}

/**
 * An error thrown while planning becomes a refusal that names the command, so the model gets a
 * reason it can act on.
 */
function planned(id: string, state: EditorState, args: { time?: number }): EditorAction[] {
  try {
    return world.editor.plan(id, state, args)
  } catch (error) {
    return refuse(`command ${id} failed: ${messageOf(error)}`)
  }
}

const HOW_TO_NAME = 'name the clips that are meant as args.clipIds, and a time inside of them as args.time'

/** Beside the chosen clips, commands take what lies at the playhead instead. */
function checkMeant(id: string, clipIds: readonly string[], actions: readonly EditorAction[]): void {
  const payloads = actions.map(({ payload }) => payload).filter(isRecord)
  // Payloads without a text clipId pass; the first one that names a clip outside the list is
  // enough to refuse.
  const other = payloads
    .map(({ clipId }) => clipId)
    .find((clipId) => isText(clipId) && !clipIds.includes(clipId))
  if (other)
    refuse(
      `command ${id} would change clip ${other}, not ${listed(clipIds)} — give a time inside of it as args.time`,
    )
  // With two or more clips meant, both sides of the cut must be among them: for a and b the cut
  // a|b counts 2 and passes, b|c counts 1 and is refused. With a single clip, either side of the
  // cut will do.
  const isAtCut = ({ clipAId, clipBId }: Record<string, unknown>) =>
    clipIds.filter((clipId) => clipId === clipAId || clipId === clipBId).length >= Math.min(2, clipIds.length)
  if (payloads.some((payload) => payload.clipAId && !isAtCut(payload)))
    refuse(
      `command ${id} takes the cut nearest to args.time, not that of ${listed(clipIds)} — use set_transition`,
    )
}

export const runCommand: AgentTool = {
  name: 'run_command',
  description:
    'Run a command of the editor, such as clip.duplicate or timeline.splitAll, on the selection or at the playhead (args.time for another time in seconds). Without command_id it lists all commands that can be run.',
  input: {
    command_id: { type: 'string' },
    args: {
      type: 'object',
      properties: {
        time: { type: 'number', filmTime: 'from', description: 'Timeline seconds. Default: the playhead.' },
        clipIds: {
          type: 'array',
          items: { type: 'string' },
          also: ['clipId', 'clip_id', 'id'],
          description: 'The clips that are meant, in place of the selection. They are selected then.',
        },
      },
    },
  },
  changes: true,
  run(project, { command_id: id, args }) {
    if (!id) {
      return { commands: world.editor.commands().map(({ id, label, category }) => ({ id, label, category })) }
    }
    if (!world.editor.isKnown(id)) refuseCommand(`unknown command ${id}`)
    // A command can be known to the editor and still not be offered to the agent; the refusal then
    // names the user's shortcut if there is one.
    if (!world.editor.commands().some((command) => command.id === id)) {
      const { key, label } = world.editor.shortcut(id) ?? {}
      refuseCommand(
        `command ${id} cannot be run by the agent${key ? `, only by the user: ${key} ${label}` : ''}`,
      )
    }
    // clipIds is kept back from the arguments of the command, which gets its clips through the
    // selection instead.
    const { clipIds, ...others }: { clipIds?: string[]; time?: number } = args ?? {}
    const before = project.state()
    for (const clipId of clipIds ?? []) clipNamed(before, clipId)
    const choice: EditorAction[] = clipIds
      ? [{ type: 'SELECT_CLIPS', payload: withLinkedSounds(before, clipIds) }]
      : []
    // Whether the command is enabled and what it does can depend on the selection, so both are
    // asked of the state after the choice, not of the present one.
    const state = choice.reduce(editorReducer, before)
    if (!world.editor.isEnabled(id, state))
      refuse(`command ${id} is not available in the current state (e.g. nothing selected) — ${HOW_TO_NAME}`)
    const actions = planned(id, state, others)
    if (actions.length === 0) refuse(`command ${id} had nothing to do in the current state — ${HOW_TO_NAME}`)
    if (clipIds) checkMeant(id, clipIds, actions)
    // The selection has to come first, since the actions were planned on a state that already had
    // it.
    project.apply([...choice, ...actions])
    return { command_id: id, actions: actions.map(({ type }) => type) }
  },
}
