import { messageOf, recordIn } from '@/common/basics'
import { type EditorState, findClip, type TimelineClip } from '@/common/project'
import { isHeld } from '../ops/locks'
import { leavesTimes } from '../ops/moments'
import { newOverlap } from '../ops/overlaps'
import { settled } from '../ops/settled'
import { editorReducer, isHeldByLock } from '../reducer/reducer'
import { definitionOf, type EditorAction } from '../reducer/table'
import { MUST_CHANGE, NAMED } from './rules'

/** One change to try out; results carry its id. */
export interface DryRunStep {
  id: string
  type: string
  payload?: unknown
  idSeed?: string
  takesAlong?: boolean
}

export interface DryRunResult {
  id: string
  type: string
  /** "rejected" breaks a rule, "no_effect" would do nothing; both refuse. "same" was so already. */
  status: 'ok' | 'same' | 'no_effect' | 'rejected'
  message?: string
  code?: string
  /** How things really come to be, where that differs from what was asked or was left open. */
  resolved?: Record<string, unknown>
  /** Fields of the payload that change nothing. */
  ignoredFields?: string[]
  findings?: { message: string; severity?: 'error' | 'warning' }[]
}

export interface DryRun {
  results: DryRunResult[]
  report: { steps: number; refused: number }
}

type Verdict = Omit<DryRunResult, 'id' | 'type'>

const seconds = (value: number) => `${Number(value.toFixed(3))}s`
const spanOf = ({ start, duration }: TimelineClip) => `[${seconds(start)}..${seconds(start + duration)}]`

const refuse = (code: string, message: string): Verdict => ({ status: 'rejected', code, message })

/** Why a change left everything as it was. */
function unchanged(state: EditorState, action: EditorAction, payload: Record<string, unknown>): Verdict {
  const named = typeof payload.clipId === 'string' ? findClip(state.tracks, payload.clipId) : null
  if (isHeldByLock(state, action) || (named && isHeld(named.track, named.clip)))
    return refuse(
      'LOCKED',
      `${action.type} would change what is locked, or part a picture from its locked sound — unlock the clip or its track first`,
    )
  for (const [field, word, code] of NAMED) {
    const id = payload[field]
    if (typeof id !== 'string') continue
    const isThere =
      word === 'clip' ? findClip(state.tracks, id) : state.tracks.some((track) => track.id === id)
    if (!isThere) return refuse(code, `${word} ${id} not found`)
  }
  if (!MUST_CHANGE.has(action.type)) return { status: 'same' }
  return {
    status: 'no_effect',
    code: 'NO_EFFECT',
    message: `${action.type} would change nothing — check its times and ids against list_state`,
  }
}

function placed(after: EditorState, payload: Record<string, unknown>): Verdict {
  const asked = payload.clip as TimelineClip | undefined
  const found = asked && findClip(after.tracks, asked.id)
  if (!found || found.clip.start === asked.start) return { status: 'ok' }
  const { start } = found.clip
  const message = `clip ${asked.id} was placed at ${seconds(start)}: ${seconds(asked.start)} is taken on track ${found.track.id}`
  return {
    status: 'ok',
    resolved: { start, relocated: true, trackId: found.track.id },
    findings: [{ severity: 'warning', message }],
  }
}

const idsIn = (state: EditorState) => state.tracks.flatMap(({ clips }) => clips.map(({ id }) => id))

/** Ids that a change makes anew each time are not known before it is done. */
function newClipIds(before: EditorState, after: EditorState, again: () => EditorState): string[] {
  const old = new Set(idsIn(before))
  const added = idsIn(after).filter((id) => !old.has(id))
  if (added.length === 0) return []
  const second = new Set(idsIn(again()))
  return added.filter((id) => second.has(id))
}

function judge(before: EditorState, after: EditorState, action: EditorAction, makesRoom: boolean): Verdict {
  const payload = recordIn(action.payload)
  if (leavesTimes(before, after))
    return after === before ? unchanged(before, action, payload) : { status: 'ok' }
  const overlap = !makesRoom && newOverlap(before, after)
  if (overlap) {
    const [one, other] = overlap
    return refuse(
      'OVERLAP',
      `clip ${other.id} ${spanOf(other)} would lie on clip ${one.id} ${spanOf(one)} — clips on one track may not overlap`,
    )
  }
  if (action.type === 'ADD_CLIP_TO_TRACK') return placed(after, payload)
  const ids = newClipIds(before, after, () => editorReducer(before, action))
  return { status: 'ok', ...(ids.length > 0 && { resolved: { newClipIds: ids } }) }
}

/** Tries changes on a copy, one after the other as the editor would, and says what comes of each. */
export function dryRun(state: EditorState, steps: readonly DryRunStep[]): DryRun {
  let now = state
  const results = steps.map(({ id, type, payload, idSeed, takesAlong }, index): DryRunResult => {
    // A longer clip lies on the next one until that has been moved away.
    const makesRoom = steps[index + 1]?.type === 'CLEANUP_TRACK_OVERLAPS'
    if (!definitionOf(type))
      return { id, type, ...refuse('UNKNOWN_ACTION', `the editor knows no action ${type}`) }
    const action = { type, payload, ...(idSeed && { idSeed }), takesAlong } as EditorAction
    try {
      const edited = editorReducer(now, action)
      // Thousands of clips may get another look, each in a step of its own.
      const after = leavesTimes(now, edited) ? edited : settled(now, edited)
      const verdict = judge(now, after, action, makesRoom)
      if (verdict.status === 'ok') now = after
      return { id, type, ...verdict }
    } catch (error) {
      return { id, type, ...refuse('INVALID', `${type} cannot be done like this: ${messageOf(error)}`) }
    }
  })
  const refused = results.filter(({ status }) => status === 'rejected' || status === 'no_effect').length
  return { results, report: { steps: steps.length, refused } }
}
