import { clamp } from '@/common/basics'
import type { SpeedCurve } from '@/common/project'
import { MAX_SPEED_RATE, MIN_SPEED_RATE, speedEffectCurve } from '@/common/speed'

export const SPEED_PRESETS = [0.5, 1, 1.5, 2, 3]

/** Places of the speed slider, 0 to 100; normal speed is in the middle. */
export const rateToPosition = (rate: number) =>
  rate <= 1
    ? ((rate - MIN_SPEED_RATE) / (1 - MIN_SPEED_RATE)) * 50
    : Math.min(100, 50 + ((rate - 1) / (MAX_SPEED_RATE - 1)) * 50)

export const positionToRate = (position: number) =>
  position <= 50
    ? MIN_SPEED_RATE + (position / 50) * (1 - MIN_SPEED_RATE)
    : 1 + ((position - 50) / 50) * (MAX_SPEED_RATE - 1)

const SLOW = { rate: 0.5, height: 0.15 }
const FAST = { rate: 2, height: 0.85 }

/** Heights of the curve editor, 0 to 1: most room for the speeds around the normal one. */
export function rateToCurveHeight(rate: number): number {
  if (rate <= SLOW.rate)
    return (
      (Math.log(Math.max(MIN_SPEED_RATE, rate) / MIN_SPEED_RATE) / Math.log(SLOW.rate / MIN_SPEED_RATE)) *
      SLOW.height
    )
  if (rate <= FAST.rate)
    return SLOW.height + ((rate - SLOW.rate) / (FAST.rate - SLOW.rate)) * (FAST.height - SLOW.height)
  return (
    FAST.height +
    (Math.log(Math.min(MAX_SPEED_RATE, rate) / FAST.rate) / Math.log(MAX_SPEED_RATE / FAST.rate)) *
      (1 - FAST.height)
  )
}

export function curveHeightToRate(height: number): number {
  if (height <= SLOW.height) return MIN_SPEED_RATE * (SLOW.rate / MIN_SPEED_RATE) ** (height / SLOW.height)
  if (height <= FAST.height)
    return SLOW.rate + ((height - SLOW.height) / (FAST.height - SLOW.height)) * (FAST.rate - SLOW.rate)
  return FAST.rate * (MAX_SPEED_RATE / FAST.rate) ** ((height - FAST.height) / (1 - FAST.height))
}

/** The part of a clip that the curve editor shows, in shares of its length. */
export interface CurveWindow {
  t0: number
  t1: number
}

export const WHOLE: CurveWindow = { t0: 0, t1: 1 }
const NARROWEST = 0.02

const windowFrom = (start: number, span: number): CurveWindow => {
  const length = clamp(span, NARROWEST, 1)
  const t0 = clamp(start, 0, 1 - length)
  return { t0, t1: t0 + length }
}

/** The time at `anchor`, 0 to 1 across the window, stays where it is. */
export function zoomedWindow({ t0, t1 }: CurveWindow, factor: number, anchor = 0.5): CurveWindow {
  const share = clamp(anchor, 0, 1)
  const span = clamp((t1 - t0) * factor, NARROWEST, 1)
  return windowFrom(t0 + share * (t1 - t0) - share * span, span)
}

export const movedWindow = ({ t0, t1 }: CurveWindow, by: number) => windowFrom(t0 + by, t1 - t0)

const NICE = [1, 2, 5, 10]

/** A round distance between ticks that is not below the wanted one. */
export function niceTickStep(wanted: number): number {
  const power = 10 ** Math.floor(Math.log10(wanted))
  return power * (NICE.find((factor) => factor * power >= wanted * 0.999999) ?? 10)
}

/** With speeds at shares of the clip's length, as "share:speed", unless an effect of that name has them. */
type Row = [id: string, nameDe: string, description: string, points?: string]

const ROWS: readonly Row[] = [
  ['montage', 'Montage', 'Schnelle Schnitte mit dramatischer Verlangsamung'],
  ['hero', 'Hero', 'Schneller Start, dramatische Zeitlupe, schnelles Ende'],
  ['bullet-time', 'Bullet Time', 'Extreme Verlangsamung in der Mitte'],
  ['flash-in', 'Flash In', 'Schneller Start, dann normal'],
  ['flash-out', 'Flash Out', 'Normal, dann schnelles Ende'],
  ['fast-slow', 'Schnell → Langsam', 'Gleichmäßige Verlangsamung', '0:3 1:0.5'],
  ['slow-fast', 'Langsam → Schnell', 'Gleichmäßige Beschleunigung', '0:0.5 1:3'],
  [
    'jump-cut',
    'Jump Cut',
    'Abrupte Geschwindigkeitswechsel',
    '0:1 0.25:1 0.25:4 0.5:4 0.5:0.5 0.75:0.5 0.75:2 1:2',
  ],
]

const curveOf = (id: string, points = ''): SpeedCurve => ({
  points: points.split(' ').map((point) => {
    const [t, v] = point.split(':').map(Number) as [number, number]
    return { t, v }
  }),
  easing: id === 'jump-cut' ? 'linear' : 'smooth',
})

export const SPEED_CURVE_PRESETS = ROWS.map(([id, nameDe, description, points]) => ({
  id,
  nameDe,
  description,
  curve: speedEffectCurve({ type: id }) ?? curveOf(id, points),
}))

const SAME = 0.0001

export const presetOfCurve = ({ points }: SpeedCurve) =>
  SPEED_CURVE_PRESETS.find(
    ({ curve }) =>
      curve.points.length === points.length &&
      curve.points.every(
        ({ t, v }, i) => Math.abs(t - points[i]!.t) <= SAME && Math.abs(v - points[i]!.v) <= SAME,
      ),
  )
