import { type MouseEvent, type PointerEvent, useRef, useState } from 'react'
import type { EditorAction, Gesture } from '@/common/editing'
import type { MaskVertex, Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useEditor } from '@/ui/editor/state'
import { withVertexNear } from '@/ui/render/geometry'
import { HandSurface, type HandToolProps, useChosenClip } from '../handwork/HandTool'
import { frameSpace } from '../masks/frameSpace'
import { MaskOutline, type MaskPart } from '../masks/MaskOutline'
import { movedBy } from '../masks/movedBy'
import { useDrawnBox } from '../useDrawnBox'
import { useEditDrag } from '../useEditDrag'
import { isRemoving } from '../useToolKeys'
import { middleOfPath, pathOfVertices, verticesOfPath } from './pathPoints'

/** Bends the line that a text runs along. */
export function TextPathTool(props: HandToolProps) {
  const clip = useChosenClip(props.clips, (state) => state.textPathEditingActive)
  const path = clip?.props?.textPath?.pathData
  return clip && path ? <TextPathSurface key={clip.id} {...props} clip={clip} path={path} /> : null
}

interface Drag extends MaskPart {
  edit: Gesture
  from: Point
  vertices: MaskVertex[]
  /** How the clip lay when the drag began: it moves while its line gets another middle. */
  space: ReturnType<typeof frameSpace>
  matrix: DOMMatrix
  place: Pick<ActiveClip, 'props' | 'keyframes'>
}

function TextPathSurface({
  clip,
  path,
  canvas,
  scale,
  pan,
}: HandToolProps & { clip: ActiveClip; path: string }) {
  const { apply, beginGesture, dispatch } = useEditor()
  const drawing = useRef<SVGSVGElement>(null)
  const { drag, ends } = useEditDrag<Drag>()
  const [selected, select] = useState(-1)
  const box = useDrawnBox(clip)
  if (!box) return null
  const space = frameSpace(box, canvas, scale)
  const vertices = verticesOfPath(path, canvas)
  const place = { props: clip.props, keyframes: clip.keyframes }

  /** The text stands around its line's middle, so the clip goes where that went. */
  function store(next: readonly MaskVertex[], { matrix, place }: Pick<Drag, 'matrix' | 'place'>) {
    const pathData = pathOfVertices(next, canvas)
    const middle = middleOfPath(pathData)
    const [x, y] = [middle.x - canvas.width / 2, middle.y - canvas.height / 2]
    const clipId = clip.id
    const shifts = { posX: matrix.a * x + matrix.c * y, posY: matrix.b * x + matrix.d * y }
    const moved = Object.entries(shifts).map(([property, shift]): EditorAction => {
      const keyframes = place.keyframes?.[property]
      if (!keyframes?.length) {
        const value = Number(place.props?.[property] ?? 0) + shift
        return { type: 'UPDATE_CLIP_PROPS', payload: { clipId, props: { [property]: value } } }
      }
      const shifted = keyframes.map((keyframe) => ({ ...keyframe, value: Number(keyframe.value) + shift }))
      return { type: 'SET_KEYFRAMES', payload: { clipId, property, keyframes: shifted } }
    })
    const textPath = { ...clip.props?.textPath, pathData }
    apply([{ type: 'UPDATE_CLIP_PROPS', payload: { clipId, props: { textPath } } }, ...moved], {
      label: 'Textpfad',
    })
  }
  function press(event: PointerEvent, part: MaskPart) {
    if (event.button !== 0) return
    event.stopPropagation()
    event.currentTarget.setPointerCapture(event.pointerId)
    if (part.part === 'vertex') select(part.index)
    const from = space.inPercent(space.at(drawing.current!, event))
    drag.current = {
      ...part,
      edit: beginGesture('Textpfad'),
      from,
      vertices,
      space,
      matrix: box!.matrix,
      place,
    }
  }
  function move(event: PointerEvent) {
    const { current } = drag
    if (!current) return
    const to = current.space.inPercent(current.space.at(drawing.current!, event))
    const way = { x: to.x - current.from.x, y: to.y - current.from.y }
    if (way.x || way.y) store(movedBy(current, way, event.altKey), current)
  }
  const now = { matrix: box.matrix, place }
  function pressTwice(event: MouseEvent, { part }: MaskPart) {
    event.stopPropagation()
    if (part !== 'outline') return
    const at = space.inPercent(space.at(drawing.current!, event as PointerEvent))
    const added = withVertexNear(vertices, at, canvas)
    store(added.vertices, now)
    select(added.index)
  }
  function onKey(event: KeyboardEvent) {
    if (!isRemoving(event)) return false
    if (vertices[selected] && vertices.length > 2) store(vertices.toSpliced(selected, 1), now)
    select(-1)
    return true
  }
  return (
    <HandSurface
      ref={drawing}
      {...{ canvas, scale, pan }}
      testId="text-path-tool"
      hint="Zieh Punkte und Griffe. Ein Doppelklick auf die Linie setzt einen Punkt, Entf nimmt ihn weg."
      onLeave={() => dispatch({ type: 'SET_TEXT_PATH_EDITING', payload: false })}
      onKey={onKey}
      onPointerDown={() => select(-1)}
      onPointerMove={move}
      {...ends}
    >
      <g transform={`translate(${-canvas.width / 2} ${-canvas.height / 2})`}>
        <MaskOutline
          vertices={space.seen(vertices)}
          scale={scale}
          selected={selected}
          isOpen
          showsHandles
          onPress={press}
          onPressTwice={pressTwice}
        />
      </g>
    </HandSurface>
  )
}
