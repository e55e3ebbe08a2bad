import { clamp01, isRecord, numberOr, tenths } from '@/common/basics'
import type { TimelineClip } from './clip'
import { mapList, withField } from './eachClip'
import type { EffectInstance } from './effects'

type SavedRecord = Readonly<Record<string, unknown>>

const TONES = Array.from({ length: 33 }, (_, i) => i / 32)
const brighter = (tone: number, factor: number) => clamp01(tone * Math.max(0, factor))
const apart = (tone: number, factor: number) => clamp01((tone - 0.5) * Math.max(0, factor) + 0.5)

type Sliders = [exposure: number, contrast: number]

const seenWith = ([exposure, contrast]: Sliders) =>
  TONES.map((tone) => apart(brighter(tone, 1 + 0.008 * exposure), 1 + 0.007 * contrast))

const WAYS = [-1, 0, 1].flatMap((x) => [-1, 0, 1].map((y) => [x, y] as const))

/** The exposure and contrast that look most like the sliders for light, shadows and white once did beside them. */
function sameLight(start: Sliders, [highlights, shadows, whites]: readonly number[]): Sliders {
  const wanted = seenWith(start).map((tone) =>
    brighter(apart(brighter(tone, 1 + 0.003 * highlights!), 1 - 0.0025 * shadows!), 1 + 0.004 * whites!),
  )
  const off = (sliders: Sliders) =>
    seenWith(sliders).reduce((sum, tone, i) => sum + (tone - wanted[i]!) ** 2, 0)
  // For one of them alone that is exact.
  let best: Sliders = [start[0] + 0.375 * highlights! + 0.5 * whites!, start[1] - (0.25 / 0.7) * shadows!]
  for (let step = 32; step > 0.04 && off(best) > 1e-6; step /= 2)
    for (let last: Sliders | null = null; last !== best; ) {
      last = best
      const near = WAYS.map(([x, y]): Sliders => [last![0] + x * step, last![1] + y * step])
      best = near.reduce((one, other) => (off(other) < off(one) - 1e-9 ? other : one), best)
    }
  return [tenths(best[0]), tenths(best[1])]
}

const ONCE = ['highlights', 'shadows', 'whites'] as const

function adjustAsSeen(adjust: unknown): unknown {
  if (!isRecord(adjust) || !isRecord(adjust.light) || !ONCE.some((name) => name in (adjust.light as object)))
    return adjust
  const { highlights, shadows, whites, ...light } = adjust.light
  const once = [highlights, shadows, whites].map((value) => numberOr(value))
  if (once.every((value) => value === 0)) return { ...adjust, light }
  const [exposure, contrast] = sameLight([numberOr(light.exposure), numberOr(light.contrast)], once)
  return { ...adjust, light: { ...light, exposure, contrast } }
}

function colourAsSeen(colour: unknown): unknown {
  if (!isRecord(colour)) return colour
  const { beforeLook } = colour
  const now = withField(colour, 'adjust', adjustAsSeen(colour.adjust))
  return isRecord(beforeLook)
    ? withField(now, 'beforeLook', withField(beforeLook, 'adjust', adjustAsSeen(beforeLook.adjust)))
    : now
}

const negative = (value: unknown) => (numberOr(value) === 0 ? value : -numberOr(value))

/** More white once darkened a picture. */
function whiteAsSeen(effect: EffectInstance): EffectInstance {
  const { params, keyframes } = effect
  const isKeyed = isRecord(keyframes) && 'whites' in keyframes
  if (effect.effectId !== 'whitesBlacks' || !isRecord(params) || !('whites' in params || isKeyed))
    return effect
  const { whites, ...values } = params
  const { whites: keys, ...others } = keyframes ?? {}
  return {
    ...effect,
    params: { ...values, ...(whites !== undefined && { white: negative(whites) }) },
    ...(isKeyed && {
      keyframes: {
        ...others,
        white: [keys ?? []].flat().map((key) => ({ ...key, value: negative(key.value) })),
      },
    }),
  }
}

/** Effects from older projects and lists, looking as they did. */
export const effectsAsSeen = <List>(effects: List) =>
  mapList(effects, (effect) => whiteAsSeen(effect as unknown as EffectInstance)) as List

/** "Lichter", "Schatten" and "Weiß" once were exposure and contrast under other names. */
export function lightAsSeen(clip: TimelineClip): TimelineClip {
  const { props, renderedFrom } = clip
  const from = isRecord(renderedFrom) ? lightAsSeen(renderedFrom) : renderedFrom
  const effects = effectsAsSeen(clip.effectInstances)
  const next = withField(
    withField(clip as unknown as SavedRecord, 'renderedFrom', from),
    'effectInstances',
    effects,
  )
  const own = isRecord(props)
    ? withField(
        withField(props, 'simpleColor', colourAsSeen(props.simpleColor)),
        'effectInstances',
        effectsAsSeen(props.effectInstances),
      )
    : props
  return withField(next, 'props', own) as never
}

/** Effects of media lie on all of their clips. */
export const mediaAsSeen = (file: SavedRecord): SavedRecord =>
  withField(
    file,
    'media',
    mapList(file.media, (item) =>
      withField(item, 'masterClipEffects', effectsAsSeen(item.masterClipEffects)),
    ),
  )
