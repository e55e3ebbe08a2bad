import { clipAtTime, middleAt, placementOf } from '@/common/layout'
import type { Box } from '@/common/plan'
import { canvasOf, type EditorState, type TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import type { ActiveClip } from '@/common/timeline'

const CHARACTER_WIDTH = 0.55
const LINE_HEIGHT = 1.2
export const DEFAULT_FONT_SIZE = 48

/** About where a text is seen on the canvas at a time of the film, in its pixels. */
export function textBox(
  clip: TimelineClip,
  { tracks, ...state }: Pick<EditorState, 'canvasSettings' | 'tracks'>,
  time: number,
): Box {
  const { width, height } = canvasOf(state)
  const active = (one: TimelineClip) => clipAtTime({ ...one, animation: undefined } as ActiveClip, time)
  const isThere = ({ start, duration }: TimelineClip) => start <= time && time < start + duration
  const clips = tracks.flatMap((track) => track.clips.filter(isThere).map(active))
  const now = active(clip)
  const middle = middleAt(now, { width, height, time, fps: 30, clips, tracks })
  const props = clip.props ?? {}
  const lines = textOf(clip).split(/\r?\n/)
  const size = ((props.fontSize || DEFAULT_FONT_SIZE) * (placementOf(now).scale || 100)) / 100
  const fit = props.textFit?.fixed ? props.textFit : undefined
  const within = (length: number, limit: number | null | undefined) =>
    limit && limit > 0 ? Math.min(length, limit) : length
  const w = within(Math.max(...lines.map((line) => [...line].length)) * size * CHARACTER_WIDTH, fit?.w)
  const h = within(lines.length * size * LINE_HEIGHT, fit?.h)
  return { x: width / 2 + middle.x - w / 2, y: height / 2 + middle.y - h / 2, w, h }
}
