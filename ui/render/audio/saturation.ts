import { clamp, clamp01, numberOr } from '@/common/basics'
import type { AudioEffectParams } from '@/common/project'

/** Loudness that is assumed where there is no sound to measure: -20 dBFS. */
const SATURATION_REFERENCE_LEVEL = 0.1
const CURVE_POINTS = 4096
const SILENT = 1e-9

type Settings = AudioEffectParams | null | undefined

function normalised(settings: Settings) {
  const mix = settings?.mix == null ? 100 : Number(settings.mix)
  return {
    drive: numberOr(settings?.drive),
    inputGain: 10 ** (numberOr(settings?.gainDb) / 20),
    mix: Number.isFinite(mix) ? clamp01(mix / 100) : 1,
  }
}

export const isSaturationActive = (settings: Settings): boolean =>
  Boolean(settings && settings.enabled !== false && numberOr(settings.drive) > 0)

const saturationDriveFactor = (drive: number) => 1 + Math.max(0, drive) * 0.2

const saturateSample = (x: number, factor: number) => Math.tanh(factor * clamp(x, -1, 1)) / Math.tanh(factor)

function saturationCurve(drive: number, points = CURVE_POINTS): Float32Array<ArrayBuffer> {
  const factor = saturationDriveFactor(drive)
  return Float32Array.from({ length: points }, (_, i) => saturateSample((2 * i) / (points - 1) - 1, factor))
}

/** What brings saturated sound back to the loudness that it had, over a stretch of seconds of the clip. */
export function saturationCompensationGain(
  buffer: AudioBuffer | null | undefined,
  from: number | undefined,
  to: number | undefined,
  settings: Settings,
  volume = 1,
): number {
  const { drive, inputGain } = normalised(settings)
  const factor = saturationDriveFactor(drive)
  let [before, after, count] = [0, 0, 0]
  if (buffer?.length) {
    const channels = Array.from({ length: buffer.numberOfChannels }, (_, i) => buffer.getChannelData(i))
    const end = Math.min(buffer.length, Math.ceil((to ?? buffer.duration) * buffer.sampleRate))
    for (let i = Math.max(0, Math.floor((from ?? 0) * buffer.sampleRate)); i < end; i++, count++) {
      const mono = channels.reduce((sum, samples) => sum + samples[i]!, 0) / channels.length
      before += (mono * volume) ** 2
      after += saturateSample(mono * volume * inputGain, factor) ** 2
    }
  }
  if (!before) {
    const level = SATURATION_REFERENCE_LEVEL * volume
    const output = Math.abs(saturateSample(level * Math.SQRT2 * inputGain, factor)) / Math.SQRT2
    return output > SILENT ? (level * inputGain) / output : 1
  }
  const output = Math.sqrt(after / count)
  return output > SILENT ? (Math.sqrt(before / count) * inputGain) / output : 1
}

/** Louder than this many times full scale, what passes by unbent would be cut off. */
const HEADROOM = 8

/**
 * Lets sound pass as it is, but as late as a shaper lets go of it: beside its bent copy it would sound hollow if it
 * came earlier.
 */
const asLate = (context: BaseAudioContext, oversample: OverSampleType): AudioNode[] => [
  new GainNode(context, { gain: 1 / HEADROOM }),
  new WaveShaperNode(context, { curve: Float32Array.of(-1, 0, 1), oversample }),
  new GainNode(context, { gain: HEADROOM }),
]

/** Bends loud samples softly; answers its last node and puts all of them into the list. */
export function buildSaturationChain(
  context: BaseAudioContext,
  input: AudioNode,
  settings: Settings,
  makeup = 1,
  nodes: AudioNode[] = [],
): AudioNode {
  const { drive, inputGain, mix } = normalised(settings)
  const oversample = '4x'
  const gain = (value: number) => new GainNode(context, { gain: value })
  const wet = [
    gain(inputGain),
    new WaveShaperNode(context, { curve: saturationCurve(drive), oversample }),
    gain(makeup),
    gain(mix),
  ]
  const dry = [...(mix < 1 ? asLate(context, oversample) : []), gain(1 - mix)]
  const sum = gain(1)
  nodes.push(...wet, ...dry, sum)
  for (const way of [wet, dry]) way.reduce((tail: AudioNode, node) => tail.connect(node), input).connect(sum)
  return sum
}
