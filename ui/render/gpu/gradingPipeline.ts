import type { GLRenderer } from './renderer'

type Numbers<Name extends string> = Partial<Record<Name, number>>

/** A colour grade; what is missing is neutral. */
interface GradingRecord {
  adjust?: Numbers<
    | 'temperature'
    | 'tint'
    | 'exposure'
    | 'contrast'
    | 'highlights'
    | 'shadows'
    | 'whites'
    | 'blacks'
    | 'vibrance'
    | 'saturation'
  > & { effects?: Numbers<'vignette' | 'vignetteMidpoint' | 'vignetteRoundness' | 'vignetteFeather'> }
  wheels?: Numbers<`${'lift' | 'gamma' | 'gain'}${'R' | 'G' | 'B'}`>
  /** Whatever it is, the table counts that `uploadLUT` loaded. */
  curves?: unknown
}

type Step = [effectId: string, params: Record<string, unknown>]

/** The effects that a grade needs, in the order in which they act. */
export function gradingSteps({ adjust = {}, wheels = {}, curves }: GradingRecord): Step[] {
  const { temperature = 0, tint = 0, exposure = 0, contrast = 0, highlights = 0, shadows = 0 } = adjust
  const { whites = 0, blacks = 0, vibrance = 0, saturation = 0, effects = {} } = adjust
  const masterSaturation = vibrance + saturation
  const { vignette = 0, vignetteMidpoint: midpoint = 50 } = effects
  const { vignetteRoundness: roundness = 50, vignetteFeather: feather = 50 } = effects
  const { liftR = 0, liftG = 0, liftB = 0 } = wheels
  const lift = [liftR, liftG, liftB]
  // A wheel that was never moved may hold 0.
  const gamma = [wheels.gammaR || 1, wheels.gammaG || 1, wheels.gammaB || 1]
  const gain = [wheels.gainR || 1, wheels.gainG || 1, wheels.gainB || 1]
  const isTurned = lift.some((value) => value !== 0) || [...gamma, ...gain].some((value) => value !== 1)

  const steps: [isNeeded: unknown, ...Step][] = [
    [temperature || tint, 'temperature', { temperature, tint }],
    [exposure, 'exposure', { exposure: (exposure / 100) * 3, gamma: 1 }],
    [contrast, 'contrastPivot', { contrast, pivot: 0.5 }],
    [highlights || shadows, 'highlightsShadows', { highlights, shadows }],
    [whites || blacks, 'whitesBlacks', { white: whites, blacks }],
    [curves, 'curves', {}],
    [isTurned, 'liftGammaGain', { lift, gamma, gain, shadowWidth: 0.33, highlightStart: 0.67 }],
    [vibrance || saturation, 'hue-saturation', { masterHue: 0, masterSaturation, masterLightness: 0 }],
    [vignette, 'vignette', { amount: Math.abs(vignette), midpoint, roundness, feather }],
  ]
  return steps.flatMap(([isNeeded, effectId, params]) =>
    isNeeded ? [[effectId, params] satisfies Step] : [],
  )
}

/** Grades the renderer's last result. */
export function applyGradingPipeline(
  renderer: GLRenderer,
  record: GradingRecord | null | undefined,
  time: number,
) {
  if (!record) return
  renderer.keepingRows(() => {
    for (const [effectId, params] of gradingSteps(record)) renderer.applyEffect({ effectId, params }, time)
  })
}

type ColorSpace = 'srgb' | 'rec709' | 'rec2020' | 'dci-p3' | 'acescg' | 'linear'

/** Converts the renderer's last result; a conversion that changes nothing costs nothing. */
export function applyColorSpaceConversion(
  renderer: GLRenderer,
  from: ColorSpace,
  to: ColorSpace,
  toneMap: 'none' | 'aces-filmic' | 'reinhard' = 'none',
) {
  if (from === to && toneMap === 'none') return
  const conversion = { effectId: 'colorSpace', params: { from, to, toneMap } }
  renderer.keepingRows(() => renderer.applyEffect(conversion, 0))
}

/** Loads tone curves for `curves` effects without their own: 256 texels a row, red, green, blue and all. */
export function uploadLUT(
  renderer: GLRenderer,
  bytes: Uint8Array<ArrayBuffer> | Uint8ClampedArray<ArrayBuffer>,
) {
  const data = new Uint8ClampedArray(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  renderer.setPicture('u_lut', { width: 256, height: bytes.length / 1024, data })
}
