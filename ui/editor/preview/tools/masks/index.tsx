import type { ActiveClip } from '@/common/timeline'
import type { CanvasView } from '../CanvasDrawing'
import { MaskTool } from './MaskTool'
import { PenTool } from './PenTool'
import { ShapeMaskTool } from './ShapeMaskTool'

/** What masks are drawn and moved with on the picture. */
export const MaskTools = (props: CanvasView & { clips: readonly ActiveClip[]; time: number }) => (
  <>
    <ShapeMaskTool {...props} />
    <MaskTool {...props} />
    <PenTool {...props} />
  </>
)
