import { ASPECT_RATIOS } from '@/common/geometry'
import { clipsOfFilm, type EditorState } from '@/common/project'

/** How far two ratios of width and height may lie apart. */
const SAME_SHAPE = 0.01

export type Canvas = Pick<EditorState, 'canvasSettings'>

/** The shape of a project, as an order names it. */
export function shapeOf({ canvasSettings }: Canvas): { ratioId?: string } {
  const shape = canvasSettings.width / canvasSettings.height
  const ratio = ASPECT_RATIOS.find(({ width, height }) => Math.abs(width / height - shape) < SAME_SHAPE)
  return ratio ? { ratioId: ratio.id } : {}
}

/** Clips that are there keep their shape; a film beside them fits into it. */
export const settledShape = (state?: EditorState): { ratioId?: string } =>
  state && clipsOfFilm(state).length > 0 ? shapeOf(state) : {}
