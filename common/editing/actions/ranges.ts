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

/** Behind the end another range begins, whose own end is still to come. */
const beginningAt = (start: Time, end: Time) =>
  workAreaFromInOut(start, start !== null && end !== null && start >= end ? null : end)

/** An end before the beginning changes places with it; at the first picture nothing ends. */
const endingAt = (start: Time, end: Time) =>
  start !== null && end !== null && end < start
    ? workAreaFromInOut(end, start)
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
    ...endingAt(state.timelineInPoint, time),
  })),
  CLEAR_TIMELINE_IN_OUT: silent((state) => ({ ...state, ...workAreaFromInOut(null, null) })),
  /** Setting an end shows the work area: a range that nobody sees would surprise at the export. */
  SET_WORK_AREA: step((state, { workAreaIn = state.workAreaIn, workAreaOut }: WorkArea) => ({
    ...state,
    ...(workAreaOut === undefined
      ? beginningAt(workAreaIn, state.workAreaOut)
      : endingAt(workAreaIn, workAreaOut)),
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
