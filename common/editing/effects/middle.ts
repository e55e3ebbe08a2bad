import { clamp01, hundredths } from '@/common/basics'
import { effectAsFine, getEffectDefinition } from '@/common/effects'
import { finerThanHd } from '@/common/geometry'
import { fitOf, fittedPicture } from '@/common/layout'
import { canvasOf, type EditorState, type Point, showsMedium, type TimelineClip } from '@/common/project'

/** Turns a place, in shares of the frame, into one that is seen on a clip; null where both are the same. */
function placeOn(clip: TimelineClip, state: EditorState): ((place: Point) => Point) | null {
  const frame = canvasOf(state)
  if (!showsMedium(clip)) {
    const { posX = 0, posY = 0 } = clip.props ?? {}
    return () => ({ x: 0.5 + posX / frame.width, y: 0.5 + posY / frame.height })
  }
  if (fitOf(clip) !== 'cover') return null
  const { width, height } = state.media.find(({ id }) => id === clip.mediaId) ?? {}
  if (!width || !height) return null
  const whole = fittedPicture(clip, { width, height }, frame)
  return ({ x, y }) => ({
    x: 0.5 + ((x - 0.5) * frame.width - whole.x) / whole.width,
    y: 0.5 + ((y - 0.5) * frame.height - whole.y) / whole.height,
  })
}

/**
 * Over titles and shapes effects work on the whole frame, and of a picture that fills an upright film more than is
 * seen: their middle begins where the clip stands, or in the part that is shown.
 */
function middleOn(clip: TimelineClip | null, effectId: string, state: EditorState): Record<string, unknown> {
  const place = clip && placeOn(clip, state)
  if (!place) return {}
  const values = Object.fromEntries(
    (getEffectDefinition(effectId)?.parameters ?? []).map(({ name, default: value }) => [name, value]),
  )
  const seen = (point: Point) => {
    const { x, y } = place(point)
    return { x: hundredths(clamp01(x)), y: hundredths(clamp01(y)) }
  }
  if (values.center) return { center: seen(values.center as Point) }
  if ('producerX' in values) {
    const { x, y } = seen({ x: Number(values.producerX), y: Number(values.producerY) })
    return { producerX: x, producerY: y }
  }
  const [centerX, centerY] = [values.centerX, values.centerY].map((value) => Number(value ?? 50) / 100)
  const { x, y } = seen({ x: centerX!, y: centerY! })
  return {
    ...('centerX' in values && { centerX: Math.round(100 * x) }),
    ...('centerY' in values && { centerY: Math.round(100 * y) }),
  }
}

/** A stroke is placed in pixels, and begins in the part that is shown of a picture, too. */
function strokeOn(clip: TimelineClip | null, state: EditorState): Record<string, Point> {
  const { width, height } = state.media.find(({ id }) => id === clip?.mediaId) ?? {}
  if (!clip || !showsMedium(clip) || fitOf(clip) !== 'cover' || !width || !height) return {}
  const frame = canvasOf(state)
  const whole = fittedPicture(clip, { width, height }, frame)
  const seen = (x: number, y: number): Point => ({
    x: Math.round(((x / 1920 - 0.5) * frame.width - whole.x + whole.width / 2) / finerThanHd(frame)),
    y: Math.round(((y / 1080 - 0.5) * frame.height - whole.y + whole.height / 2) / finerThanHd(frame)),
  })
  return { startPoint: seen(100, 400), endPoint: seen(860, 400) }
}

/** Where a new effect is on a clip, and how far it reaches in a film that is finer than HD, instead of its usual values. */
export function beginningOn(
  clip: TimelineClip | null,
  effectId: string,
  state: EditorState,
  /** Of a preset, which is made for HD. */
  params: Record<string, unknown> = {},
): Record<string, unknown> {
  const placed = {
    ...(effectId === 'write-on' ? strokeOn(clip, state) : middleOn(clip, effectId, state)),
    ...params,
  }
  const finer = effectAsFine({ effectId, params: placed, keyframes: {} }, finerThanHd(canvasOf(state)))
  return { ...placed, ...finer?.params }
}
