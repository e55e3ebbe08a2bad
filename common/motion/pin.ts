import { asTransform, homographyBetween, type Quad, type Size } from '@/common/geometry'
import type { ClipProps, Point, TimelineClip } from '@/common/project'

/** The corners of a surface that a clip is pinned to, clockwise; each has keyframes for X and Y, in percent of the frame. */
export const PIN_CORNERS = ['cornerPinTL', 'cornerPinTR', 'cornerPinBR', 'cornerPinBL'] as const

export const PIN_KEYS = PIN_CORNERS.flatMap((corner) => [`${corner}X`, `${corner}Y`])

/** Whether a clip lies on a surface instead of having a place of its own. */
export const isPinned = ({ props, keyframes }: Pick<TimelineClip, 'props' | 'keyframes'>): boolean =>
  PIN_KEYS.every((name) => props?.[name] !== undefined || keyframes?.[name]?.length)

/** The corners of a box around the middle of a frame. */
export const cornersOf = ({ width, height }: Size): Quad => [
  { x: -width / 2, y: -height / 2 },
  { x: width / 2, y: -height / 2 },
  { x: width / 2, y: height / 2 },
  { x: -width / 2, y: height / 2 },
]

/** How a clip is tilted so that it lies on its surface; empty for one that is pinned to nothing. */
export function pinTransform(props: ClipProps, frame: Size): string {
  const values = PIN_KEYS.map((key) => props[key] as number | undefined)
  if (!values.every((value) => Number.isFinite(value))) return ''
  const corners = PIN_CORNERS.map(
    (_, i): Point => ({
      x: (values[2 * i]! / 100 - 0.5) * frame.width,
      y: (values[2 * i + 1]! / 100 - 0.5) * frame.height,
    }),
  )
  const move = homographyBetween(cornersOf(props.cornerPinSize ?? frame), corners)
  return move ? asTransform(move) : ''
}
