import type { EditorState } from '@/common/project'
import { silent, step } from '../reducer/definition'

type Time = number | null

/** In and out points and the work area are one range shown two ways. */
export const workAreaFromInOut = (start: Time, end: Time) => ({
  timelineInPoint: start,
  timelineOutPoint: end,
  workAreaIn: start ?? 0,
  workAreaOut: end,
  workAreaEnabled: start !== null || end !== null,
})

const inOutFromWorkArea = (start: number, end: Time, enabled: boolean) => ({
  workAreaIn: start,
  workAreaOut: end,
  workAreaEnabled: enabled,
  timelineInPoint: enabled ? (start ?? null) : null,
  timelineOutPoint: enabled ? (end ?? null) : null,
})

type Range = EditorState['ramPreviewRange']

export const rangeActions = {
  /** Behind the Out point another range begins, whose end is still to come. */
  SET_TIMELINE_IN: silent((state, { time }: { time: Time }) => {
    const end = state.timelineOutPoint
    return { ...state, ...workAreaFromInOut(time, time !== null && end !== null && time >= end ? null : end) }
  }),
  /** Before the In point the two change places. */
  SET_TIMELINE_OUT: silent((state, { time }: { time: Time }) => {
    const start = state.timelineInPoint
    const swaps = time !== null && start !== null && time < start
    return { ...state, ...(swaps ? workAreaFromInOut(time, start) : workAreaFromInOut(start, time)) }
  }),
  CLEAR_TIMELINE_IN_OUT: silent((state) => ({ ...state, ...workAreaFromInOut(null, null) })),
  /** Setting an end shows the work area: a range that nobody sees would surprise at the export. */
  SET_WORK_AREA: step((state, payload: { workAreaIn?: number; workAreaOut?: Time }) => ({
    ...state,
    ...inOutFromWorkArea(
      payload.workAreaIn ?? state.workAreaIn,
      payload.workAreaOut === undefined ? state.workAreaOut : payload.workAreaOut,
      true,
    ),
  })),
  TOGGLE_WORK_AREA: step((state) => ({
    ...state,
    ...inOutFromWorkArea(state.workAreaIn, state.workAreaOut, !state.workAreaEnabled),
  })),

  SET_RAM_PREVIEW_BUILDING: silent((state, { building }: { building: boolean }) => ({
    ...state,
    ramPreviewBuilding: building,
  })),
  CLEAR_RAM_PREVIEW: silent((state) => ({
    ...state,
    ramPreviewBuilding: false,
    ramPreviewRange: null,
    renderPreviewSegments: [],
  })),
  SET_RAM_PREVIEW_RANGE: silent((state, { range }: { range: Range }) => ({
    ...state,
    ramPreviewRange: range,
  })),
  SET_RENDER_PREVIEW_SEGMENTS: silent(
    (state, { segments }: { segments: EditorState['renderPreviewSegments'] }) => ({
      ...state,
      renderPreviewSegments: segments,
    }),
  ),
}
