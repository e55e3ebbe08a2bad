import { clamp, hundredths, mapValues, numberOr, pick } from '@/common/basics'
import { croppedPart, fitInto, type Size } from '@/common/geometry'
import { keyframeValueAt } from '@/common/keyframes'
import { fitOf, hiddenRoom, isFree, isInFrame, partShift, seenPlace, wholePictureOf } from '@/common/layout'
import { type ClipProps, type Composition, clipIs, type MediaItem, type TimelineClip } from '@/common/project'
import { nestedComposition } from '@/common/timeline'
import type { Laid } from './looks'
import type { Frames } from './newFormat'

const SIDES = [
  { name: 'posX', along: 'width', at: 'x', flip: 'flipH', part: 'fitX' },
  { name: 'posY', along: 'height', at: 'y', flip: 'flipV', part: 'fitY' },
] as const
const NAMES = ['scale', 'posX', 'posY'] as const
/** So little more fills the frame, instead of leaving a dark line. */
const NARROW_BARS = 1.1

const sizesOf = ({ props = {}, keyframes = {} }: TimelineClip) =>
  (keyframes.scale?.length ? keyframes.scale.map(({ value }) => value) : [props.scale]).map((size) =>
    numberOr(size, 100),
  )

const isEnlarged = (clip: TimelineClip) => sizesOf(clip).some((size) => size > 100)

/** The size of a picture that lies in the frame as it is; null for all others. */
function pictureSize(clip: TimelineClip, medium?: Partial<Size>): Size | null {
  const { clipRect, splitLayout = 'none' } = clip.props ?? {}
  const { width, height } = medium ?? {}
  const isLaid = splitLayout !== 'none' || clipRect || !clipIs(clip, 'fitted') || !isInFrame(clip)
  return width && height && !isLaid ? { width, height } : null
}

/** Whether a composition is like one picture: in it are whole ones alone, and no titles, which stand elsewhere in another frame. */
export function isOnePicture(clip: TimelineClip, compositions: readonly Composition[]): boolean {
  const shown = nestedComposition(clip, compositions)
  if (!shown) return false
  // One that contains itself ends.
  const others = compositions.filter((one) => one !== shown)
  return shown.tracks.every(({ clips }) =>
    clips.every((inner) => {
      const isWhole = clipIs(inner, 'fitted') && fitOf(inner) === 'contain' && !isEnlarged(inner)
      return inner.type === 'audio' || (isWhole && (inner.type !== 'precomp' || isOnePicture(inner, others)))
    }),
  )
}

/** The box that is seen of a picture, in pixels from the middle of its clip. */
export function boxOf(props: ClipProps, { width, height }: Size, size: number, shift = { x: 0, y: 0 }) {
  const part = croppedPart({ width: width * size, height: height * size }, props)
  const x = part.x + (props.flipH ? -1 : 1) * shift.x * size
  const y = part.y + (props.flipV ? -1 : 1) * shift.y * size
  const angle = (numberOr(props.rotation, 0) * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  // One that was only straightened, by up to ten degrees, is as large as before.
  const [along, across] = Math.abs(cos * sin) < 0.17 ? [Math.round(cos), Math.round(sin)] : [cos, sin]
  return {
    width: Math.abs(along * part.width) + Math.abs(across * part.height),
    height: Math.abs(across * part.width) + Math.abs(along * part.height),
    x: cos * x - sin * y,
    y: sin * x + cos * y,
  }
}

function sizesIn(clip: TimelineClip, medium: Size, { from, to }: Frames) {
  const picture = wholePictureOf(clip, medium) ?? medium
  return { before: fitInto(picture, from, fitOf(clip)), after: fitInto(picture, to, 'contain') }
}

/** By how much a picture has to grow in another frame to show all that was seen of it, or to fill that if it did. */
function growthIn(clip: TimelineClip, medium: Size, frames: Frames): number {
  const { from, to } = frames
  const { props = {} } = clip
  const { before, after } = sizesIn(clip, medium, frames)
  const sizes = sizesOf(clip)
  // What comes out of nothing isn't meant to be seen as small as that.
  const least = Math.min(100, Math.max(...sizes))
  const ways = sizes
    .filter((size) => size >= least)
    .map((size) => {
      const box = boxOf(props, before, size / 100)
      const way = (fitOf(clip) === 'cover' ? Math.max : Math.min)(
        ...SIDES.map(({ along }) => to[along] / Math.min(from[along], box[along])),
      )
      const filling = Math.max(way, ...SIDES.map(({ along }) => to[along] / box[along]))
      return size > 100 && filling < NARROW_BARS * way ? filling : way
    })
  return (Math.max(...ways) * before.width) / after.width
}

const isMoved = ({ props = {}, keyframes = {} }: TimelineClip) =>
  NAMES.slice(1).some((name) => props[name] || keyframes[name]?.length)

/** Share of the frame; a smaller picture lies within another one, and is no film that was moved a little. */
const LARGEST_INSET = 0.5

/** Whether a picture was made small and put somewhere, as over another one. */
export const isSmallPicture = (clip: TimelineClip) =>
  Math.max(...sizesOf(clip)) <= 100 * LARGEST_INSET && (isMoved(clip) || !isInFrame(clip))

/**
 * By how much a picture has to grow that is laid anew: enlarged on a part of it, or cropped or turned and still from edge to
 * edge. What else is left of one lies in the frame like a picture of that shape.
 */
function growthAnew(clip: TimelineClip, item: MediaItem | undefined, medium: Size, frames: Frames) {
  const { props = {} } = clip
  const { from, to } = frames
  const growth = growthIn(clip, medium, frames)
  if (fitOf(clip) === 'cover') return isMoved(clip) && isEnlarged(clip) ? growth : null
  const box = boxOf(props, sizesIn(clip, medium, frames).before, Math.max(...sizesOf(clip)) / 100)
  const reaches = (share: number) => SIDES.some(({ along }) => box[along] > share * from[along] + 1)
  const isWide = SIDES.some(({ along }) => box[along] >= from[along] - 1)
  if (reaches(1) || (!isMoved(clip) && (isWide || sizesOf(clip).every((size) => size === 100)))) return growth
  const [before, after] = [from, to].map((frame) => seenPlace(clip, item, frame, 'contain')?.scale)
  return before && after && reaches(LARGEST_INSET) ? after / before : null
}

/** Where an enlarged picture shows the same part in a frame of another size; null for all others. */
export function enlargedInFormat(
  clip: TimelineClip,
  item: MediaItem | undefined,
  frames: Frames,
): Laid | null {
  const { from, to } = frames
  // A composition's picture is as large as its frame.
  const medium = pictureSize(clip, clip.type === 'precomp' ? from : item)
  const growth = medium && growthAnew(clip, item, medium, frames)
  if (!growth) return null
  const { props = {}, keyframes = {} } = clip
  const { before, after } = sizesIn(clip, medium, frames)
  const valueAt = (name: (typeof NAMES)[number], time: number) =>
    keyframeValueAt(keyframes, name, time, numberOr(props[name], name === 'scale' ? 100 : 0))
  const valueIn = (name: (typeof NAMES)[number], time: number) => {
    const size = valueAt('scale', time) / 100
    const side = SIDES.find((one) => one.name === name)
    if (!side) return hundredths(100 * size * growth)
    const { along, at } = side
    const old = boxOf(props, before, size, partShift(clip, medium, from))
    const now = boxOf(props, after, size * growth)
    const place = valueAt(name, time) + old[at]
    // Where there was room beside it, the place was one in the frame.
    const hadRoom = old[along] < from[along] - 1
    const there = place * (hadRoom ? to[along] / from[along] : now[along] / old[along])
    const most = hadRoom ? Math.abs(now[along] - to[along]) / 2 : Math.max(0, now[along] - to[along]) / 2
    const wasInside = Math.abs(place) <= Math.abs(old[along] - from[along]) / 2 + 1
    return hundredths((wasInside ? clamp(there, -most, most) : there) - now[at])
  }
  return {
    props: {
      ...Object.fromEntries(NAMES.map((name) => [name, valueIn(name, 0)])),
      ...(fitOf(clip) === 'cover' && { fitMode: 'contain' }),
    },
    keyframes: mapValues(pick(keyframes, NAMES), (list, name) =>
      list?.map((one) => ({ ...one, value: valueIn(name, one.time) })),
    ),
  }
}

/** How a picture fills its frame with the part that it shows, where it was enlarged on that, cropped or turned. */
export function enlargedToFill(clip: TimelineClip, medium: MediaItem | undefined, frame: Size): ClipProps {
  const place = seenPlace(clip, medium, frame, 'cover')
  if (place) return place
  const { props = {} } = clip
  const size = isFree(clip) && isEnlarged(clip) ? pictureSize(clip, medium) : null
  if (!size || fitOf(clip) === 'cover') return {}
  const [whole, filling] = [fitInto(size, frame, 'contain'), fitInto(size, frame, 'cover')]
  const now = numberOr(props.scale, 100) / 100
  const scale = Math.max(1, (now * whole.width) / filling.width)
  const room = hiddenRoom(size, frame)
  const places = SIDES.flatMap(({ name, along, flip, part }) => {
    const way = ((numberOr(props[name], 0) / now) * filling[along]) / whole[along]
    const side = props[flip] ? -1 : 1
    const shown = room[along] > 1 ? clamp(0.5 - (side * way) / room[along], 0, 1) : 0.5
    const rest = (way - side * room[along] * (0.5 - shown)) * scale
    const most = ((scale - 1) * frame[along]) / 2
    return [
      [part, hundredths(100 * shown)],
      [name, hundredths(clamp(rest, -most, most))],
    ]
  })
  return { scale: hundredths(100 * scale), ...Object.fromEntries(places) }
}
