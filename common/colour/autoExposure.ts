import { clamp, keptFor } from '@/common/basics'

/** At a time of the source, from 0 to 1; null where there was no face. */
export type FaceLight = readonly [time: number, light: number | null]

/** `props.autoExposure` of a clip. */
export interface AutoExposure {
  enabled?: boolean
  /** Largest correction either way. */
  maxStops?: number
  /** Percent; how slowly the light follows. */
  smoothing?: number
  faces?: readonly FaceLight[]
}

export const DEFAULT_AUTO_EXPOSURE = { enabled: false, maxStops: 2, smoothing: 85 }

/** Faces may be light or dark, as they are; only what is hard to see is moved. */
const GOOD_LIGHT = [0.28, 0.65] as const

export const smoothExposureOffset = (previous: number, next: number, factor = 0.85) =>
  previous * factor + next * (1 - factor)

/** Seconds in which the light comes near its target by what `smoothing` leaves. */
const STEP_S = 0.5

type Offsets = readonly (readonly [time: number, stops: number])[]

/** Corrections that give the faces the same light throughout. */
const offsetsOf = keptFor(({ faces = [], ...settings }: AutoExposure): Offsets => {
  const { maxStops, smoothing } = { ...DEFAULT_AUTO_EXPOSURE, ...settings }
  const lights = faces.flatMap(([, light]) => light ?? []).sort((a, b) => a - b)
  const usual = clamp(lights[Math.floor(lights.length / 2)] ?? 0, ...GOOD_LIGHT)
  const wanted = faces.map(([, light]) => (light ? clamp(Math.log2(usual / light), -maxStops, maxStops) : 0))
  // A film begins with its right light instead of coming to it.
  let stops = wanted[0] ?? 0
  return faces.map(([time], i) => {
    // Of long clips the faces are known in larger steps.
    const steps = (time - (faces[i - 1]?.[0] ?? time)) / STEP_S
    return [time, (stops = smoothExposureOffset(stops, wanted[i]!, (smoothing / 100) ** steps))]
  })
})

/** Stops by which a clip is brightened at a time of its source. */
export function autoExposureAt(settings: AutoExposure | null | undefined, time: number): number {
  if (!settings?.enabled || !settings.faces?.length) return 0
  const offsets = offsetsOf(settings)
  const next = offsets.findIndex(([at]) => at > time)
  if (next <= 0) return offsets.at(next === 0 ? 0 : -1)![1]
  const [[from, before], [to, after]] = [offsets[next - 1]!, offsets[next]!]
  return before + ((after - before) * (time - from)) / (to - from)
}

/** As a step of a filter; empty where nothing changes. */
export function autoExposureFilter(settings: AutoExposure | null | undefined, time: number): string {
  const percent = (2 ** autoExposureAt(settings, time) * 100).toFixed(1)
  return percent === '100.0' ? '' : `brightness(${percent}%)`
}
