/*
 * Shows one path with its points and handles above the viewport and turns presses into edits of
 * it. On each render the stored path is resolved to a path and a matrix into viewport pixels; hits
 * and drawing both go through that matrix. A press looks for a point or handle first and then for
 * the line, and ends in a drag, a changed number of points or the end of editing. Changes are
 * written as commands, so the path on screen comes back through the composition and not from local
 * state.
 */
import { type PointerEvent, useEffect, useEffectEvent, useState } from 'react'
import {
  type BezierPath,
  findProperty,
  type GraphicLayer,
  mat3InvertAffine,
  mat3TransformPoint,
  type Vec2,
} from '@/common/graphics'
import { isTypingTarget } from '@/ui/editor/frame'
import { consume, listen } from '@/ui/shell/kit'
import { trackEditDrag } from '../../editing'
import { noteAction } from '../../keys'
import { pathData } from '../draw/penPath'
import { useStage } from '../stage'
import { resolveEditedPath } from './editedItem'
import {
  deletePathVertex,
  insertPathVertex,
  isZero,
  nearestPointOnPath,
  pathEditHit,
  wholePath,
} from './editPath'
import { pathDrag } from './pathDrag'

/** Screen pixels around a point, a handle or the line within which a press means it. */
const REACH = 6

interface PathEditOverlayProps {
  layer: GraphicLayer
  itemPath: string
  onExit: () => void
}

/** The points of one path with their handles, to be moved, added and taken away. */
export function PathEditOverlay({ layer, itemPath, onExit }: PathEditOverlayProps) {
  const { comp, compId, time, place, run, can, gestures, toView } = useStage()
  const [cursor, setCursor] = useState('default')
  // As an effect event, onExit may be a new function on each render without the key listener being
  // attached again.
  const exit = useEffectEvent(onExit)
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      // A drag takes its Escape for itself.
      if (isTypingTarget(event.target) || gestures.key) return
      if (event.key === 'Escape') {
        consume(event)
        exit()
      } else if (event.key === 'Delete' || event.key === 'Backspace') {
        // The layer must not vanish while somebody works on its points.
        event.preventDefault()
        noteAction('delete', 'key')
      }
    }
    return listen(window, { keydown: press }, true)
  }, [gestures])

  const edited = resolveEditedPath(comp, layer, itemPath, time, place)
  if (!edited) return null
  const { matrix } = edited
  // Filled in once here, so that the drawing below can index both handle lists for each vertex. It
  // is also the object setPath compares with: an edit that gives back its input counts as no
  // change.
  const path = wholePath(edited.path)
  const onScreen = (point: Vec2) => mat3TransformPoint(matrix, point)

  const setPath = (value: BezierPath) => {
    const params = { compId, layerId: layer.id, path: `${itemPath}/path`, value, t: time }
    if (value !== path && can('prop.set', params) === true) run('prop.set', params)
  }
  /** Adds or takes away a point in every key: a path can only change into one with as many. */
  const changePoints = (change: (path: BezierPath) => BezierPath) => {
    const property = `${itemPath}/path`
    const keys = findProperty(layer, property)?.keys ?? []
    // Without keys there is one value for all times, and it is set like any other change.
    if (keys.length === 0) return setPath(change(path))
    // By their ids: keys may lie between frames, where no time names them.
    const values: Record<string, BezierPath> = {}
    for (const { id, v } of keys) {
      // The comparison below is with the filled-in path, so adding missing handles alone does not
      // count as a change of that key.
      const before = wholePath(v as BezierPath)
      const after = change(before)
      if (after !== before) values[id] = after
    }
    const params = { compId, layerId: layer.id, path: property, values }
    if (can('prop.setKeyValues', params) === true) run('prop.setKeyValues', params)
  }
  /** The place on the line that the pointer means. */
  const onLine = (at: Vec2) => {
    // The nearest place is searched in the path's own units, but the reach is in screen pixels, so
    // the distance is measured again on screen. At a scale of 2, a place 4 units away is 8 pixels
    // off and beyond the reach of 6. A matrix without an inverse gives no place at all.
    const inverse = mat3InvertAffine(matrix)
    const nearest = inverse && nearestPointOnPath(path, mat3TransformPoint(inverse, at))
    if (!nearest) return null
    const [x, y] = onScreen(nearest.point)
    return Math.hypot(x - at[0], y - at[1]) <= REACH ? nearest : null
  }

  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    consume(event)
    const start = toView(event)
    const hit = pathEditHit(path, matrix, start, REACH)
    if (hit) {
      // Alt takes away a point only when the point itself is pressed. On a handle it falls through
      // to the drag, where Alt is read anew on each move and frees the handle from its opposite.
      if (event.altKey && hit.part === 'vertex')
        return changePoints((one) => deletePathVertex(one, hit.index))
      // The drag keeps path, matrix and start as they are at the press. Each move applies the
      // whole way from the start, so rounding does not add up and the renders in between do not
      // matter.
      const follow = pathDrag({ run, compId, layerId: layer.id, itemPath, t: time, path, hit, matrix, start })
      return trackEditDrag(
        () => gestures.begin('pathedit'),
        (move, gesture) => follow(toView(move), move.altKey, gesture),
      )
    }
    const nearest = onLine(start)
    // A press away from the line ends the editing; one on the line without Ctrl or Meta changes
    // nothing and keeps it open. A new point goes into the same segment at the same t in each key,
    // even where the keys differ in shape.
    if (!nearest) onExit()
    else if (event.ctrlKey || event.metaKey)
      changePoints((one) => insertPathVertex(one, nearest.segment, nearest.t))
  }
  const hover = (event: PointerEvent) => {
    // The cursor of the press stays for as long as a button is down, even if the pointer gets
    // ahead of the point it drags.
    if (event.buttons !== 0) return
    const at = toView(event)
    const hit = pathEditHit(path, matrix, at, REACH)
    if (hit) setCursor(event.altKey && hit.part === 'vertex' ? 'pointer' : 'move')
    else setCursor((event.ctrlKey || event.metaKey) && onLine(at) ? 'copy' : 'default')
  }

  return (
    <div
      role="application"
      aria-label="Pfad bearbeiten"
      data-blocks-shortcuts=""
      data-path-edit={itemPath}
      className="absolute inset-0 touch-none"
      style={{ cursor }}
      onPointerDown={press}
      onPointerMove={hover}
    >
      <svg aria-hidden="true" className="absolute inset-0 h-full w-full overflow-visible">
        <path d={pathData(path, onScreen)} className="fill-none stroke-accent" />
        {path.vertices.map((vertex, index) => {
          const [x, y] = onScreen(vertex)
          return (
            <g key={index}>
              {[path.inTangents[index]!, path.outTangents[index]!].map((handle, side) => {
                // A zero handle would lie on top of its point, and pathEditHit does not offer it
                // either.
                if (isZero(handle)) return null
                // Handles are stored as offsets from their point, so the sum is transformed and
                // not the handle alone.
                const [hx, hy] = onScreen([vertex[0] + handle[0], vertex[1] + handle[1]])
                return (
                  <g key={side}>
                    <line x1={x} y1={y} x2={hx} y2={hy} className="stroke-accent/70" />
                    <circle cx={hx} cy={hy} r={3} className="fill-surface stroke-accent" />
                  </g>
                )
              })}
              <rect x={x - 3.5} y={y - 3.5} width={7} height={7} className="fill-accent stroke-text" />
            </g>
          )
        })}
      </svg>
    </div>
  )
}
