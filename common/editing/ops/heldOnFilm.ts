import { hundredths, numberOr, thousandths } from '@/common/basics'
import { fitInto, type Size, shorterSide } from '@/common/geometry'
import { keyframeValueAt } from '@/common/keyframes'
import {
  backThroughMatrix,
  clipAtTime,
  drawnPicture,
  fitOf,
  middleAt,
  positionAt,
  savedPictureAt,
  steadyingOf,
  throughMatrix,
} from '@/common/layout'
import { followingKeyframes, isLed, isPinned, PIN_CORNERS, PIN_KEYS } from '@/common/motion'
import {
  clipEnd,
  clipsById,
  type EditorState,
  type Keyframe,
  type MediaItem,
  type Point,
  type QualitySettings,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { type ActiveClip, parentIdOf } from '@/common/timeline'
import { mapFilms, mapKeeping, withClips } from './find'
import { changed } from './spreadPlace'

type Tracks = readonly TimelineTrack[]

/** A timeline, with what its pictures are fitted into. */
interface Film {
  tracks: Tracks
  clips: ReadonlyMap<string, TimelineClip>
  media: ReadonlyMap<string, MediaItem>
  frame: Size
  fps: number
}

const filmOf = ({ media, canvasWidth, canvasHeight, fps }: EditorState, tracks: Tracks): Film => ({
  tracks,
  clips: clipsById(tracks),
  media: new Map(media.map((item) => [item.id, item])),
  frame: { width: canvasWidth, height: canvasHeight },
  fps,
})

/** Whether a clip has its place from a film below it; one that others lead has it from them. */
export const isHeldOnFilm = (clip: TimelineClip) => !parentIdOf(clip) && (isPinned(clip) || isLed(clip))

const isSameSize = (one: Size, other: Size) => one.width === other.width && one.height === other.height

/** Whether a picture lies in its own frame in another way than before. */
export function isFittedAnew(before: TimelineClip, after: TimelineClip): boolean {
  const [one, other] = [before.props ?? {}, after.props ?? {}]
  const newFormat = ({ quality }: typeof one) => (quality as QualitySettings | undefined)?.autoReframe
  return (
    ['fitMode', 'fitX', 'fitY'].some((key) => one[key] !== other[key]) ||
    newFormat(one) !== newFormat(other) ||
    steadyingOf(before) !== steadyingOf(after)
  )
}

/** Code moves a film only for a moment. */
const pictureOf = (clip: TimelineClip, { media, frame }: Film, time: number) =>
  savedPictureAt(
    { ...clip, props: { ...clip.props, expressions: undefined } },
    media.get(clip.mediaId ?? ''),
    frame,
    time,
  )

/** Brings places of the frame, counted from its middle, to where the film below them shows the same now. */
type Move = (time: number, places: Point[]) => Point[]

function moveWithFilm(held: TimelineClip, before: Film, after: Film): Move {
  const films = before.tracks
    .flatMap(({ clips, hidden }) => (hidden ? [] : clips))
    .filter((clip) => clip.type === 'video' && clip.id !== held.id && !clip.disabled && !isHeldOnFilm(clip))
  const isSameFrame = isSameSize(before.frame, after.frame)
  const [across, down] = [after.frame.width / before.frame.width, after.frame.height / before.frame.height]
  return (time, places) => {
    const middle = {
      x: places.reduce((sum, { x }) => sum + x, 0) / places.length,
      y: places.reduce((sum, { y }) => sum + y, 0) / places.length,
    }
    const below = films.flatMap((clip) => {
      if (time < clip.start - 0.5 / before.fps || time > clipEnd(clip) - 0.5 / before.fps) return []
      const picture = pictureOf(clip, before, time)
      const back = picture && backThroughMatrix(picture.matrix)
      const now = after.clips.get(clip.id)
      // Another file may show only a part of the picture, at the place where that was.
      return back && now && now.mediaId === clip.mediaId ? [{ clip, now, back, seen: picture.seen }] : []
    })
    const film =
      below.find(({ back, seen }) => {
        const { x, y } = back(middle)
        return x >= seen.x0 && x <= seen.x1 && y >= seen.y0 && y <= seen.y1
      }) ?? below.at(-1)
    if (film && isSameFrame && !isFittedAnew(film.clip, film.now)) return places
    const picture = film && pictureOf(film.now, after, time)
    if (!picture) return places.map(({ x, y }) => ({ x: x * across, y: y * down }))
    return places.map((place) => throughMatrix(picture.matrix, film.back(place)))
  }
}

/** Canvas pixels. */
const UNSEEN = 0.5

/** Both axes ask for the same places. */
function askedOnce<Place>(placeAt: (time: number) => Place): (time: number) => Place {
  const known = new Map<number, Place>()
  return (time) => {
    const place = known.get(time) ?? placeAt(time)
    known.set(time, place)
    return place
  }
}

type Span = readonly [first: number, last: number]

/** The time of a clip over which it follows something. */
function spanOf({ keyframes }: TimelineClip, names: readonly string[]): Span {
  const times = names.flatMap((name) => keyframes?.[name]?.map(({ time }) => time) ?? [])
  return [Math.min(...times), Math.max(...times)]
}

/** Keyframes that say the same as a way: those that there were, or new ones where a film moves in its frame. */
function keyedAnew(
  list: Keyframe[],
  valueAt: (time: number) => number,
  [first, last]: Span,
  fps: number,
  name: string,
): Keyframe[] {
  const moved = list.map((keyframe) => ({ ...keyframe, value: hundredths(valueAt(keyframe.time)) }))
  const way = Array.from({ length: Math.round((last - first) * fps) + 1 }, (_, i) => {
    const time = Math.min(last, first + i / fps)
    return { time, value: valueAt(time) }
  })
  const isSame = way.every(
    ({ time, value }) => Math.abs(keyframeValueAt<number>({ moved }, 'moved', time) - value) < UNSEEN,
  )
  return isSame ? moved : followingKeyframes(way, name)
}

const AXES = [
  ['x', 'width'],
  ['y', 'height'],
] as const

/** These are as large as they were made; others fill the frame as far as they can. */
const IN_PIXELS = ['text', 'shape', 'sticker']

function ownSize(clip: TimelineClip, { media, frame }: Film): Size | null {
  if (IN_PIXELS.includes(clip.type)) return null
  const { width, height } = media.get(clip.mediaId ?? '') ?? {}
  return drawnPicture(clip, width && height ? { width, height } : frame, frame)
}

function withSurface(clip: TimelineClip, own: TimelineClip, before: Film, after: Film): TimelineClip {
  const size = clip.props?.cornerPinSize as Size | undefined
  const [from, to] = [ownSize(own, before), ownSize(clip, after)]
  if (!size || size !== own.props?.cornerPinSize || !from || !to || isSameSize(from, to)) return clip
  const cornerPinSize = {
    width: (size.width * to.width) / from.width,
    height: (size.height * to.height) / from.height,
  }
  return { ...clip, props: { ...clip.props, cornerPinSize } }
}

function withCorners(clip: TimelineClip, own: TimelineClip, before: Film, after: Film): TimelineClip {
  const move = moveWithFilm(clip, before, after)
  const cornersAt = askedOnce((time) =>
    move(
      clip.start + time,
      PIN_CORNERS.map((corner) => {
        const at = (axis: 'X' | 'Y', length: number) => {
          const set = numberOr(own.props?.[corner + axis], 50)
          return (keyframeValueAt(own.keyframes, corner + axis, time, set) / 100 - 0.5) * length
        }
        return { x: at('X', before.frame.width), y: at('Y', before.frame.height) }
      }),
    ),
  )
  const props = { ...clip.props }
  const keyframes = { ...clip.keyframes }
  const span = spanOf(clip, PIN_KEYS)
  PIN_CORNERS.forEach((corner, i) => {
    for (const [axis, side] of AXES) {
      const key = corner + axis.toUpperCase()
      const valueAt = (time: number) => cornersAt(time)[i]![axis]
      const percent = (pixels: number) => thousandths(50 + (100 * pixels) / after.frame[side])
      const list = keyframes[key]
      if (list?.length)
        keyframes[key] = keyedAnew(list, valueAt, span, after.fps, `${clip.id}-${key}`).map((keyframe) => ({
          ...keyframe,
          value: percent(Number(keyframe.value)),
        }))
      else props[key] = percent(valueAt(0))
    }
  })
  return { ...clip, props, keyframes }
}

/** How much larger a clip that goes with a film has to be set; texts are to be read, and others fill the frame by themselves. */
function growthOf(own: TimelineClip, before: Film, after: Film, film: number): number {
  if (own.type === 'text') return shorterSide(after.frame) / shorterSide(before.frame)
  if (IN_PIXELS.includes(own.type)) return film
  const { width, height } = after.media.get(own.mediaId ?? '') ?? {}
  if (!width || !height) return 1
  const fitted = ({ frame }: Film) => fitInto({ width, height }, frame, fitOf(own)).width
  return (film * fitted(before)) / fitted(after)
}

function withWay(clip: TimelineClip, own: TimelineClip, before: Film, after: Film): TimelineClip {
  const move = moveWithFilm(clip, before, after)
  const at = (one: TimelineClip, { media, ...film }: Film, time: number) => {
    const mediaItem = media.get(one.mediaId ?? '')
    const alone = { ...one, mediaItem, trackGauge: 100, animation: undefined } as ActiveClip
    const scene = {
      ...film.frame,
      time: one.start + time,
      fps: film.fps,
      clips: [],
      tracks: [...film.tracks],
    }
    return [clipAtTime(alone, one.start + time), scene] as const
  }
  const placeAt = askedOnce((time) => {
    const [place] = move(clip.start + time, [middleAt(...at(own, before, time))])
    return positionAt(...at(clip, after, time), place!)
  })
  const span = spanOf(clip, ['posX', 'posY'])
  const [posX = [], posY = []] = [clip.keyframes?.posX, clip.keyframes?.posY]
  const led = {
    ...clip,
    keyframes: {
      ...clip.keyframes,
      posX: keyedAnew(posX, (time) => placeAt(time).posX, span, after.fps, `${clip.id}-x`),
      ...(posY.length > 0 && {
        posY: keyedAnew(posY, (time) => placeAt(time).posY, span, after.fps, `${clip.id}-y`),
      }),
    },
  }
  const { time } = posX[0]!
  const { x, y } = middleAt(...at(own, before, time))
  const [left, right] = move(clip.start + time, [
    { x: x - 1, y },
    { x: x + 1, y },
  ])
  const film = Math.hypot(right!.x - left!.x, right!.y - left!.y) / 2
  const growth = growthOf(own, before, after, film)
  return Math.abs(growth - 1) < 0.001 ? led : changed(led, 'scale', (value) => hundredths(value * growth))
}

/** What lies on a film, pinned to a surface or led by a place, stays on it where that is fitted into its frame anew. */
export function heldOnFilm(before: EditorState, after: EditorState): EditorState {
  const isSameFrame = before.canvasWidth === after.canvasWidth && before.canvasHeight === after.canvasHeight
  if (isSameFrame && before.tracks === after.tracks && before.compositions === after.compositions)
    return after
  return mapFilms(before, after, (tracksBefore, tracks) => {
    if (isSameFrame && tracksBefore === tracks) return tracks
    if (!tracks.some(({ clips }) => clips.some(isHeldOnFilm))) return tracks
    const [then, now] = [filmOf(before, tracksBefore), filmOf(after, tracks)]
    const fitted = [...now.clips.values()].filter(
      (clip) => !isSameFrame || isFittedAnew(clip, then.clips.get(clip.id) ?? clip),
    )
    const moved = (clip: TimelineClip): TimelineClip => {
      const own = then.clips.get(clip.id)
      if (!own || !isHeldOnFilm(clip)) return clip
      const isPin = isPinned(clip)
      const keys = isPin ? PIN_KEYS : ['posX', 'posY']
      const isTouched = keys.some(
        (key) => own.keyframes?.[key] !== clip.keyframes?.[key] || own.props?.[key] !== clip.props?.[key],
      )
      const isOver = (film: TimelineClip) =>
        film.id !== clip.id && film.start < clipEnd(clip) && clip.start < clipEnd(film)
      const covering = isPin ? withSurface(clip, own, then, now) : clip
      if (isTouched || !fitted.some(isOver)) return covering
      return (isPin ? withCorners : withWay)(covering, own, then, now)
    }
    return mapKeeping(tracks, (track) => withClips(track, mapKeeping(track.clips, moved)))
  })
}
