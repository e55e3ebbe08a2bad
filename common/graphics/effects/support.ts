/*
 * Decides whether a graphic layer can carry an effect of the catalogue and, if not, gives the
 * German text that says why. The tables are asked in a fixed order and the first reason found is
 * returned: virtual effects, then the effect's id, its render function and last the types of its
 * parameters. An effect that no table names is therefore accepted as soon as it has shown
 * parameters and `PARAM_UI` knows all their types.
 */
import type { EffectDefinition } from '@/common/effects'

const NOT_YET = 'Im Effekt-Renderer noch nicht verfügbar'
const OTHER_LAYER = 'Benötigt Pixel einer anderen Ebene oder Tiefeninformationen'
const EARLIER = 'Benötigt Bildverlauf (frühere Einzelbilder)'
const NO_TIME = 'Benötigt die Wiedergabezeit; ein Standbild bei t = 0 bleibt unverändert'

/**
 * Names are parted by exactly one space: 'pixelate shatter' gives two pairs with the same reason.
 */
const table = (reason: string, names: string) => names.split(' ').map((name) => [name, reason] as const)

/**
 * Keyed by render function, so one entry covers every effect that draws with it.
 */
const BY_RENDERER = new Map<string, string>([
  ...table(
    NOT_YET,
    'applyVibrance applySmartBlur applyChannelBlur applyEmboss applyMosaic applyCartoon applyInvertChannels applyColorRangeKey applyLinearColorKey applyAdvancedSpillSuppressor applyBevelAlpha applyKeyCleaner applyUltraKey',
  ),
  ...table(
    OTHER_LAYER,
    'applyCameraLensBlur applySetMatte applyFog3D applyDepthMatte applyDepth3DDOF applyCompoundArithmetic applyTimecodeBurnIn applyAudioSpectrum applyAudioWaveform',
  ),
  ...table(EARLIER, 'applyEcho applyPosterizeTime applyForceMotionBlur applyTimeDisplacement applyTimewarp'),
])

/**
 * Keyed by effect id and asked before the render function, so a reason given here wins.
 */
const BY_ID = new Map<string, string>([
  ...table(NOT_YET, 'pixelate shatter'),
  ['warpStabilizer', 'Benötigt eine Stabilisierungsanalyse des Videos'],
  ['vr-converter', 'Wirkt nur im VR-Konverter des Video-Editors'],
  ...table(NO_TIME, 'drizzle cc-particle-world particleWorld particle-systems mercury radioWaves'),
  ['morphCut', 'Übergang zwischen zwei Videoclips; auf einer Ebene ohne Wirkung'],
  ['stroke-reveal', 'Benötigt Clip-Masken, die Grafikebenen dem Effekt-Renderer nicht übergeben'],
])

/**
 * Only supplies wording. A type is refused because `PARAM_UI` lacks it; without an entry here it
 * gets the general text.
 */
const BY_PARAMETER = new Map<string, string>([
  ['curve', 'Kurvenparameter werden noch nicht unterstützt'],
  ['file', 'Dateiparameter werden noch nicht unterstützt'],
  ['clip-reference', 'Verweise auf andere Ebenen werden noch nicht unterstützt'],
  ['button', 'Schaltflächenparameter werden noch nicht unterstützt'],
])

export type GraphicParamUi = 'slider' | 'toggle' | 'select' | 'color' | 'point'

/** How each kind of parameter is edited on a graphic layer. */
export const PARAM_UI: Readonly<Record<string, GraphicParamUi>> = {
  slider: 'slider',
  toggle: 'toggle',
  checkbox: 'toggle',
  select: 'select',
  dropdown: 'select',
  color: 'color',
  point: 'point',
}

/** Why a graphic layer can't carry an effect; none when it can. */
export function unsupportedReason(effect: EffectDefinition): string | null {
  if (effect.isVirtual) return 'Virtuelle Steuerungen werden noch nicht unterstützt'
  const known = BY_ID.get(effect.id) ?? BY_RENDERER.get(effect.renderFn)
  if (known) return known
  // A hidden parameter can't rule an effect out, whatever its type, but an effect with nothing
  // else is refused at the end.
  const shown = effect.parameters.filter(({ type }) => type !== 'hidden')
  const other = shown.find(({ type }) => !PARAM_UI[type])
  if (other) return BY_PARAMETER.get(other.type) ?? `Parametertyp "${other.type}" wird noch nicht unterstützt`
  return shown.length > 0 ? null : 'Der Effekt hat keine Parameter'
}
