import { useRef, useState } from 'react'
import type { GraphicCompBody } from '@/common/graphics'
import { EmptyState } from '@/ui/shell/kit'
import { useGraphicView } from '../view'
import { type GraphicEditor, useGraphicEditor } from '../work'
import { effectDrop } from './effectDrop'
import { TransformGizmo } from './gizmo/TransformGizmo'
import { PanOverlay } from './PanOverlay'
import { Picture } from './Picture'
import { SafeAreaGuides } from './SafeAreaGuides'
import { SelectOverlay } from './SelectOverlay'
import { StageContext } from './stage'
import { Toolbar } from './Toolbar'
import { useSpaceHeld } from './useSpaceHeld'
import { useStageValue } from './useStageValue'
import { useViewPlace } from './useViewPlace'

const KEY_SCOPE = { 'data-blocks-shortcuts': '', 'data-gfx-key-scope': '' }

/** Shows the composition and lets people work on it by hand. */
export function CompositionViewport() {
  const graphic = useGraphicEditor()
  const { comp, compId } = graphic
  if (!comp || !compId)
    return (
      <div {...KEY_SCOPE} className="grid flex-1 place-items-center">
        <EmptyState icon="movie" message="Keine Komposition" />
      </div>
    )
  return <Viewport graphic={{ ...graphic, comp, compId }} />
}

function Viewport({ graphic }: { graphic: GraphicEditor & { comp: GraphicCompBody; compId: string } }) {
  const { comp, doc } = graphic
  const viewport = useRef<HTMLDivElement>(null)
  const { place, fits, offset, setOffset, zoomTo } = useViewPlace(viewport, comp.width, comp.height)
  const stage = useStageValue(graphic, viewport, place)
  const [showsSafeAreas, setShowsSafeAreas] = useState(false)
  const isSpaceHeld = useSpaceHeld()
  const tool = useGraphicView((view) => view.tool)
  const selected = useGraphicView((view) => view.selectedLayerIds)
  const pans = tool === 'hand' || isSpaceHeld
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
          <Picture doc={doc} />
          {showsSafeAreas && (
            <SafeAreaGuides origin={place.pan} size={[comp.width, comp.height]} zoom={place.zoom} />
          )}
          {pans ? <PanOverlay offset={offset} onPan={setOffset} /> : <SelectOverlay onOpen={() => {}} />}
          {tool === 'select' && !isSpaceHeld && selected.length === 1 && (
            <TransformGizmo layerId={selected[0]!} />
          )}
        </div>
      </div>
    </StageContext>
  )
}
