import { type PointerEvent, useEffect } from 'react'
import type { Rect } from '@/common/geometry'
import { type LayoutScene, layOut, matrixOf, throughMatrix } from '@/common/layout'
import { createStore } from '@/common/store'
import { type ActiveClip, isOnlyPlaced } from '@/common/timeline'
import { useDispatch, useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { consume, holdPointer, type Spot } from '@/ui/shell/kit'
import { useEscape } from '../tools/useToolKeys'

/** Percent of the frame. */
type RegionOfInterest = Rect

/** The user is about to draw one. */
export const drawsRegion = createStore(false)

export const isRegion = (value: unknown): value is RegionOfInterest =>
  typeof value === 'object' && value !== null && Number((value as RegionOfInterest).w) > 0

/** Percent: a click that trembles, or a line, is no region. */
const SMALLEST = 1

const within = (value: number) => Math.min(100, Math.max(0, value))

/** The region between two points, whichever way it was drawn. */
const regionBetween = (from: readonly [number, number], to: readonly [number, number]): RegionOfInterest => {
  const [x0, y0, x1, y1] = [...from, ...to].map(within) as [number, number, number, number]
  return { x: Math.min(x0, x1), y: Math.min(y0, y1), w: Math.abs(x1 - x0), h: Math.abs(y1 - y0) }
}

/** Whether a clip's box lies wholly outside; such clips need not be drawn. */
export function isOutside(clip: ActiveClip, region: RegionOfInterest, scene: LayoutScene) {
  const { transitionIn, transitionOut, movement } = clip
  // What was done to a clip, such as a blurred ground around it, may still reach into the region.
  if (transitionIn || transitionOut || movement || !isOnlyPlaced(clip)) return false
  const place = matrixOf(layOut(clip, scene).steps, scene)
  if (!place) return false
  const corners = [-0.5, 0.5].flatMap((x) =>
    [-0.5, 0.5].map((y) => throughMatrix(place, { x: x * scene.width, y: y * scene.height })),
  )
  const [across, down] = [
    corners.map(({ x }) => 50 + (100 * x) / scene.width),
    corners.map(({ y }) => 50 + (100 * y) / scene.height),
  ]
  return (
    Math.min(...across) > region.x + region.w ||
    Math.max(...across) < region.x ||
    Math.min(...down) > region.y + region.h ||
    Math.max(...down) < region.y
  )
}

/** Dims what lies outside of the region, and lets a new one be drawn. */
export function RegionOverlay({ unit }: { unit: number }) {
  const dispatch = useDispatch()
  const region = useEditorSelector((state) => state.regionOfInterest)
  const isDrawing = useStoreSelector(drawsRegion)
  useEscape(() => drawsRegion.set(false), isDrawing)
  // The next project's picture is there to be clicked.
  useEffect(() => () => drawsRegion.set(false), [])

  const startRegionDrag = (event: PointerEvent<HTMLElement>) => {
    consume(event)
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
    const at = (move: Spot) =>
      [((move.clientX - left) / width) * 100, ((move.clientY - top) / height) * 100] as const
    const from = at(event)
    const follow = (move: Spot) => {
      const drawn = regionBetween(from, at(move))
      const isRoomy = Math.min(drawn.w, drawn.h) >= SMALLEST
      dispatch({ type: 'SET_REGION_OF_INTEREST', payload: isRoomy ? drawn : null })
    }
    holdPointer(event, follow, () => drawsRegion.set(false))
  }

  return (
    <>
      {isRegion(region) && (
        <div className="pointer-events-none absolute inset-0 z-[99960] overflow-hidden" data-testid="region">
          <div
            className="absolute border-accent border-dashed"
            style={{
              left: `${region.x}%`,
              top: `${region.y}%`,
              width: `${region.w}%`,
              height: `${region.h}%`,
              borderWidth: unit,
              boxShadow: '0 0 0 20000px rgb(0 0 0 / 70%)',
            }}
          />
        </div>
      )}
      {isDrawing && (
        <div
          data-testid="region-drawing"
          className="absolute inset-0 z-[99996] cursor-crosshair touch-none"
          onPointerDown={startRegionDrag}
        />
      )}
    </>
  )
}
