/** Knots of a grading curve: one every 30 degrees of hue, or spread evenly over luma. */
export const HUE_CURVE_POINTS = 12

type Curve = readonly unknown[] | null | undefined

const CLOSE_TO_ZERO = 1e-6

export const emptyHueCurve = (): number[] => Array(HUE_CURVE_POINTS).fill(0)

const knot = (curve: Curve, i: number) => {
  const value = curve?.[i]
  return typeof value === 'number' && Number.isFinite(value) ? value : 0
}

/** Catmull-Rom through four knots, between the middle two. */
const spline = (p0: number, p1: number, p2: number, p3: number, f: number) =>
  0.5 *
  (2 * p1 + (p2 - p0) * f + (2 * p0 - 5 * p1 + 4 * p2 - p3) * f * f + (3 * p1 - p0 - 3 * p2 + p3) * f ** 3)

/** A curve over the colour wheel, whose end meets its beginning. Hue in turns. */
export function evalHueCurve(curve: Curve, hue: number): number {
  const position = (hue - Math.floor(hue)) * HUE_CURVE_POINTS
  const i = Math.floor(position)
  const at = (offset: number) => knot(curve, (i + offset + HUE_CURVE_POINTS) % HUE_CURVE_POINTS)
  return spline(at(-1), at(0), at(1), at(2), position - i)
}

/** A curve from black to white. */
export function evalLumaCurve(curve: Curve, x: number): number {
  const last = HUE_CURVE_POINTS - 1
  const position = Math.min(1, Math.max(0, x)) * last
  const i = Math.min(Math.floor(position), last - 1)
  const at = (index: number) => knot(curve, Math.min(last, Math.max(0, index)))
  return spline(at(i - 1), at(i), at(i + 1), at(i + 2), position - i)
}

export const isCurveFlat = (curve: Curve) =>
  !curve || Array.from(curve, (_, i) => knot(curve, i)).every((value) => Math.abs(value) < CLOSE_TO_ZERO)

const CURVES = ['hueVsSat', 'hueVsHue', 'hueVsLuma', 'lumaVsSat'] as const

export type HueCurves = Partial<Record<(typeof CURVES)[number], Curve>>

export const hueCurvesNeutral = (params: HueCurves) => CURVES.every((name) => isCurveFlat(params[name]))
