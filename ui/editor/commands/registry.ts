import { attempt } from '@/common/basics'
import { type EditorAction, isHeldByLock } from '@/common/editing'
import type { EditorState } from '@/common/project'
import { defineShortcuts } from '@/ui/settings'
import type { CommandArgs, CommandContext, CommandDefinition } from './context'
import { getSourcePlayerTime } from './sourcePlayer'

type Registered = CommandDefinition & Required<Pick<CommandDefinition, 'scope' | 'agentSafe'>>

const commands = new Map<string, Registered>()

/** Adds commands; one that is known already is replaced in its place. */
export function registerCommands(definitions: readonly CommandDefinition[]): string[] {
  const ids = definitions.map((definition) => {
    if (!definition?.id) throw new Error('command needs an id')
    if (!definition.plan && !definition.run) throw new Error(`command ${definition.id} needs plan or run`)
    commands.set(definition.id, { scope: 'global', agentSafe: false, ...definition })
    return definition.id
  })
  defineShortcuts(definitions.filter(({ placeholder }) => !placeholder))
  return ids
}

export const getCommand = (id: string): Registered | null => commands.get(id) ?? null

export const listCommands = ({ agentSafe = false } = {}): Registered[] =>
  [...commands.values()].filter((command) => !agentSafe || (command.agentSafe && command.plan))

export function isCommandEnabled(id: string, state: EditorState): boolean {
  const command = commands.get(id)
  if (!command) return false
  return attempt(() => (command.enabled ? Boolean(command.enabled(state)) : true), false)
}

/** What a command takes that is off now. */
export const whyOff = (state: EditorState, id = ''): string | undefined =>
  (!isCommandEnabled(id, state) && commands.get(id)?.takes?.(state, {})) || undefined

/** The actions that a command would dispatch now. */
export function planCommand(id: string, state: EditorState, args: CommandArgs = {}): EditorAction[] {
  const plan = commands.get(id)?.plan?.(state, args)
  return [plan].flat().filter((action): action is EditorAction => Boolean(action))
}

/** The playhead goes back and forth with a step that has moved it, unless it was led elsewhere since. */
function applyWithPlayhead(context: CommandContext, actions: EditorAction[], label?: string) {
  const timeNow = () => context.playhead?.getTime()
  const from = timeNow()
  const onUndone = (isUndone: boolean) => {
    const [here, time = 0] = isUndone ? [to, from] : [from, to]
    if (here !== time && timeNow() === here) context.dispatch({ type: 'REQUEST_SEEK', payload: { time } })
  }
  context.apply(actions, { label, onUndone })
  const to = timeNow()
}

/** Carries a command out as one step of undo; false when it is unknown or not available now. */
export function runCommand(id: string, context: CommandContext, args: CommandArgs = {}): boolean {
  const command = commands.get(id)
  const state = context.getState()
  if (!command) return false
  const tellWhatItTakes = () => {
    const text = command.takes?.(state, args)
    if (text) context.ui?.toastError?.(text)
  }
  if (!isCommandEnabled(id, state)) {
    tellWhatItTakes()
    return false
  }
  const planned = planCommand(id, state, args)
  const left = command.leaves?.(state, args)
  const isHeld = () => planned.some((action) => isHeldByLock(state, action))
  // The playhead goes on, and what was cut out can be pasted, only with an edit that was made.
  const goesWith = ({ type }: EditorAction) => type === 'REQUEST_SEEK' || type === 'COPY_CLIPS'
  const actions = planned.some(goesWith) && isHeld() ? planned.filter((one) => !goesWith(one)) : planned
  // One change alone may merge with the one before: the arrow keys held down.
  if (actions.length === 1) context.dispatch(actions[0]!)
  else if (actions.length > 1) applyWithPlayhead(context, actions, command.step)
  command.run?.(context, args)
  // Of what is locked people have been told.
  if (isHeld()) return true
  if (context.getState() === state) tellWhatItTakes()
  else if (left) context.ui?.toastInfo?.(left)
  return true
}

export function runNow(context: CommandContext, id: string, options?: Pick<CommandArgs, 'kHeld'>): boolean {
  const time = context.playhead?.getTime() ?? context.getState().playheadPosition ?? 0
  return runCommand(id, context, { time, sourceTime: getSourcePlayerTime(), ...options })
}

/** All of it in one record, for callers that take their commands from outside. */
export const commandRegistry = {
  registerCommands,
  getCommand,
  isCommandEnabled,
  listCommands,
  planCommand,
  runCommand,
  clear: () => commands.clear(),
}
