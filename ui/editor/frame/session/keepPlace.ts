import type { EditorHistory } from '@/common/editing'
import { VIEW_FIELDS } from '@/common/project'
import type { PlayheadClock, TimelineZoom } from '@/ui/editor/state'

const RESTS_AFTER_MS = 500

/** Notes where the playhead rests, so that the project opens there the next time. */
export function keepPlace(history: EditorHistory, playhead: PlayheadClock, rests: () => void) {
  const { getState, dispatch } = history
  let timer: ReturnType<typeof setTimeout> | undefined
  const note = () => {
    const time = playhead.getTime()
    if (playhead.playing || time === getState().playheadPosition) return
    dispatch({ type: 'SET_PLAYHEAD_POSITION', payload: time })
    rests()
  }
  const wait = () => {
    if (playhead.playing) return
    clearTimeout(timer)
    timer = setTimeout(note, RESTS_AFTER_MS)
  }
  playhead.subscribeTime(wait)
  playhead.subscribeStatus(wait)
  // The timeline tells where it was scrolled to a little later.
  let seen = getState()
  history.subscribe(() => {
    const now = getState()
    const isOther = VIEW_FIELDS.some((field) => now[field] !== seen[field])
    seen = now
    if (isOther) rests()
  })
}

/** Notes how near the timeline is looked at: the place it is scrolled to counts in these pixels. */
export function keepZoom({ dispatch }: EditorHistory, zoom: TimelineZoom) {
  let timer: ReturnType<typeof setTimeout> | undefined
  zoom.subscribe(() => {
    clearTimeout(timer)
    timer = setTimeout(() => dispatch({ type: 'SET_ZOOM', payload: zoom.pxPerSec }), RESTS_AFTER_MS)
  })
}
