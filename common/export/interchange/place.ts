import { fitInto } from '@/common/geometry'
import { type FlatPlace, savedPictureAt, throughMatrix } from '@/common/layout'
import { mediumOf, type TimelineClip } from '@/common/project'
import type { InterchangeProject } from './source'

type Frame = Pick<InterchangeProject, 'media' | 'width' | 'height'>

/** Parts of a clip's length. */
const LOOKS = [0, 0.3, 0.6, 0.99]
/** Pixels that nobody sees. */
const NEARLY = 0.5

/** Where a clip's picture lies at one time; null where there is more to it, as where a part is cut away. */
function placeAt(clip: TimelineClip, { media, width = 1920, height = 1080 }: Frame, time: number) {
  const frame = { width, height }
  const medium = mediumOf(clip, media)
  const found = savedPictureAt(clip, medium, frame, time)
  if (!found) return null
  const { matrix, seen } = found
  const at = (x: number, y: number) => throughMatrix(matrix, { x, y })
  const [start, right, down, end, middle] = [at(0, 0), at(1, 0), at(0, 1), at(1, 1), at(0.5, 0.5)]
  const across = { x: right.x - start.x, y: right.y - start.y }
  const along = { x: down.x - start.x, y: down.y - start.y }
  const [w, h] = [Math.hypot(across.x, across.y), Math.hypot(along.x, along.y)]
  const isUpright = Math.abs(across.x * along.y - across.y * along.x - w * h) < NEARLY * (w + h)
  const isFlat =
    Math.hypot(start.x + across.x + along.x - end.x, start.y + across.y + along.y - end.y) < NEARLY
  // What is cut away where the frame ends would not be seen anyway.
  const [first, last] = [at(seen.x0, seen.y0), at(seen.x1, seen.y1)]
  const isWhole =
    (seen.x0 <= 0 || first.x <= NEARLY - width / 2) &&
    (seen.y0 <= 0 || first.y <= NEARLY - height / 2) &&
    (seen.x1 >= 1 || last.x >= width / 2 - NEARLY) &&
    (seen.y1 >= 1 || last.y >= height / 2 - NEARLY)
  if (!isUpright || !isFlat || !isWhole) return null
  const whole = fitInto({ width: medium?.width || width, height: medium?.height || height }, frame, 'contain')
  const rotation = (Math.atan2(across.y, across.x) * 180) / Math.PI
  return { ...middle, scaleX: w / whole.width, scaleY: h / whole.height, rotation }
}

/** Where a clip's picture lies from its start to its end; null where it moves. */
export function placeOf(clip: TimelineClip, frame: Frame): FlatPlace | null {
  const [place, ...later] = LOOKS.map((part) => placeAt(clip, frame, clip.start + part * clip.duration))
  const isSame = (other: FlatPlace | null | undefined) =>
    place &&
    other &&
    Math.hypot(other.x - place.x, other.y - place.y) < NEARLY &&
    [other.scaleX - place.scaleX, other.scaleY - place.scaleY].every((more) => Math.abs(more) < 1e-3) &&
    Math.abs(other.rotation - place.rotation) < 0.1
  return place && later.every(isSame) ? place : null
}

/** Whether a picture is shown as every program shows it by itself. */
export const isUnmoved = ({ x, y, scaleX, scaleY, rotation }: FlatPlace) =>
  Math.hypot(x, y) < NEARLY && [scaleX - 1, scaleY - 1, rotation].every((more) => Math.abs(more) < 1e-3)
