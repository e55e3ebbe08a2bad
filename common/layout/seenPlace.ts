import { hundredths, numberOr } from '@/common/basics'
import { cropOf, fitInto, type Size } from '@/common/geometry'
import type { ClipProps, MediaItem, Point, TimelineClip } from '@/common/project'
import { isFree } from './inFrame'
import { fitOf } from './picture'
import { savedPictureAt, throughMatrix } from './pictureAt'
import { newShapeOf } from './reframe'

export type Fit = 'contain' | 'cover'

const PLAIN = { scale: 100, posX: 0, posY: 0 } as const
type Medium = MediaItem | undefined

const isCropped = ({ props = {} }: TimelineClip) => cropOf(props).some((side) => side > 0)
const turnOf = ({ props }: TimelineClip) => numberOr(props?.rotation) % 180

/** Whether a picture lies in the frame by itself, and stands still there. */
function isByItself(clip: TimelineClip): boolean {
  const { props = {}, keyframes } = clip
  const isAskew = newShapeOf(clip) && turnOf(clip) % 90 !== 0
  const isLaid = (props.splitLayout ?? 'none') !== 'none' || props.clipRect || isAskew
  return isFree(clip) && !keyframes?.rotation?.length && !isLaid
}

/** What fills its frame is cropped by that: the same picture, cropped by its own sides. */
export function croppedByItself(clip: TimelineClip, medium: Medium, frame: Size): ClipProps {
  const { width, height } = medium ?? {}
  if (!width || !height || fitOf(clip) === 'contain' || !isCropped(clip) || !isByItself(clip)) return {}
  const place = savedPictureAt({ ...clip, animation: undefined }, medium, frame)
  if (!place) return {}
  const { x0, y0, x1, y1 } = place.seen
  const [cropTop, cropRight, cropBottom, cropLeft] = [y0, 1 - x1, 1 - y1, x0].map((side) =>
    hundredths(100 * side),
  )
  const [filling, whole] = (['cover', 'contain'] as const).map((fit) =>
    fitInto({ width, height }, frame, fit),
  )
  const { x, y } = throughMatrix(place.matrix, { x: 0.5, y: 0.5 })
  return {
    fitMode: 'contain',
    cropTop,
    cropRight,
    cropBottom,
    cropLeft,
    scale: hundredths((numberOr(clip.props?.scale, 100) * filling!.width) / whole!.width),
    posX: hundredths(x),
    posY: hundredths(y),
  }
}

/** The middle of what is left of a cropped picture that lies by itself, around which that turns; null for all others. */
export function croppedMiddle(clip: TimelineClip, medium: Medium, frame: Size): Point | null {
  if (!medium?.width || !isCropped(clip) || !isByItself(clip)) return null
  const place = savedPictureAt({ ...clip, animation: undefined }, medium, frame)
  if (!place) return null
  const { x0, y0, x1, y1 } = place.seen
  return throughMatrix(place.matrix, { x: (x0 + x1) / 2, y: (y0 + y1) / 2 })
}

/** How much larger a turned picture has to be to cover a place. */
export function coveringZoom(picture: Size, place: Size, rotation: number): number {
  const angle = (rotation * Math.PI) / 180
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  return Math.max(
    (place.width * cos + place.height * sin) / picture.width,
    (place.width * sin + place.height * cos) / picture.height,
  )
}

/**
 * Where what is seen of a cropped or turned picture is whole in the frame, or fills that; null for all others, of which
 * their fit alone says so.
 */
export function seenPlace(clip: TimelineClip, medium: Medium, frame: Size, fit: Fit): ClipProps | null {
  if (!medium?.width || !medium.height || !isByItself(clip) || !(isCropped(clip) || turnOf(clip))) return null
  const own: ClipProps = { fitMode: 'contain', ...croppedByItself(clip, medium, frame) }
  const props = { ...clip.props, ...own, ...PLAIN }
  const place = savedPictureAt({ ...clip, animation: undefined, props }, medium, frame)
  if (!place) return null
  const { x0, y0, x1, y1 } = place.seen
  const at = (x: number, y: number) => throughMatrix(place.matrix, { x, y })
  const [corner, right, down, middle] = [at(x0, y0), at(x1, y0), at(x0, y1), at((x0 + x1) / 2, (y0 + y1) / 2)]
  const seen = {
    width: Math.hypot(right.x - corner.x, right.y - corner.y),
    height: Math.hypot(down.x - corner.x, down.y - corner.y),
  }
  const turn = turnOf(clip)
  const zoom = fit === 'cover' ? coveringZoom(seen, frame, turn) : 1 / coveringZoom(frame, seen, turn)
  return {
    ...own,
    scale: hundredths(100 * zoom),
    posX: hundredths(-middle.x * zoom),
    posY: hundredths(-middle.y * zoom),
  }
}

/** The same for any picture. */
export const fittedPlace = (clip: TimelineClip, medium: Medium, frame: Size, fit: Fit): ClipProps =>
  seenPlace(clip, medium, frame, fit) ?? { fitMode: fit, ...PLAIN }

/** Pixels, or percent. */
const UNSEEN = 0.1

/** Whether a picture is whole in the frame, or fills that, as it is seen; null where it lies otherwise. */
export function seenFit(clip: TimelineClip, medium: Medium, frame: Size): Fit | null {
  if (!isByItself(clip)) return null
  const now = { fitMode: 'contain', ...PLAIN, ...clip.props, ...croppedByItself(clip, medium, frame) }
  const isAt = (fit: Fit) => {
    const place = fittedPlace(clip, medium, frame, fit)
    return (
      now.fitMode === place.fitMode &&
      (['scale', 'posX', 'posY'] as const).every(
        (name) => Math.abs(numberOr(now[name]) - numberOr(place[name])) < UNSEEN,
      )
    )
  }
  return (['contain', 'cover'] as const).find(isAt) ?? null
}
