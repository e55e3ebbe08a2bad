import { generateId, messageOf, recordIn, withIdsFrom } from '@/common/basics'
import {
  changedAlone,
  type DryRunResult,
  dryRun,
  type EditOptions,
  type EditorAction,
  faultOfChanges,
  isOffScreen,
  markOffScreen,
  type OpenProject,
  placesAll,
} from '@/common/editing'
import { valuesEqual } from '@/common/graphics'
import { untilStopped } from '@/making/model'
import type { TimelineCheck } from '../check'
import type { KnownPlaces } from '../places'
import type { ReplyTimes } from '../replyTimes'
import type { AgentTool, AgentToolResult, FilmTime, ParsedToolCall, ToolInput } from '../types'
import { agentTool } from '.'
import { alongWith, movedBehind } from './along'
import { hardCutWarnings } from './core/transition'
import { type Place, readFields } from './fields'
import { isGiven, listed, refuse, UNCHANGED, withWarnings } from './input'
import { onEachOtherWarnings } from './onEachOther'
import { outsideWarnings } from './outside'
import { loudMusicWarnings } from './sound/givingWay'
import { endWarnings } from './tail'

const warningsOf = ({ warnings }: Record<string, unknown>): string[] =>
  Array.isArray(warnings) ? warnings : []

interface Meant {
  /** From which the ids come of what it makes. */
  ids?: string
  /** Where the call was made for an earlier film. */
  timeNow?: Place['timeNow']
  /** What it can't do without; tools of a run know the rest from the request. */
  required?: AgentTool['required']
}

/** Runs a tool; whatever it raises is its refusal. */
export async function runTool(
  tool: AgentTool,
  project: OpenProject,
  input: ToolInput,
  { ids = generateId('call'), timeNow, required = [] }: Meant = {},
): Promise<AgentToolResult> {
  try {
    const notes: string[] = []
    const { fps } = project.state()
    const read = readFields(tool.input, recordIn(input), { notes, fps, timeNow })
    // Nothing is a value, too, where a tool takes any.
    const missing = required.filter((name) =>
      tool.input[name]?.type ? !isGiven(read[name]) : !(name in read),
    )
    if (missing.length > 0) refuse(`missing: ${listed(missing)}`)
    const fields = await withIdsFrom(ids, () => tool.run(project, read)).value
    return { ok: true, ...fields, ...withWarnings([...notes, ...warningsOf(fields)]) }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}

/** What a film may have come to by a change that nobody sees here. */
const LOOKS = [outsideWarnings, onEachOtherWarnings, hardCutWarnings, loudMusicWarnings, endWarnings]

const takingAlong = (action: EditorAction): EditorAction => ({ ...action, takesAlong: true })
const isRefused = ({ status }: DryRunResult) => status === 'rejected' || status === 'no_effect'

/** How things come to be, such as the ids of new clips. */
function resolvedIn(results: readonly DryRunResult[]): object {
  const newClipIds = results.flatMap(({ resolved }) => resolved?.newClipIds ?? [])
  const all = results.map(({ resolved }) => resolved)
  return Object.assign({}, ...all, newClipIds.length > 0 && { newClipIds })
}

interface Execution extends Meant {
  project: OpenProject
  check: TimelineCheck
  /** How the changes stand in the history. */
  step?: EditOptions
  /** Where others edit the project at the same time. */
  places?: KnownPlaces
  /** Where the call came together with others. */
  times?: ReplyTimes
}

const only = (result: AgentToolResult) => ({ result, hasChanged: false })

/** Runs one built-in call: its changes are tried out first, then all of them are made or none. */
export async function executeToolCall(
  call: Pick<ParsedToolCall, 'id' | 'name' | 'input'>,
  { project, check, step, places, times, ids = generateId('call'), timeNow }: Execution,
) {
  const tool = agentTool(call.name)
  if (!tool) return only({ ok: false, error: `unknown tool: ${call.name}` })
  const collected: EditorAction[] = []
  const collecting: OpenProject = { ...project, apply: (added) => void collected.push(...added) }
  if (isOffScreen(project)) markOffScreen(collecting)
  const given: [FilmTime, number][] = []
  const noted: Place['timeNow'] = (kind, time) => {
    given.push([kind, time])
    return time
  }
  const { required } = tool
  const result = await runTool(tool, collecting, call.input, { ids, timeNow: timeNow ?? noted, required })
  const actions = collected.map((action, at) => ({ idSeed: `${ids}_${at}`, ...action }))
  if (!result.ok || actions.length === 0) return only(result)

  const before = project.state()
  const steps = actions.map(({ type, payload, idSeed }, index) => ({
    id: `${call.id}#${index}`,
    type,
    idSeed,
    payload: payload ?? {},
  }))
  const answer = await untilStopped(check(before, steps), project.signal)
  // The check takes a while; who stopped the run or closed the project meanwhile wants no more changes.
  if (!answer || project.signal.aborted)
    return only({ ok: false, error: 'stopped before the change was made' })
  // What the editor itself would not do must not pass as done.
  const { results } = 'unchecked' in answer ? dryRun(before, steps) : answer
  const told = 'unchecked' in answer ? { checked: false, checkError: answer.error } : { checked: true }
  const refused = results.find(({ status }) => status === 'rejected') ?? results.find(isRefused)
  if (refused) {
    const { type, code, message } = refused
    const error = message || `${type} was refused by the timeline checker`
    return only({ ok: false, checked: told.checked, error, ...(code && { code }) })
  }
  const findings = results.flatMap((entry) => entry.findings ?? []).map(({ message }) => message)
  const ignoredFields = results.flatMap((entry) => entry.ignoredFields ?? [])
  const made = {
    ...result,
    ...resolvedIn(results),
    ...told,
    ...(ignoredFields.length > 0 && { ignoredFields }),
  }
  try {
    const then = project.state()
    const after = changedAlone(then, actions)
    const fault =
      times?.newsFor(actions, then, given) ?? places?.newsFor(actions, then) ?? faultOfChanges(then, after)
    if (fault) return only({ ok: false, error: fault })
    if (valuesEqual(then, after)) return only({ ...made, note: UNCHANGED })
    project.apply(actions.map(takingAlong), step)
    const now = project.state()
    places?.follow(then, now)
    times?.follow(then)
    const along = actions.every(placesAll) ? {} : alongWith(then, after, now, result.clipId)
    const found = LOOKS.flatMap((look) => look(then, now))
    const warnings = [...warningsOf(result), ...findings, ...warningsOf(along), ...found]
    const moved = movedBehind(then, now)
    return { result: { moved, ...made, ...along, ...withWarnings(warnings) }, hasChanged: true }
  } catch (error) {
    return only({ ok: false, error: messageOf(error) })
  }
}
