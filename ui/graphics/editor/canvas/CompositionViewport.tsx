import { GraphicCompView } from '@/ui/graphics/draw'
import { EmptyState } from '@/ui/shell/kit'
import { useGraphicView } from '../view'
import { useGraphicEditor } from '../work'

export function CompositionViewport() {
  const { doc, comp, compId } = useGraphicEditor()
  const time = useGraphicView((view) => view.time)
  if (!comp) return <EmptyState icon="movie" message="Keine Komposition" />
  return (
    <div className="grid min-h-0 flex-1 place-items-center overflow-hidden bg-surface">
      <GraphicCompView doc={doc} compId={compId} time={time} outputScale={0.3} previewContainer={false} />
    </div>
  )
}
