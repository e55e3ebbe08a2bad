import { mostOf } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import {
  aspectRatioOf,
  canvasOf,
  clipsOfFilm,
  createEditorState,
  type EditorState,
  type MediaItem,
  sizeOfRatio,
} from '@/common/project'

/** Slower and faster ones are time lapses and slow motion. */
const USUAL_FPS = { from: 23, to: 61 }
const SHAPES = new Set(['16:9', '9:16', '1:1', '4:5', '4:3', '3:4'])

/**
 * An empty film gets the rate and shape of its videos, unless somebody has chosen others; the plan may wish for another
 * shape.
 */
export function frameActions(state: EditorState, sources: readonly MediaItem[]): EditorAction[] {
  if (clipsOfFilm(state).length > 0) return []
  const usual = createEditorState()
  const canvas = canvasOf(state)
  const isUsualShape = aspectRatioOf(canvas) === aspectRatioOf(canvasOf(usual))
  const rates = sources.flatMap(({ fps = 0 }) => (fps >= USUAL_FPS.from && fps <= USUAL_FPS.to ? [fps] : []))
  const shapes = sources.flatMap(({ width = 0, height = 0 }) =>
    width && height ? [aspectRatioOf({ width, height })] : [],
  )
  const [fps, aspectRatio] = [mostOf(rates), mostOf(shapes.filter((shape) => SHAPES.has(shape)))]
  const settings = {
    ...(fps && state.fps === usual.fps && { fps }),
    ...(aspectRatio && isUsualShape && { aspectRatio, ...sizeOfRatio(aspectRatio, canvas) }),
  }
  return Object.keys(settings).length > 0 ? [actionWith('SET_CANVAS_SETTINGS', settings)] : []
}
