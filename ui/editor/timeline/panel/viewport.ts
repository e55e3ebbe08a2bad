import { type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import { isMainTrack, type TimelineTrack } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { useEditorSelector, usePxPerSec, useStoreSelector } from '@/ui/editor/state'
import { listen, wheelZoom, whenResized } from '@/ui/shell/kit'
import { HEADER_WIDTH, ROW_HEIGHT, RULER_HEIGHT, rowWindow, SUMMARY_HEIGHT, viewWindow } from '../geometry'
import type { Stage } from '../stage'
import { classifyWheel } from '../wheel'
import { rowTops } from './rowTops'

const SAVE_AFTER = 500

const keep = <T>(current: T, next: T): T => (shallowEqual(current, next) ? current : next)

/** The visible part of the lanes, in steps, so that most scroll frames render nothing. */
export function useVisiblePart(area: RefObject<HTMLElement | null>, { editor, secondary }: Stage) {
  const [visible, setVisible] = useState(() => ({
    view: viewWindow(0, 0),
    rows: rowWindow(0, window.innerHeight),
  }))
  useEffect(() => {
    const element = area.current
    if (!element) return
    let frame = 0
    let saving: ReturnType<typeof setTimeout> | undefined
    const measure = () => {
      frame = 0
      setVisible((current) =>
        keep(current, {
          view: keep(current.view, viewWindow(element.scrollLeft, element.clientWidth)),
          rows: keep(current.rows, rowWindow(element.scrollTop, element.clientHeight)),
        }),
      )
    }
    const onScroll = () => {
      frame ||= requestAnimationFrame(measure)
      clearTimeout(saving)
      // The source timeline's place would take the film's.
      if (secondary) return
      saving = setTimeout(
        () => editor.dispatch({ type: 'SET_SCROLL_POSITION', payload: element.scrollLeft }),
        SAVE_AFTER,
      )
    }
    const unwatch = whenResized(element, measure)
    const stop = listen(element, { scroll: onScroll }, { passive: true })
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(saving)
      unwatch()
      stop()
    }
  }, [area, editor, secondary])
  return visible
}

/** Brings the saved place back when a project opens. */
export function useSavedScroll(area: RefObject<HTMLElement | null>, saved: number) {
  useLayoutEffect(() => {
    const element = area.current
    if (element && saved > 0 && element.scrollLeft === 0) element.scrollLeft = saved
  }, [area, saved])
}

/** Scrolls up or down when a row is out of sight. */
function showRow({ area, editor }: Stage, rows: readonly TimelineTrack[], index: number) {
  const top = rowTops(rows, editor.getState().trackControls)[index]
  if (!area || top === undefined) return
  const room = Math.max(0, area.clientHeight - RULER_HEIGHT - SUMMARY_HEIGHT - ROW_HEIGHT)
  if (top < area.scrollTop || top > area.scrollTop + room) area.scrollTop = top - room / 2
}

export const showRowOf = (stage: Stage, rows: readonly TimelineTrack[], clipId: string | null) =>
  showRow(
    stage,
    rows,
    rows.findIndex(({ clips }) => clips.some(({ id }) => id === clipId)),
  )

/** Brings the playhead into the middle when it is out of sight. */
function showPlayhead({ area, editor }: Stage) {
  if (!area) return
  const room = area.clientWidth - HEADER_WIDTH
  const x = editor.playhead.getTime() * editor.zoom.pxPerSec
  if (x < area.scrollLeft || x > area.scrollLeft + room) area.scrollLeft = x - room / 2
}

/**
 * A new track comes into sight, as the film's own does below many others when a project opens, and the
 * playhead when a project or another composition is opened.
 */
export function useNewInSight(stage: Stage, rows: readonly TimelineTrack[]) {
  const compositionId = useEditorSelector((state) => state.activeCompositionId)
  const [last] = useState(() => ({ compositionId, ids: new Set(rows.map(({ id }) => id)) }))
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, as it opens
  useLayoutEffect(() => {
    showRow(stage, rows, rows.findIndex(isMainTrack))
    if (stage.area?.scrollLeft === 0) showPlayhead(stage)
  }, [])
  useLayoutEffect(() => {
    const added = rows.filter(({ id }) => !last.ids.has(id))
    const isOther = last.compositionId !== compositionId
    last.ids = new Set(rows.map(({ id }) => id))
    last.compositionId = compositionId
    if (!isOther && added.length === 1 && rows.length > 1) showRow(stage, rows, rows.indexOf(added[0]!))
    if (!isOther && added.length > 1) showRowOf(stage, rows, stage.editor.getState().selectedClipId)
    if (isOther) showPlayhead(stage)
  }, [rows, compositionId, last, stage])
}

/**
 * Wheel and zoom. The time under the pointer stays there while the wheel zooms; other zooms keep the
 * playhead in place, or the left edge while the playhead is out of sight.
 */
export function useWheelAndZoom(panel: RefObject<HTMLElement | null>, stage: Stage) {
  const pxPerSec = usePxPerSec()
  const [anchor] = useState(() => ({ pointer: null as number | null, pxPerSec }))

  useLayoutEffect(() => {
    const { area } = stage
    const before = anchor.pxPerSec
    anchor.pxPerSec = pxPerSec
    if (!area || before === pxPerSec) return
    const playhead = stage.editor.playhead.getTime() * before - area.scrollLeft
    const middle = (area.clientWidth - HEADER_WIDTH) / 2
    const offset = anchor.pointer ?? (Math.abs(playhead - middle) > middle ? middle : playhead)
    anchor.pointer = null
    area.scrollLeft = ((area.scrollLeft + offset) / before) * pxPerSec - offset
  }, [anchor, pxPerSec, stage])

  const aim = useStoreSelector(stage.editor.zoom.aim)
  useLayoutEffect(() => {
    const { area } = stage
    if (!area || !aim || stage.secondary) return
    const margin = (area.clientWidth - HEADER_WIDTH) * 0.05
    area.scrollLeft = aim.start * stage.editor.zoom.pxPerSec - margin
  }, [aim, stage])

  const sought = useStoreSelector(stage.editor.zoom.sought)
  useLayoutEffect(() => {
    const { area } = stage
    if (!area || !sought || stage.secondary) return
    const room = area.clientWidth - HEADER_WIDTH
    const left = sought.time * stage.editor.zoom.pxPerSec
    // At the very edge nobody sees what begins there.
    if (left < area.scrollLeft || left > area.scrollLeft + room * 0.95) area.scrollLeft = left - room / 2
  }, [sought, stage])

  useEffect(() => {
    const element = panel.current
    if (!element) return
    const onWheel = (event: WheelEvent) => {
      const { area } = stage
      if (!area || (event.target as Element).closest('[data-scrolls]')) return
      const { kind, delta } = classifyWheel(event)
      if (kind === 'none') return
      event.preventDefault()
      if (kind === 'zoom') {
        anchor.pointer = Math.max(0, event.clientX - area.getBoundingClientRect().left - HEADER_WIDTH)
        stage.editor.zoom.zoomIn(wheelZoom(delta))
      } else if (kind === 'vertical') area.scrollTop += delta
      else area.scrollLeft += delta
    }
    return listen(element, { wheel: onWheel }, { passive: false })
  }, [anchor, panel, stage])
}
