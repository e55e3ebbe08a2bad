import type { Bounds, GraphicDocument } from '@/common/graphics'
import { GraphicCompView } from '@/ui/render/graphics'
import { useGraphicView } from '../view'
import { useStage } from './stage'

/** Beyond this a larger picture only shows its own pixels larger. */
const MOST_DENSITY = 2

const CHECKERED =
  'repeating-conic-gradient(var(--color-surface-2) 0 25%, var(--color-surface-3) 0 50%) 0 0 / 16px 16px'

/** The composition as it looks, on a ground that shows where it is transparent. */
export function Picture({ doc, part }: { doc: GraphicDocument | null; part: Bounds | null }) {
  const { comp, compId, time, place } = useStage()
  const previewMotionBlur = useGraphicView((view) => view.previewMotionBlur)
  const { zoom, pan } = place
  return (
    <div
      data-gfx-picture=""
      className="absolute top-0 left-0 origin-top-left"
      style={{
        width: comp.width,
        height: comp.height,
        transform: `translate(${pan[0]}px, ${pan[1]}px) scale(${zoom})`,
        background: CHECKERED,
      }}
    >
      <GraphicCompView
        doc={doc}
        compId={compId}
        time={time}
        density={Math.min(MOST_DENSITY, zoom * devicePixelRatio)}
        previewMotionBlur={previewMotionBlur}
        part={part}
        previewContainer={false}
      />
    </div>
  )
}
