/*
 * Collects the points of a Bézier path press by press and hands the path on when it is closed or
 * ended. Points are held in composition pixels and turned into screen pixels only for drawing and
 * for the closing test. Each press adds a point and then follows the pointer to set its handles,
 * while two window key listeners end, drop or shorten the path.
 */
import { type PointerEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import type { BezierPath, Vec2 } from '@/common/graphics'
import { isDialogOpen, isTypingTarget } from '@/ui/editor/frame'
import { editorSettings, matchesShortcut } from '@/ui/settings'
import { isStill, listen } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { trackPointerChoice } from '../../editing'
import { noteAction } from '../../keys'
import { useStage } from '../stage'
import { type PenPoint, pathData, penPath } from './penPath'

/** Screen pixels around the first point within which a click closes the path. */
const CLOSE_DISTANCE = 8

interface PathDrawToolProps {
  tool: 'pen' | 'mask'
  onFinish: (path: BezierPath, report: { alt: boolean }) => void
  /** In place of drawing, what has to be done first. */
  hint?: string | null
}

/** Draws a path point by point; a press that is dragged pulls the point's handles out. */
export function PathDrawTool({ tool, onFinish, hint }: PathDrawToolProps) {
  // The key remounts Pen on a change of tool, so that hover, pull and Alt state do not pass from
  // one tool to the other.
  if (!hint) return <Pen key={tool} tool={tool} onFinish={onFinish} />
  return (
    <div className="pointer-events-none absolute inset-0 flex justify-center pt-3">
      <p className="h-fit rounded-lg bg-surface-3 px-3 py-1.5 text-text text-xs shadow-float">{hint}</p>
    </div>
  )
}

function Pen({ tool, onFinish }: Omit<PathDrawToolProps, 'hint'>) {
  const { compId, toPixel, toScreen } = useStage()
  // Keyed by composition and tool, so that a begun mask and a begun pen path do not mix.
  const [points, setPoints] = useKept<readonly PenPoint[]>(`${compId} ${tool}`, [])
  const [hover, setHover] = useState<Vec2 | null>(null)
  const [isPulling, setPulling] = useState(false)
  // Remembers whether Alt was held at any press of this path; finish reports it. The first press
  // resets it.
  const alt = useRef(false)
  const fewest = tool === 'mask' ? 3 : 2

  // penPath still reads the points of this render, so emptying the state first loses nothing.
  const finish = (closed: boolean) => {
    setPoints([])
    onFinish(penPath(points, closed), { alt: alt.current })
  }

  // Enter ends only an open pen path of two points or more; a mask has to be closed by a click.
  const pressKey = useEffectEvent((event: KeyboardEvent) => {
    if (points.length === 0 || isTypingTarget(event.target)) return
    if (event.key === 'Escape') {
      event.preventDefault()
      setPoints([])
    } else if (event.key === 'Enter' && tool === 'pen' && points.length >= 2) {
      event.preventDefault()
      finish(false)
    }
  })
  /** Takes the last point back, and keeps the key from the layers and their history, also when it is held for longer. */
  const takeBack = useEffectEvent((event: KeyboardEvent) => {
    const isUndo = matchesShortcut(event, editorSettings.getShortcut('edit.undo'))
    if (!isUndo && event.key !== 'Delete' && event.key !== 'Backspace') return
    // With no points, a fresh key press is left to others, but the repeats of a held key are still
    // caught. Holding Backspace on two points removes both, and the third repeat does not go on to
    // delete a layer.
    const hasNone = points.length === 0 && !event.repeat
    // During a pull the next move would write the points back from its own copy, so taking back
    // has to wait.
    if (hasNone || isPulling || isTypingTarget(event.target) || isDialogOpen()) return
    event.preventDefault()
    noteAction(isUndo ? 'undo' : 'delete', 'key')
    setPoints(points.slice(0, -1))
  })
  // Effect events read the current points, so both listeners can be attached once and stay.
  useEffect(() => listen(window, { keydown: pressKey }), [])
  useEffect(() => listen(window, { keydown: takeBack }, true), [])

  const closes = (at: Vec2 | null) => {
    const [first] = points
    if (!first || !at || points.length < fewest) return false
    // Measured on the screen, so the target stays equally large at any zoom. An offset of 5 and 6
    // pixels is 7.8 away and closes; 6 and 6 is 8.5 and does not.
    const [a, b] = [toScreen(first.p), toScreen(at)]
    return Math.hypot(a[0] - b[0], a[1] - b[1]) <= CLOSE_DISTANCE
  }

  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    event.preventDefault()
    const p = toPixel(event)
    if (points.length === 0) alt.current = false
    if (event.altKey) alt.current = true
    // Tested before a point is placed, so the closing click adds none. Its Alt key has already
    // been counted.
    if (closes(p)) return finish(true)
    // Builds on the points as they were at the press, so each move replaces the new point instead
    // of adding another.
    const bent = (t: Vec2) => setPoints([...points, { p, t }])
    bent([0, 0])
    setPulling(true)
    trackPointerChoice(
      (move) => {
        const [x, y] = toPixel(move)
        // A click with a slight tremble stays a corner with zero handles.
        if (!isStill(event, move)) bent([x - p[0], y - p[1]])
      },
      (release) => {
        setPulling(false)
        // No release means the press was broken off, and the point it placed goes away again.
        if (!release) setPoints(points)
      },
    )
  }

  const last = points.at(-1)
  const isPulled = ({ t }: PenPoint) => t[0] !== 0 || t[1] !== 0
  return (
    <div
      role="application"
      aria-label={tool === 'mask' ? 'Maske zeichnen' : 'Pfad zeichnen'}
      data-tool={tool}
      className="absolute inset-0 cursor-crosshair touch-none"
      onPointerDown={press}
      onPointerMove={(event) => setHover(toPixel(event))}
      onPointerLeave={() => setHover(null)}
    >
      <svg aria-hidden="true" className="absolute inset-0 h-full w-full overflow-visible">
        <path d={pathData(penPath(points, false), toScreen)} className="fill-none stroke-accent" />
        {last && hover && !isPulling && (
          <path
            d={`M${toScreen(last.p).join(' ')}L${toScreen(hover).join(' ')}`}
            strokeDasharray="4 3"
            className="fill-none stroke-accent/70"
          />
        )}
        {points.map((point, index) => {
          const { p, t } = point
          const [x, y] = toScreen(p)
          // The stored handle is an offset and its twin is the mirror image: p at 100, 100 with t
          // at 0, 80 puts the ends at 100, 20 and 100, 180.
          const [ax, ay] = toScreen([p[0] - t[0], p[1] - t[1]])
          const [bx, by] = toScreen([p[0] + t[0], p[1] + t[1]])
          return (
            <g key={index}>
              {isPulled(point) && (
                <>
                  <line x1={ax} y1={ay} x2={bx} y2={by} className="stroke-accent/70" />
                  <circle cx={ax} cy={ay} r={3} className="fill-accent" />
                  <circle cx={bx} cy={by} r={3} className="fill-accent" />
                </>
              )}
              <rect
                x={x - 3.5}
                y={y - 3.5}
                width={7}
                height={7}
                className={
                  index === 0 && closes(hover) ? 'fill-accent stroke-accent' : 'fill-text stroke-accent'
                }
              />
            </g>
          )
        })}
      </svg>
    </div>
  )
}
