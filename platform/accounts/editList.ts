import { isRecord, lookUp, recordIn } from '@/common/basics'
import { type DryRunStep, dryRun, validateTimeline } from '@/common/editing'
import { exportEDL, exportOTIO, type InterchangeProject, withCameraFiles } from '@/common/export/interchange'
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
    ...recordIn(ui),
    projectDuration: Number(duration) || 0,
  }
}

/** As other editing programs get to know a project; what is made here, such as titles, has no file for them. */
function projectOf(body: Body): InterchangeProject {
  const { tracks, canvasSettings, ...state } = stateOf(body)
  const { fps, title, dropFrame, includeGenerated } = body
  const wanted =
    includeGenerated === false
      ? tracks.map((track) => ({ ...track, clips: track.clips.filter(({ mediaId }) => mediaId) }))
      : tracks
  return withCameraFiles({
    ...state,
    tracks: wanted,
    fps: Number(fps) || 30,
    projectName: typeof title === 'string' ? title : state.projectName,
    width: canvasSettings.width,
    height: canvasSettings.height,
    ...(typeof dropFrame === 'boolean' && { dropFrame }),
  })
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
  'export-edl': (body) => ({ edl: exportEDL(projectOf(body)) }),
  otio: (body) => exportOTIO(projectOf(body)),
}

/** Looks at a timeline and tries edits on it, without keeping anything of it. */
export function answerEditList(name: string, body: unknown): unknown {
  const operation = lookUp(OPERATIONS, name)
  if (!operation) throw new ProtocolError('OPERATION_NOT_ALLOWED', 404)
  if (!isRecord(body)) throw new ProtocolError('INVALID_REQUEST')
  return operation(body)
}
