import type { FrameRate, GraphicCompBody } from '@/common/graphics'
import type { EditGesture, GraphicEditor } from '../../editing'

/** What the curves need to be changed. */
export interface GraphDesk extends Pick<GraphicEditor, 'run' | 'can'> {
  compId: string
  fps: FrameRate
  getComp: () => GraphicCompBody | null
  begin: (kind: string) => EditGesture
}
