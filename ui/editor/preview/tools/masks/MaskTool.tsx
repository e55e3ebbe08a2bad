/*
 * Lets the points, handles and outline of a mask that already exists be dragged on the picture.
 * The shared maskEditing store names the clip and the mask; the outer component looks both up
 * among the clips it is given and mounts the surface only when both are found and the select tool
 * is in hand. A press notes the part, the starting place and the outline as it was, and each move
 * works out a new outline from that noted start. Results go to the keyframe at the playhead if the
 * path is keyed, otherwise to the mask itself.
 */
import { type PointerEvent, useEffect, useRef } from 'react'
import { actionWith, type Gesture } from '@/common/editing'
import type { BezierMask, MaskVertex, Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useEditor, useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { autoSmoothMaskVertices, maskPointsAt, rotoBezierHandles, withVertexNear } from '@/ui/render/geometry'
import { kept } from '@/ui/shell/store'
import { CanvasDrawing, type CanvasView } from '../CanvasDrawing'
import { useDrawnBox } from '../useDrawnBox'
import { useEditDrag } from '../useEditDrag'
import { isRemoving, useToolKeys } from '../useToolKeys'
import { editMask, inAllOutlines, maskEditing, selectMaskVertex } from './editing'
import { frameSpace } from './frameSpace'
import { MaskOutline, type MaskPart } from './MaskOutline'
import { movedBy } from './movedBy'

/** The mask that is worked on, with its points, on the picture. */
export function MaskTool({ clips, ...view }: CanvasView & { clips: readonly ActiveClip[] }) {
  const { clipId, maskId } = useStoreSelector(maskEditing)
  const chosen = useEditorSelector((state) => state.selectedClipIds.join())
  const isPutAway = useEditorSelector((state) => state.toolMode !== 'select')
  // Whoever chooses other clips, or more of them, goes on with those; this is away while the film plays.
  useEffect(() => {
    // The effect also runs on mounting, so the last choice is held outside the component: coming
    // back with the same clips chosen leaves the mask in work, while other clips put it down.
    if (kept.get('masked clips') !== chosen) editMask('', null)
    kept.set('masked clips', chosen)
  }, [chosen])
  const clip = clips.find(({ id }) => id === clipId)
  const mask = clip?.bezierMasks?.find(({ id }) => id === maskId)
  // The key gives another mask a fresh surface, so no half-finished drag carries over to it.
  return clip && mask && !isPutAway ? <MaskSurface key={mask.id} {...view} clip={clip} mask={mask} /> : null
}

/**
 * Missing handles count like zero ones, so a point without handle fields is a corner too.
 */
const isCorner = ({ inX, inY, outX, outY }: MaskVertex) => !inX && !inY && !outX && !outY

function MaskSurface({ clip, mask, ...view }: CanvasView & { clip: ActiveClip; mask: BezierMask }) {
  const { canvas, scale } = view
  const { beginGesture, dispatch } = useEditor()
  const drawing = useRef<SVGSVGElement>(null)
  const { drag, ends } = useEditDrag<
    MaskPart & { edit: Gesture; from: Point; vertices: readonly MaskVertex[] }
  >()
  const selected = useStoreSelector(maskEditing, ({ vertexIndex }) => vertexIndex)
  const box = useDrawnBox(clip)
  const time = clip.timelineClipTime
  const vertices = maskPointsAt(mask, time)
  const target = { clipId: clip.id, maskId: mask.id }
  const update = (updates: Partial<BezierMask>) =>
    dispatch({ type: 'UPDATE_BEZIER_MASK', payload: { ...target, updates } })
  /** Where the path is keyed, as it is at the playhead. */
  const store = (vertices: MaskVertex[]) =>
    mask.keyframes?.vertices?.length
      ? dispatch(actionWith('SET_BEZIER_MASK_KEYFRAME', { ...target, time, vertices }))
      : update({ vertices })

  // Removing takes the same index out of each outline with as many points, so keyed outlines stay
  // matched. Three points must remain. With a locked mask or no point chosen nothing is removed,
  // yet the key still counts as used and the choice is cleared.
  useToolKeys((event) => {
    if (event.key === 'Escape') editMask('', null)
    else if (!isRemoving(event)) return false
    else if (vertices[selected] && vertices.length > 3 && !mask.locked)
      update(inAllOutlines(mask, vertices.length, (all) => all.toSpliced(selected, 1)))
    selectMaskVertex(-1)
    return true
  })

  // This has to stay below the hooks, which React needs in the same order on each render.
  if (!box) return null
  const space = frameSpace(box, canvas, scale)
  const percentAt = (event: PointerEvent) => space.inPercent(space.at(drawing.current!, event))

  function press(event: PointerEvent, part: MaskPart) {
    if (event.button !== 0 || mask.locked) return
    event.stopPropagation()
    // Capture keeps the moves coming when the pointer leaves the small point or handle.
    event.currentTarget.setPointerCapture(event.pointerId)
    if (part.part === 'vertex') selectMaskVertex(part.index)
    drag.current = { ...part, edit: beginGesture('Bezier-Maske'), from: percentAt(event), vertices }
  }
  function move(event: PointerEvent) {
    const current = drag.current
    if (!current) return
    const to = percentAt(event)
    // Measured from the press, not from the last move: pressed at 40 and now at 47, the way is 7,
    // and a point noted at 10 lands on 17 however many moves lay between.
    const way = { x: to.x - current.from.x, y: to.y - current.from.y }
    // With Alt a handle moves alone; otherwise the opposite one becomes its mirror image.
    if (way.x || way.y) store(movedBy(current, way, event.altKey))
  }
  function pressTwice(event: PointerEvent | React.MouseEvent, { part, index }: MaskPart) {
    if (mask.locked) return
    event.stopPropagation()
    if (part === 'outline') {
      const at = percentAt(event as PointerEvent)
      const added = withVertexNear(vertices, at, { ...canvas, feather: mask.feather })
      store(added.vertices)
      return selectMaskVertex(added.index)
    }
    // A point or one of its handles, pressed twice, switches between corner and curve. Smoothing
    // needs the neighbours and so runs over the whole outline, but only this point is taken from
    // it.
    const vertex = vertices[index]!
    const bent = isCorner(vertex)
      ? autoSmoothMaskVertices(vertices)[index]!
      : { ...vertex, inX: 0, inY: 0, outX: 0, outY: 0 }
    store(vertices.with(index, bent))
  }

  return (
    <CanvasDrawing ref={drawing} {...view} className="z-30">
      <g data-testid="mask-tool" onPointerMove={move} {...ends}>
        <MaskOutline
          vertices={space.seen(mask.rotoBezier ? rotoBezierHandles(vertices, mask.closed) : vertices)}
          scale={scale}
          selected={selected}
          isLocked={Boolean(mask.locked)}
          showsHandles={!mask.rotoBezier}
          onPress={press}
          onPressTwice={pressTwice}
        />
      </g>
    </CanvasDrawing>
  )
}
