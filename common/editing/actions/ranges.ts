import { type Time, workAreaFromInOut } from '../ops/range'
import { silent, step } from '../reducer/definition'

/** Behind the end another range begins, whose own end is still to come. */
const beginningAt = (start: Time, end: Time) =>
  workAreaFromInOut(start, start !== null && end !== null && start >= end ? null : end)

/** An end before the beginning changes places with it, and at it frames that picture; at the first one nothing ends. */
const endingAt = (start: Time, end: Time, fps: number) =>
  start !== null && end !== null && end <= start
    ? workAreaFromInOut(end, end < start ? start : end + 1 / fps)
    : workAreaFromInOut(start, end || null)

interface WorkArea {
  workAreaIn?: number
  workAreaOut?: Time
}

export const rangeActions = {
  SET_TIMELINE_IN: silent((state, { time }: { time: Time }) => ({
    ...state,
    ...beginningAt(time, state.timelineOutPoint),
  })),
  SET_TIMELINE_OUT: silent((state, { time }: { time: Time }) => ({
    ...state,
    ...endingAt(state.timelineInPoint, time, state.fps),
  })),
  CLEAR_TIMELINE_IN_OUT: silent((state) => ({ ...state, ...workAreaFromInOut(null, null) })),
  /** Setting an end shows the work area: a range that nobody sees would surprise at the export. */
  SET_WORK_AREA: step((state, { workAreaIn = state.workAreaIn, workAreaOut }: WorkArea) => ({
    ...state,
    ...(workAreaOut === undefined
      ? beginningAt(workAreaIn, state.workAreaOut)
      : endingAt(workAreaIn, workAreaOut, state.fps)),
  })),
  TOGGLE_WORK_AREA: step((state) => ({
    ...state,
    workAreaEnabled: !state.workAreaEnabled,
    timelineInPoint: state.workAreaEnabled ? null : state.workAreaIn,
    timelineOutPoint: state.workAreaEnabled ? null : state.workAreaOut,
  })),

  CLEAR_RAM_PREVIEW: silent((state) => ({
    ...state,
    ramPreviewBuilding: false,
    ramPreviewRange: null,
    renderPreviewSegments: [],
  })),
}
