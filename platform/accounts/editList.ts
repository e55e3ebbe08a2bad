import { isRecord } from '@/common/basics'
import { type DryRunStep, dryRun, validateTimeline } from '@/common/editing'
import { lowerPlan } from '@/common/plan'
import { createEditorState, type EditorState } from '@/common/project'
import { ProtocolError } from './records'

export const EDIT_LIST_PATH = '/v1/edl/'

type Body = Record<string, unknown>

/** The project as the request holds it; what it leaves out is as in a fresh one. */
function stateOf({ timeline, compositions, ui }: Body): EditorState {
  if (!isRecord(timeline) || !Array.isArray(timeline.tracks)) throw new ProtocolError('MISSING_TIMELINE')
  const { tracks, trackControls, markers, media, canvasSettings, rippleMode, duration } = timeline
  const given = { tracks, trackControls, markers, media, canvasSettings, rippleMode, compositions }
  const known = Object.entries(given).filter(([, value]) => value !== undefined)
  return {
    ...createEditorState(),
    ...Object.fromEntries(known),
    ...(isRecord(ui) ? ui : {}),
    projectDuration: Number(duration) || 0,
  }
}

const OPERATIONS: Readonly<Record<string, (body: Body) => unknown>> = {
  simulate(body) {
    if (!Array.isArray(body.ops)) throw new ProtocolError('MISSING_OPS')
    return dryRun(stateOf(body), body.ops as DryRunStep[])
  },
  'lower-plan'(body) {
    if (typeof body.planText !== 'string') throw new ProtocolError('MISSING_PLAN')
    return lowerPlan(stateOf(body), body.planText)
  },
  validate: (body) => validateTimeline(stateOf(body)),
}

/** Looks at a timeline and tries edits on it, without keeping anything of it. */
export function answerEditList(name: string, body: unknown): unknown {
  const operation = Object.hasOwn(OPERATIONS, name) ? OPERATIONS[name] : undefined
  if (!operation) throw new ProtocolError('OPERATION_NOT_ALLOWED', 404)
  if (!isRecord(body)) throw new ProtocolError('INVALID_REQUEST')
  return operation(body)
}
