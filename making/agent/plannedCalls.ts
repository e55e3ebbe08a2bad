import { isNumber, isRecord } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import type { EditorState } from '@/common/project'
import { timelineEnd } from '@/common/timeline'
import { describeChanges } from './changeLines'
import type { AgentToolResult, ToolInput } from './types'
import { type View, viewOf } from './view'

/** Something that a call has brought into the project. */
interface Made {
  /** The list that it stands in. */
  kind: string
  id: string
  /** Of a clip: seconds. */
  start?: number
}

/** A call that waits for the user's word. It is made anew on the film of that moment, where everything gets new ids. */
export interface PlannedCall {
  name: string
  input: ToolInput
  /** What it does, for people. */
  label: string
  made: readonly Made[]
  /** Which of that its answer names, by field. */
  named: Readonly<Record<string, string>>
  /** Whether all its clips begin in the film or right behind it. */
  isWithin: boolean
  /** Where the playhead stood and what was selected: that is what many calls mean. Older chats don't know it. */
  view?: View
}

/** Effects of a clip name theirs differently; parts of a graphic's layer have one as their name in paths. */
const idOf = (entry: unknown) =>
  isRecord(entry) ? (entry.id ?? entry.instanceId ?? entry.matchName) : undefined

/** Such as "opacity", which every layer has. */
const isPlainName = (id: string) => /^_?[a-z]+$/i.test(id)

function madeBetween(was: unknown, is: unknown, kind = ''): Made[] {
  if (is === was || typeof is !== 'object' || is === null) return []
  if (!Array.isArray(is)) {
    const old = isRecord(was) ? was : {}
    return Object.entries(is).flatMap(([key, value]) => madeBetween(old[key], value, key))
  }
  const known = new Map((Array.isArray(was) ? was : []).map((entry) => [idOf(entry), entry]))
  return is.flatMap((entry) => {
    const id = idOf(entry)
    const start = isRecord(entry) ? entry.start : undefined
    const isNew = typeof id === 'string' && !known.has(id)
    const own =
      isNew && !(kind === 'children' && isPlainName(id))
        ? [{ kind, id, ...(isNumber(start) && { start }) }]
        : []
    return [...own, ...madeBetween(known.get(id), entry, kind)]
  })
}

interface Change {
  before: EditorState
  after: EditorState
  actions: readonly EditorAction[]
  result: AgentToolResult
}

export function plannedCall(
  { name, input }: Pick<PlannedCall, 'name' | 'input'>,
  { before, after, actions, result }: Change,
): PlannedCall {
  const made = madeBetween(before, after)
  const ids = new Set(made.map(({ id }) => id))
  const named = Object.entries(result).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string' && ids.has(entry[1]),
  )
  const end = timelineEnd(before.tracks)
  return {
    name,
    input,
    label: describeChanges(actions, before).join(', '),
    made,
    named: Object.fromEntries(named),
    isWithin: made.every(({ start = 0 }) => start <= end),
    view: viewOf(before),
  }
}

/** The new ids of what a call had made when it was planned, as far as both times brought the same. */
export function newIds(planned: PlannedCall, now: PlannedCall): [string, string][] {
  const kinds = new Set(planned.made.map(({ kind }) => kind))
  const pairs = [...kinds].flatMap((kind) => {
    const [then, anew] = [planned, now].map(({ made }) => made.filter((one) => one.kind === kind))
    return then!.length === anew!.length ? then!.map(({ id }, at) => [id, anew![at]!.id] as const) : []
  })
  const answered = Object.entries(planned.named).flatMap(([field, id]) =>
    now.named[field] ? [[id, now.named[field]] as const] : [],
  )
  return [...pairs, ...answered].map(([then, anew]) => [then, anew])
}

/** What a model wrote, with the ids of now, also in paths. */
export function withNewIds<Value>(value: Value, ids: ReadonlyMap<string, string>): Value {
  if (typeof value === 'string')
    return value
      .split('/')
      .map((part) => ids.get(part) ?? part)
      .join('/') as Value
  if (Array.isArray(value)) return value.map((entry) => withNewIds(entry, ids)) as Value
  if (!isRecord(value)) return value
  return Object.fromEntries(
    Object.entries(value).map(([key, entry]) => [key, withNewIds(entry, ids)]),
  ) as Value
}
