import { ASPECT_RATIOS } from '@/common/geometry'
import { clipsOfFilm, type EditorState } from '@/common/project'
import { type AutoBrief, DEFAULT_AUTO_BRIEF } from './brief'

/** How far two ratios of width and height may lie apart. */
const SAME_SHAPE = 0.01

export type Canvas = Pick<EditorState, 'canvasSettings'>

export function shapeOf({ canvasSettings }: Canvas): { ratioId?: string } {
  const shape = canvasSettings.width / canvasSettings.height
  const ratio = ASPECT_RATIOS.find(({ width, height }) => Math.abs(width / height - shape) < SAME_SHAPE)
  return ratio ? { ratioId: ratio.id } : {}
}

/** Who has made an empty project upright wants its film so, unless the form was told otherwise. */
export function inShapeOf(project: EditorState | undefined, brief: AutoBrief): AutoBrief {
  const isOpen = brief.ratioId === DEFAULT_AUTO_BRIEF.ratioId && !brief.chosen?.fields.includes('ratioId')
  return project && isOpen && clipsOfFilm(project).length === 0 ? { ...brief, ...shapeOf(project) } : brief
}

/** Clips that are there keep their shape; a film beside them fits into it. */
export const settledShape = (state?: EditorState): { ratioId?: string } =>
  state && clipsOfFilm(state).length > 0 ? shapeOf(state) : {}
