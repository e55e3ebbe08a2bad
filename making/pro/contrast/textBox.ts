import { type ResponsivePlacement, responsiveShift } from '@/common/frame'
import { canvasOf, type EditorState, type TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'

const CHARACTER_WIDTH = 0.55
const LINE_HEIGHT = 1.2
export const DEFAULT_FONT_SIZE = 48

export interface Box {
  x: number
  y: number
  w: number
  h: number
}

/** About where a text stands on the canvas, in its pixels. */
export function textBox(clip: TimelineClip, state: Pick<EditorState, 'canvasSettings' | 'tracks'>): Box {
  const canvas = canvasOf(state)
  const props = clip.props ?? {}
  const lines = textOf(clip).split(/\r?\n/)
  const size = ((props.fontSize || DEFAULT_FONT_SIZE) * (props.scale || 100)) / 100
  const fit = props.textFit as { w?: number; h?: number } | undefined
  const within = (length: number, limit: number | undefined) =>
    limit && limit > 0 ? Math.min(length, limit) : length
  const w = within(Math.max(...lines.map((line) => [...line].length)) * size * CHARACTER_WIDTH, fit?.w)
  const h = within(lines.length * size * LINE_HEIGHT, fit?.h)
  const placement = props.responsive as ResponsivePlacement | undefined
  const shift = responsiveShift(placement, state.tracks, clip.start, canvas)
  return {
    x: canvas.width / 2 + (props.posX ?? 0) + shift.x - w / 2,
    y: canvas.height / 2 + (props.posY ?? 0) + shift.y - h / 2,
    w,
    h,
  }
}
