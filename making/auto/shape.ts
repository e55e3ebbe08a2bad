import { clipsOfFilm, type EditorState, knownRatioOf } from '@/common/project'
import { type AutoBrief, DEFAULT_AUTO_BRIEF } from './brief'

export type Canvas = Pick<EditorState, 'canvasSettings'>

export function shapeOf({ canvasSettings }: Canvas): { ratioId?: string } {
  const ratioId = knownRatioOf(canvasSettings)
  return ratioId ? { ratioId } : {}
}

/** Who has made an empty project upright wants its film so, unless the form was told otherwise. */
export function inShapeOf(project: EditorState | undefined, brief: AutoBrief): AutoBrief {
  const isOpen = brief.ratioId === DEFAULT_AUTO_BRIEF.ratioId && !brief.chosen?.fields.includes('ratioId')
  return project && isOpen && clipsOfFilm(project).length === 0 ? { ...brief, ...shapeOf(project) } : brief
}

/** Clips that are there keep their shape; a film beside them fits into it. */
export const settledShape = (state?: EditorState): { ratioId?: string } =>
  state && clipsOfFilm(state).length > 0 ? shapeOf(state) : {}
