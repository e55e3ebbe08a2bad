import { useCallback, useEffect, useLayoutEffect, useRef } from 'react'
import { usePxPerSec } from '@/ui/editor/state'
import { HEADER_WIDTH } from '../geometry'
import { startPlayheadScrub } from '../playhead-scrub'
import { type Stage, useStage } from '../stage'

/** Scrolls on when the playhead leaves the visible part, but not back when the user has scrolled away. */
function followPlayhead(stage: Stage, before: number, time: number) {
  const { area, editor } = stage
  if (!area) return
  const width = area.clientWidth - HEADER_WIDTH
  const place = (seconds: number) => seconds * editor.zoom.pxPerSec - area.scrollLeft
  const isVisible = (x: number) => x >= 0 && x <= width
  const x = place(time)
  if (isVisible(x) || (editor.playhead.playing && !isVisible(place(before)))) return
  area.scrollLeft += x - width * 0.05
}

/** The line over the rows. The clock moves it directly; no time renders anything here. */
export function PlayheadLine() {
  const stage = useStage()
  const { playhead } = stage.editor
  const pxPerSec = usePxPerSec()
  const line = useRef<HTMLDivElement>(null)
  const scrubbing = useRef(false)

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
    return playhead.subscribeTime(() => {
      const time = playhead.getTime()
      if (time === last) return
      moveTo(time)
      if (!scrubbing.current) followPlayhead(stage, last, time)
      last = time
    })
  }, [moveTo, playhead, stage])

  return (
    <div
      ref={line}
      onPointerDown={(event) => {
        event.stopPropagation()
        scrubbing.current = true
        startPlayheadScrub(stage, event.nativeEvent, moveTo, () => {
          scrubbing.current = false
        })
      }}
      className="absolute top-0 bottom-0 left-0 z-20 -ml-1 w-2 cursor-ew-resize"
    >
      <div className="mx-auto h-full w-0.5 bg-playhead" />
    </div>
  )
}
