/*
 * Puts the picture of the composition on a stage and lays over it the one tool that takes the
 * pointer, along with handles, outlines and the text being written. The view store says which tool
 * and layers are chosen, useViewPlace where the picture lies, and useTextEditing which text is
 * open. These meet in a stage value that the overlays read through context. Later siblings lie
 * above earlier ones, so the order of the overlays decides who gets the pointer.
 */
import { useRef, useState } from 'react'
import { findLayer, type GraphicCompBody, REFUSALS, type Vec2 } from '@/common/graphics'
import { EmptyState } from '@/ui/shell/kit'
import { type GraphicEditor, trackPointerDrag, useGraphicEditor, useSpaceHeld } from '../editing'
import { hitTestLayers } from '../hit'
import { type GraphicTool, graphicViewStore, useGraphicView } from '../view'
import type { ShapeDragKind } from './draw/drawnShape'
import { finishMask, finishPath, finishShape } from './draw/finish'
import { PathDrawTool } from './draw/PathDrawTool'
import { ShapeDragTool } from './draw/ShapeDragTool'
import { effectDrop } from './effectDrop'
import { TransformGizmo } from './gizmo/TransformGizmo'
import { Picture } from './Picture'
import { enterPathEdit } from './path/editedItem'
import { MaskOutlines } from './path/MaskOutlines'
import { PathEditOverlay } from './path/PathEditOverlay'
import { usePathEditTarget } from './path/usePathEditTarget'
import { SafeAreaGuides } from './SafeAreaGuides'
import { pickLayer, SelectOverlay } from './SelectOverlay'
import { StageContext } from './stage'
import { Toolbar } from './Toolbar'
import { TextBoxHandles } from './text/TextBoxHandles'
import { TextEditOverlay } from './text/TextEditOverlay'
import { TextPlaceTool } from './text/TextPlaceTool'
import { useTextEditing } from './text/useTextEditing'
import { useStageValue } from './useStageValue'
import { useViewPlace } from './useViewPlace'

/** The hand: moves the picture as far as the pointer. */
const PanOverlay = ({ offset, onPan }: { offset: Vec2; onPan: (offset: Vec2) => void }) => (
  <div
    data-tool="hand"
    className="absolute inset-0 cursor-grab touch-none active:cursor-grabbing"
    onPointerDown={(event) => {
      // The left button (0) and the middle one (1) pan; the right button stays free.
      if (event.button > 1) return
      event.preventDefault()
      const { clientX, clientY } = event
      // Offset and starting point are those of the press, so each move sets the whole way anew and
      // nothing adds up. From [10, 20], pressed at 100, 100 and now at 130, 90, the offset becomes
      // [40, 10].
      trackPointerDrag((move) =>
        onPan([offset[0] + move.clientX - clientX, offset[1] + move.clientY - clientY]),
      )
    }}
  />
)

const KEY_SCOPE = { 'data-blocks-shortcuts': '', 'data-gfx-key-scope': '' }

/** Shows the composition and lets people work on it by hand. */
export function CompositionViewport() {
  const graphic = useGraphicEditor()
  const { comp, compId } = graphic
  // Viewport is a component of its own so that its hooks can count on a composition; they could
  // not be called after this early return.
  if (!comp || !compId)
    return (
      <div {...KEY_SCOPE} className="grid flex-1 place-items-center">
        <EmptyState icon="movie" message="Keine Komposition" />
      </div>
    )
  return <Viewport graphic={{ ...graphic, comp, compId }} />
}

/**
 * Has to agree with ShapeDragKind by hand: the type guard below vouches for the list, and the
 * compiler doesn't compare the two.
 */
const DRAG_TOOLS: readonly GraphicTool[] = ['rect', 'ellipse', 'star', 'polygon', 'line']
const isDragTool = (tool: GraphicTool): tool is ShapeDragKind => DRAG_TOOLS.includes(tool)

const leavePathEdit = () => graphicViewStore.set({ editingPath: null })

function Viewport({ graphic }: { graphic: GraphicEditor & { comp: GraphicCompBody; compId: string } }) {
  const { comp } = graphic
  const viewport = useRef<HTMLDivElement>(null)
  const { place, part, fits, offset, move, zoomTo } = useViewPlace(viewport, comp.width, comp.height)
  const stage = useStageValue(graphic, viewport, place)
  const [showsSafeAreas, setShowsSafeAreas] = useState(false)
  const isSpaceHeld = useSpaceHeld()
  const tool = useGraphicView((view) => view.tool)
  const selected = useGraphicView((view) => view.selectedLayerIds)
  // Null as well when the selected id is no longer in this composition, which the lookup for
  // MaskOutlines below relies on.
  const single = selected.length === 1 && findLayer(comp, selected[0]) ? selected[0]! : null
  const editedPath = usePathEditTarget(comp, stage.time)
  const writing = useTextEditing(stage)
  const { open } = writing
  // Null while the open text does not belong to a layer yet. The open text's key gives each one a
  // fresh overlay.
  const writtenId = open?.target.kind === 'layer' ? open.target.layerId : null

  // A text layer opens for writing. Anything else, even a spot where no layer was picked, is tried
  // as a path to edit, leaving out locked layers.
  const openLayer = (pointer: { clientX: number; clientY: number }) => {
    const layerId = pickLayer(stage, pointer)
    if (layerId && findLayer(comp, layerId)?.kind === 'text') return writing.edit(layerId)
    const { frame, time, tolerance, lockedIds: exclude } = stage
    enterPathEdit({ frame, comp, pt: stage.toComp(pointer), time, tolerance, exclude })
  }
  // Leaves out everything but unlocked text, so a text lying under another layer can still be hit.
  const hitText = (point: Vec2) => {
    const others = comp.layers.filter(({ kind, switches }) => kind !== 'text' || switches.locked)
    const exclude = new Set(others.map(({ id }) => id))
    return hitTestLayers(stage.frame, point, { tolerance: stage.tolerance, exclude })
  }

  /** Exactly one of them has the pointer, unless the hand lies over it. */
  const tools = () => {
    // Holding space doesn't end up here: the tool stays mounted beneath the hand, and a path begun
    // with it isn't lost.
    if (tool === 'hand') return null
    // The key mounts the tool anew when another shape is chosen, so no state passes from one shape
    // to the next.
    if (isDragTool(tool))
      return (
        <ShapeDragTool key={tool} tool={tool} onCreate={(...drawn) => finishShape(stage, tool, ...drawn)} />
      )
    if (tool === 'pen')
      return <PathDrawTool tool="pen" onFinish={(path, { alt }) => finishPath(stage, path, alt)} />
    // A mask needs exactly one layer, and an unlocked one; otherwise the hint says what is in the
    // way.
    if (tool === 'mask')
      return (
        <PathDrawTool
          tool="mask"
          hint={!single ? 'Ebene auswählen' : stage.lockedIds.has(single) ? REFUSALS.locked : null}
          onFinish={(path) => finishMask(stage, path)}
        />
      )
    if (tool === 'text')
      return <TextPlaceTool hitText={hitText} onEdit={writing.edit} onPlace={writing.place} />
    // Comes after the drawing tools, so each of them takes the pointer even while a path is open
    // for editing.
    if (editedPath) return <PathEditOverlay {...editedPath} onExit={leavePathEdit} />
    return <SelectOverlay onOpen={openLayer} />
  }
  // The transform handles would be in the way of panning and of a path's points. While the framed
  // layer's text is being written they go too, but its mask outlines stay.
  const framed = tool === 'select' && !isSpaceHeld && !editedPath ? single : null
  // The text being written comes first, whichever tool is chosen; otherwise the single selected
  // layer counts, and only with the text tool.
  const framedTextId = writtenId ?? (tool === 'text' ? single : null)

  return (
    <StageContext value={stage}>
      <div {...KEY_SCOPE} className="flex min-h-0 flex-1 flex-col">
        <Toolbar
          fits={fits}
          onZoom={zoomTo}
          showsSafeAreas={showsSafeAreas}
          onToggleSafeAreas={() => setShowsSafeAreas(!showsSafeAreas)}
        />
        <div
          ref={viewport}
          data-gfx-viewport=""
          className="relative min-h-0 flex-1 overflow-hidden bg-surface"
          {...effectDrop(stage)}
        >
          <Picture doc={writing.shownDoc} part={part} />
          {showsSafeAreas && (
            <SafeAreaGuides origin={place.pan} size={[comp.width, comp.height]} zoom={place.zoom} />
          )}
          {tools()}
          {(tool === 'hand' || isSpaceHeld) && <PanOverlay offset={offset} onPan={move} />}
          {framed && framed !== writtenId && <TransformGizmo layerId={framed} />}
          {framed && <MaskOutlines layer={findLayer(comp, framed)!} />}
          {framedTextId && !isSpaceHeld && <TextBoxHandles layerId={framedTextId} />}
          {open && (
            <TextEditOverlay
              key={open.key}
              text={open.text}
              textDoc={open.textDoc}
              world={open.world}
              onChange={open.setText}
              onCommit={open.commit}
            />
          )}
        </div>
      </div>
    </StageContext>
  )
}
