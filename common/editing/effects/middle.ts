import { clamp01, hundredths } from '@/common/basics'
import { type EffectParameter, effectAsFine, getEffectDefinition } from '@/common/effects'
import { finerThanHd, type Size } from '@/common/geometry'
import { fitOf, fittedPicture } from '@/common/layout'
import { canvasOf, type EditorState, type Point, showsMedium, type TimelineClip } from '@/common/project'

interface Place {
  /** Turns a place, in shares of the frame, into one that is seen on the clip. */
  seen(place: Point): Point
  /** How large all of its picture is; titles and shapes have none. */
  whole?: Size
}

/**
 * Over a title or shape an effect begins in its middle, and over a picture that fills an upright film in the part that is
 * shown. Null where that is the usual place.
 */
function placeOn(clip: TimelineClip, state: EditorState): Place | null {
  const frame = canvasOf(state)
  if (!showsMedium(clip)) return { seen: () => ({ x: 0.5, y: 0.5 }) }
  const { width, height } = state.media.find(({ id }) => id === clip.mediaId) ?? {}
  if (fitOf(clip) !== 'cover' || !width || !height) return null
  const whole = fittedPicture(clip, { width, height }, frame)
  const seen = ({ x, y }: Point) => ({
    x: 0.5 + ((x - 0.5) * frame.width - whole.x) / whole.width,
    y: 0.5 + ((y - 0.5) * frame.height - whole.y) / whole.height,
  })
  return { seen, whole }
}

const MIDDLE = /^(center|producer)([XY]?)$/

/** A value of an effect whose middle lies elsewhere, in shares of the picture; undefined for one that is no part of it. */
export function movedMiddle(name: string, value: unknown, move: (place: Point) => Point): unknown {
  const [, kind, axis] = MIDDLE.exec(name) ?? []
  if (!axis) return kind && move(value as Point)
  const all = kind === 'center' ? 100 : 1
  const share = Number(value) / all
  return all * move({ x: share, y: share })[axis === 'X' ? 'x' : 'y']
}

/** Where a new effect is on a clip, and how far it reaches in a film that is finer than HD, instead of its usual values. */
export function beginningOn(
  clip: TimelineClip | null,
  effectId: string,
  state: EditorState,
  /** Of a preset, which is made for HD. */
  params: Record<string, unknown> = {},
): Record<string, unknown> {
  const finer = finerThanHd(canvasOf(state))
  const there = clip && placeOn(clip, state)
  const seen = (at: Point) => {
    const place = there!.seen(at)
    return { x: hundredths(clamp01(place.x)), y: hundredths(clamp01(place.y)) }
  }
  const begins = (parameter: EffectParameter): unknown => {
    const { name, default: value } = parameter
    const middle = movedMiddle(name, value, seen)
    if (typeof middle === 'number') return hundredths(middle)
    if (middle !== undefined || effectId !== 'write-on' || parameter.type !== 'point' || !there!.whole)
      return middle
    const { x, y } = parameter.default
    // A stroke is placed in pixels.
    const place = there!.seen({ x: x / 1920, y: y / 1080 })
    const { width, height } = there!.whole
    return { x: Math.round((place.x * width) / finer), y: Math.round((place.y * height) / finer) }
  }
  const parameters = getEffectDefinition(effectId)?.parameters ?? []
  const begun = (there ? parameters : []).map((parameter) => [parameter.name, begins(parameter)] as const)
  const placed = {
    ...Object.fromEntries(begun.filter(([, value]) => value !== undefined)),
    ...(parameters.some(({ name }) => MIDDLE.test(name)) && { isMiddleOnClip: true }),
    ...params,
  }
  return effectAsFine({ effectId, params: placed, keyframes: {} }, finer).params
}
