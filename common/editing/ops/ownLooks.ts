import { filterValues, hundredths, mapValues, numberOr, pick } from '@/common/basics'
import { isSameShape, type Size } from '@/common/geometry'
import { shapeOf, valuesEqual } from '@/common/graphics'
import { keyframeValueAt } from '@/common/keyframes'
import { storedNumber } from '@/common/layout'
import {
  type ClipProps,
  clipIs,
  FRAME_PLACES,
  type KeyframeMap,
  type MediaItem,
  type TimelineClip,
  UNMOVED,
} from '@/common/project'

const WAYS = ['scale', 'posX', 'posY', 'shape.width', 'shape.height'] as const
const CROP = ['cropTop', 'cropRight', 'cropBottom', 'cropLeft', 'frameAspect'] as const
const WORDS = ['text', 'fontSize', 'fontFamily', 'fontWeight', 'letterSpacing', 'textTransform'] as const

/** Places in the picture below a mark, from which file that is. */
export interface Seen {
  mediaId?: string | null
  places: readonly number[]
}

/** How a clip lies in a frame, with its ways there. */
export interface Look {
  frame: Size
  props: ClipProps
  keyframes: KeyframeMap
  /** What it showed there, such as its words or its crop, which are the same in all formats: another one is laid anew. */
  of?: ClipProps
  /** The place in the picture below that a mark points at; null once that was moved to another one. */
  sees?: Seen | null
}

const isPart = ({ splitLayout = 'none', clipRect }: ClipProps) => splitLayout !== 'none' || Boolean(clipRect)

/** What a clip shows, and which part of that. */
export function shownOf(
  { type, props = {} }: TimelineClip,
  medium: MediaItem | undefined,
): ClipProps | undefined {
  if (type === 'text') return pick(props, WORDS)
  const { width, height } = medium ?? {}
  const own = filterValues(pick(props, [...CROP, 'rotation']), Boolean)
  return clipIs({ type }, 'fitted') ? { width, height, ...own } : undefined
}

export function lookOf(clip: TimelineClip, medium: MediaItem | undefined, frame: Size): Look {
  const { props = {}, keyframes = {}, type } = clip
  const own = Object.keys(UNMOVED).filter((name) => (props[name] ?? UNMOVED[name]) !== UNMOVED[name])
  return {
    frame,
    props: {
      ...pick(props, own),
      ...(type === 'shape' && { shape: pick(shapeOf(clip), ['width', 'height']) }),
    },
    keyframes: filterValues(pick(keyframes, WAYS), (list) => Boolean(list?.length)),
    of: shownOf(clip, medium),
  }
}

/** A clip as it lay in another format. */
export function withLook(
  clip: TimelineClip,
  { props: { shape, ...own }, keyframes, of }: Look,
): TimelineClip {
  const { props = {} } = clip
  const ways = pick({ ...clip.keyframes, ...keyframes }, WAYS)
  return {
    ...clip,
    props: {
      ...props,
      ...pick(UNMOVED, Object.keys(props)),
      ...own,
      // Whatever is put into a part of the frame loses its crop.
      ...(isPart(own) !== isPart(props) && {
        ...mapValues(pick(props, CROP), () => undefined),
        ...pick({ ...of }, CROP),
      }),
      ...(shape ? { shape: { ...shapeOf(clip), ...shape } } : {}),
    },
    keyframes: { ...clip.keyframes, ...mapValues(ways, (_, name) => keyframes[name] ?? []) },
  }
}

const curvesOf = ({ keyframes }: Look, name: string) =>
  keyframes[name]?.map(({ value: _, ...curve }) => curve)

/** Keyframes hold for all formats: where a clip got others in one of them, it moves and grows likewise in this one. */
function withWaysOf(look: Look, was: Look, now: Look): Look {
  const valueAt = ({ props, keyframes }: Look, name: string, time: number) =>
    numberOr(keyframeValueAt(keyframes, name, time, storedNumber({ props }, name)))
  const anew = WAYS.filter(
    (name) => now.keyframes[name] && !valuesEqual(curvesOf(now, name), curvesOf(was, name)),
  )
  const ways = anew.map((name) => {
    const along = FRAME_PLACES.find((place) => place.name === name)?.along
    const known = look.keyframes[name]
    const moved = now.keyframes[name]!.map((key, i, { length }) => {
      if (known?.length === length) return { ...key, value: known[i]!.value }
      const [there, before, value] = [
        valueAt(look, name, key.time),
        valueAt(was, name, key.time),
        numberOr(key.value),
      ]
      const way = along
        ? there + ((value - before) * look.frame[along]) / now.frame[along]
        : before
          ? (there * value) / before
          : value
      return { ...key, value: hundredths(way) }
    })
    return [name, moved]
  })
  return ways.length ? { ...look, keyframes: { ...look.keyframes, ...Object.fromEntries(ways) } } : look
}

export const knownLooks = ({ props }: TimelineClip) =>
  (props?.narrowed as { looks: readonly Look[] } | undefined)?.looks ?? []

/** How a clip lies in all formats that it was seen in, that one first in which somebody has laid it last. */
export function looksOf(clip: TimelineClip, here: Look): readonly Look[] {
  const known = knownLooks(clip)
  const was = known.find(({ frame }) => isSameShape(frame, here.frame))
  if (was && valuesEqual({ ...was, sees: 0 }, { ...here, sees: 0 })) return known
  const others = known.filter((look) => look !== was)
  return [here, ...(was ? others.map((look) => withWaysOf(look, was, here)) : others)]
}

/** A clip that remembers these looks, and the one that it has got now. */
export function remembering(clip: TimelineClip, looks: readonly Look[], now: Look): TimelineClip {
  const isNow = ({ frame }: Look) => isSameShape(frame, now.frame)
  const all = looks.some(isNow) ? looks.map((look) => (isNow(look) ? now : look)) : [...looks, now]
  return { ...clip, props: { ...clip.props, narrowed: { looks: all } } }
}
