/*
 * Draws the frame and handles of one layer and starts the scale and rotate gestures from them. The
 * layer's box is taken from the evaluated frame, carried by its world matrix into the composition
 * and from there to the screen, so the frame follows any turn or skew. Nothing is changed here; a
 * press hands the stage and the handle to beginTransformGesture.
 */
import type { PointerEvent } from 'react'
import { findLayer, layerTransformAt, mat3TransformPoint, type Vec2 } from '@/common/graphics'
import { layerHitBounds } from '../../hit'
import { useStage } from '../stage'
import { ROTATION_HANDLES, resizeCursor, SCALE_HANDLES } from './handles'
import { beginTransformGesture } from './transformGesture'

/** Screen pixels from a corner to the place where a layer is turned. */
const TURN_DISTANCE = 18

/**
 * Stops the press from also reaching the handlers of surrounding elements. Other buttons pass
 * through untouched.
 */
const onlyLeft = (begin: (event: PointerEvent) => void) => (event: PointerEvent) => {
  if (event.button !== 0) return
  event.stopPropagation()
  begin(event)
}

/** The frame around the selected layer, with all that it is scaled and turned by. */
export function TransformGizmo({ layerId }: { layerId: string }) {
  const stage = useStage()
  const { comp, frame, time, toScreen } = stage
  const layer = findLayer(comp, layerId)
  // The composition has the layer's settings, the frame what is drawn at this time. Without an
  // entry or a box there, no gizmo appears.
  const shown = frame.layers.find(({ id }) => id === layerId)
  const box = shown && layerHitBounds(shown.source)
  if (!layer || !shown || !box) return null

  // Takes shares of the box from 0 to 1: with x at -50 and a width of 100, a u of 1 gives 50.
  const inLayer = ([u, v]: Vec2): Vec2 => [box.x + u * box.w, box.y + v * box.h]
  const onScreen = (point: Vec2) => toScreen(mat3TransformPoint(shown.world, point))
  const middle = onScreen(inLayer([0.5, 0.5]))
  const corners = ROTATION_HANDLES.map((at) => onScreen(inLayer(at)))
  const outline = (
    <svg aria-hidden="true" className="pointer-events-none absolute inset-0 h-full w-full overflow-visible">
      <polygon
        points={corners.map((corner) => corner.join(',')).join(' ')}
        className="fill-none stroke-accent"
      />
    </svg>
  )
  // A locked layer still shows where it is but offers nothing to grab.
  if (layer.switches.locked) return outline

  const beyond = ([x, y]: Vec2): Vec2 => {
    // A corner 30, 40 from the middle has length 50 and moves out to 40.8, 54.4, which is 68 away.
    // The 1 avoids a division by zero when the box shrinks to a point.
    const length = Math.hypot(x - middle[0], y - middle[1]) || 1
    const share = TURN_DISTANCE / length
    return [x + (x - middle[0]) * share, y + (y - middle[1]) * share]
  }
  // Centres a square on a point. A turning circle of 20 placed 18 out begins 8 pixels past the
  // corner, beyond the scale handle there.
  const placed = ([x, y]: Vec2, size: number) => ({
    left: x - size / 2,
    top: y - size / 2,
    width: size,
    height: size,
  })
  // The anchor is a point in the layer's space, like the box, and need not be its middle.
  const anchor = onScreen(layerTransformAt(layer, time).anchor)
  return (
    <div data-gizmo={layerId} className="pointer-events-none absolute inset-0">
      {outline}
      {corners.map((corner, index) => (
        <div
          key={`turn${index}`}
          title="Drehen"
          data-handle="rotate"
          className="pointer-events-auto absolute cursor-grab rounded-full"
          style={placed(beyond(corner), 20)}
          onPointerDown={onlyLeft((event) =>
            beginTransformGesture({ kind: 'rotate', event, stage, layerId }),
          )}
        />
      ))}
      {SCALE_HANDLES.map(({ at, axes }) => {
        // The gesture needs the handle in the layer's space, while the cursor follows from its
        // place on the screen, so that a turned layer gets fitting arrows.
        const handle = inLayer(at)
        const screen = onScreen(handle)
        return (
          <div
            key={at.join()}
            title="Skalieren"
            data-handle={at.join()}
            className="pointer-events-auto absolute border border-accent bg-text"
            style={{ ...placed(screen, 8), cursor: resizeCursor(middle, screen) }}
            onPointerDown={onlyLeft((event) =>
              beginTransformGesture({ kind: 'scale', event, stage, layerId, handle, axes }),
            )}
          />
        )
      })}
      <div className="absolute rounded-full border-2 border-accent" style={placed(anchor, 12)} />
    </div>
  )
}
