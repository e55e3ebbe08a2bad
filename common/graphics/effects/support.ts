import type { EffectDefinition } from '@/common/effects'

const NOT_YET = 'Im Effekt-Renderer noch nicht verfügbar'
const OTHER_LAYER = 'Benötigt Pixel einer anderen Ebene oder Tiefeninformationen'
const EARLIER = 'Benötigt Bildverlauf (frühere Einzelbilder)'
const NO_TIME = 'Benötigt die Wiedergabezeit; ein Standbild bei t = 0 bleibt unverändert'

const table = (reason: string, names: string) => names.split(' ').map((name) => [name, reason] as const)

const BY_RENDERER = new Map<string, string>([
  ...table(
    OTHER_LAYER,
    'applyCameraLensBlur applySetMatte applyFog3D applyDepthMatte applyCompoundArithmetic applyTimecodeBurnIn applyAudioSpectrum applyAudioWaveform',
  ),
  ...table(EARLIER, 'applyEcho applyPosterizeTime applyForceMotionBlur applyTimeDisplacement'),
])

const BY_ID = new Map<string, string>([
  ...table(NOT_YET, 'pixelate shatter'),
  ['warpStabilizer', 'Benötigt eine Stabilisierungsanalyse des Videos'],
  ...table(NO_TIME, 'drizzle cc-particle-world particleWorld particle-systems mercury radioWaves'),
  ['stroke-reveal', 'Benötigt Clip-Masken, die Grafikebenen dem Effekt-Renderer nicht übergeben'],
])

const BY_PARAMETER = new Map<string, string>([
  ['curve', 'Kurvenparameter werden noch nicht unterstützt'],
  ['clip-reference', 'Verweise auf andere Ebenen werden noch nicht unterstützt'],
])

/** Why a graphic layer can't carry an effect; none when it can. */
export function unsupportedReason(effect: EffectDefinition): string | null {
  if (effect.isVirtual) return 'Virtuelle Steuerungen werden noch nicht unterstützt'
  const known = BY_ID.get(effect.id) ?? BY_RENDERER.get(effect.renderFn)
  if (known) return known
  const other = effect.parameters.find(({ type }) => BY_PARAMETER.has(type))
  return other ? BY_PARAMETER.get(other.type)! : null
}
