import { type MouseEvent, useCallback, useEffect, useLayoutEffect, useRef } from 'react'
import { usePxPerSec } from '@/ui/editor/state'
import { editorSettings } from '@/ui/settings'
import { alone, listen } from '@/ui/shell/kit'
import { pressEdgeUnder, pressMarkUnder, selectClipUnder } from '../clipPress'
import type { DragPoint } from '../edgeScroll'
import { HEADER_WIDTH } from '../geometry'
import { dragPlayhead } from '../playheadScrub'
import { type Stage, useStage } from '../stage'

/**
 * Scrolls on when the playhead leaves the visible part, but not back when the user has scrolled away while it
 * plays. Playing turns the page; a jump shows what lies on both sides of its aim.
 */
function followPlayhead({ area, editor, secondary }: Stage, before: number, time: number, starts: boolean) {
  if (!area || secondary) return
  const { playing } = editor.playhead
  const width = area.clientWidth - HEADER_WIDTH
  const place = (seconds: number) => seconds * editor.zoom.pxPerSec - area.scrollLeft
  const isVisible = (x: number) => x >= 0 && x <= width
  const x = place(time)
  if (isVisible(x) || (playing && !starts && !isVisible(place(before)))) return
  area.scrollLeft += x - width * (playing ? 0.05 : 0.5)
}

const under = (line: Element, { clientX, clientY }: DragPoint) =>
  document.elementsFromPoint(clientX, clientY).find((element) => !line.contains(element))

/** Double-clicks and menus are meant for what lies under the line. */
function handOn(event: MouseEvent<HTMLElement>) {
  event.stopPropagation()
  const copy = new window.MouseEvent(event.type, event.nativeEvent)
  if (under(event.currentTarget, event.nativeEvent)?.dispatchEvent(copy) === false) event.preventDefault()
}

/** The line over the rows. The clock moves it directly; no time renders anything here. */
export function PlayheadLine() {
  const stage = useStage()
  const { playhead } = stage.editor
  const pxPerSec = usePxPerSec()
  const line = useRef<HTMLDivElement>(null)

  const moveTo = useCallback(
    (time: number) => {
      if (line.current) {
        line.current.style.transform = `translateX(${HEADER_WIDTH + time * stage.editor.zoom.pxPerSec}px)`
      }
    },
    [stage],
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new zoom moves the line
  useLayoutEffect(() => moveTo(playhead.getTime()), [moveTo, playhead, pxPerSec])
  useEffect(() => {
    let last = playhead.getTime()
    let wasPlaying = playhead.playing
    return playhead.subscribeTime(() => {
      const time = playhead.getTime()
      const starts = playhead.playing && !wasPlaying
      wasPlaying = playhead.playing
      if (time === last && !starts) return
      moveTo(time)
      if (!stage.isScrubbing && editorSettings.get('timeline.scrollFollowsPlayhead') !== false)
        followPlayhead(stage, last, time, starts)
      last = time
    })
  }, [moveTo, playhead, stage])

  useEffect(() => {
    const { style } = line.current!
    // Drops, too, are meant for what lies under the line; while something is dragged, no pointer moves.
    const dragstart = () => {
      style.pointerEvents = 'none'
      window.addEventListener('pointermove', () => style.removeProperty('pointer-events'), { once: true })
    }
    return listen(window, { dragstart })
  }, [])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the commands of playback move it by keys
    <div
      ref={line}
      onPointerDown={alone((event) => {
        const { nativeEvent } = event
        if (event.button !== 0) return selectClipUnder(stage, nativeEvent)
        if (pressMarkUnder(stage, nativeEvent) || pressEdgeUnder(stage, nativeEvent)) return
        dragPlayhead(stage, event, () => selectClipUnder(stage, nativeEvent))
      })}
      onDoubleClick={handOn}
      onContextMenu={handOn}
      className="timeline-playhead absolute top-0 bottom-0 left-0 z-20 -ml-1 w-2 cursor-ew-resize"
    >
      <div className="mx-auto h-full w-0.5 bg-playhead" />
    </div>
  )
}
