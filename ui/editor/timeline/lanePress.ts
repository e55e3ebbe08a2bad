import { gapAt } from '@/common/project'
import { createStore, type Store } from '@/common/store'
import { HEADER_WIDTH } from './geometry'
import { lanesOnScreen } from './gestures/lanes'
import { followPointer } from './pointerDrag'
import { clipsInRange, marqueeSelection, type Rect, selectAlong } from './selection'
import type { Stage } from './stage'

/** Drawn in the coordinates of the scrolled content. */
export const createMarquee = (): Store<Rect | null> => createStore<Rect | null>(null)

/** A press on the empty part of a lane: cuts, selects along the track or opens a marquee. */
export function pressLane(stage: Stage, marquee: Store<Rect | null>, event: PointerEvent) {
  if (event.button !== 0) return
  // The tools cut and choose in the film, not in the source timeline above it.
  const toolMode = stage.secondary ? 'select' : stage.editor.getState().toolMode
  const lane = (event.target as Element).closest<HTMLElement>('[data-track-id]')
  const track = stage.tracks().find(({ id }) => id === lane?.dataset.trackId)
  const time = stage.frameAt(event.clientX)
  if (track && !track.locked && time >= 0) {
    if (toolMode === 'razor') stage.editor.dispatch({ type: 'SPLIT_ALL_AT_TIME', payload: { time } })
    const along = stage.secondary ? null : selectAlong(stage.editor.getState(), track, time)
    // The gap that was pressed is not meant then.
    if (along) return stage.editor.dispatch(along)
  }
  if (toolMode !== 'razor') startMarquee(stage, marquee, event)
}

/** The empty stretch of a track under the pointer. */
export function gapUnder(stage: Stage, { target, clientX }: { target: EventTarget | null; clientX: number }) {
  const lane = (target as Element | null)?.closest?.<HTMLElement>('[data-track-id]')
  const track = stage.tracks().find(({ id }) => id === lane?.dataset.trackId)
  const time = stage.timeAt(clientX)
  const isFree = track && !track.locked && !track.isMainAudioTrack && !stage.secondary
  return isFree && gapAt(track, time) ? { trackId: track.id, time } : null
}

/** A click between two clips means the gap there; anywhere else none. */
function selectGap(stage: Stage, event: PointerEvent) {
  const gap = gapUnder(stage, event)
  if (gap || stage.editor.getState().selectedGap) stage.editor.dispatch({ type: 'SELECT_GAP', payload: gap })
}

function startMarquee(stage: Stage, marquee: Store<Rect | null>, event: PointerEvent) {
  const { area } = stage
  if (!area) return
  const extend = event.shiftKey || event.ctrlKey || event.metaKey
  const place = ({ clientX, clientY }: { clientX: number; clientY: number }) => {
    const box = area.getBoundingClientRect()
    return { x: clientX - box.left + area.scrollLeft, y: clientY - box.top + area.scrollTop }
  }
  const from = place(event)
  followPointer(event, {
    scrolls: { area, axis: 'both' },
    move(point) {
      const to = place(point)
      marquee.set({
        x1: Math.min(from.x, to.x),
        y1: Math.min(from.y, to.y),
        x2: Math.max(from.x, to.x),
        y2: Math.max(from.y, to.y),
      })
    },
    end() {
      const rect = marquee.get()
      marquee.set(null)
      if (!rect) return selectGap(stage, event)
      const action = marqueeSelection(stage.editor.getState(), caughtBy(stage, area, rect), extend)
      if (action) stage.editor.dispatch(action)
    },
    cancel: () => marquee.set(null),
  })
}

function caughtBy(stage: Stage, area: HTMLElement, rect: Rect): string[] {
  const seconds = (x: number) => (x - HEADER_WIDTH) / stage.editor.zoom.pxPerSec
  const toContent = area.scrollTop - area.getBoundingClientRect().top
  const hit = lanesOnScreen(area, stage.tracks())
    .filter(({ top, bottom }) => rect.y2 >= top + toContent && rect.y1 <= bottom + toContent)
    .map(({ track }) => track)
  const { shyMode } = stage.editor.getState()
  return clipsInRange(hit, Math.max(0, seconds(rect.x1)), seconds(rect.x2), shyMode)
}
