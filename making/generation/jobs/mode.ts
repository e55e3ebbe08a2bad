/*
 * Settles what a video job will do before anything is uploaded or run. Options that the engine
 * can't use are dropped, the rest decide the mode, and mode and options together choose the
 * preset. The flags in the answer already take the engine into account, so callers should use them
 * and not the raw options.
 */
import { ENGINE_GRAPHS, type EngineModes, type PlainMode } from '../graphs/engines'
import { ltx25Preset } from '../graphs/ltx'
import type { VideoOptions } from './videoOptions'

const DEFAULT_ENGINE = 'wan-vace-1.3b-local'
const LTX = 'ltx-2.5-local'

const MOTION = { t2v: 't2vMotion', i2v: 'i2vMotion', flf: 'flfMotion' } as const

/**
 * The order is the rule: a voice goes before an end frame, that before a start frame, and a
 * reference counts only without any of them.
 */
function modeOf(engine: EngineModes, options: VideoOptions, hasVoice: boolean, hasEnd: boolean): PlainMode {
  if (hasVoice) return 's2v'
  if (hasEnd) return 'flf'
  if (options.imageBase64) return 'i2v'
  return hasReference(options) && engine.r2v ? 'r2v' : 't2v'
}

/** A reference that is the start frame itself says nothing more. */
export const hasReference = ({ referenceBase64, imageBase64 }: VideoOptions): boolean =>
  Boolean(referenceBase64) && referenceBase64 !== imageBase64

/** What of the options an engine can use, and the graph that follows from it. */
export function planVideo(options: VideoOptions, identityLora = '') {
  const { model = DEFAULT_ENGINE, imageBase64, referenceAudio } = options
  const engine = ENGINE_GRAPHS[model] ?? ENGINE_GRAPHS[DEFAULT_ENGINE]!
  const isLtx = model === LTX
  const speaks = isLtx && Boolean(options.speaks)
  const holdGuide = isLtx && Boolean(options.holdGuide)
  const layout = isLtx && Boolean(options.layoutVideo?.base64 && options.layoutLora)
  const start = Boolean(imageBase64)
  // A voice also needs a start frame. When the model speaks the line itself, the recording is left
  // out and the mode stays open for the frames.
  const hasVoice = Boolean(options.audioBase64 && start && engine.s2v && !speaks)
  const hasEnd = Boolean(options.endImageBase64 && start && engine.flf && !hasVoice)
  const mode = modeOf(engine, options, hasVoice, hasEnd)

  const plain = engine[mode]!
  // Modes without an entry in `MOTION`, such as 's2v', keep their plain graph.
  const moving = options.motion && mode in MOTION ? engine[MOTION[mode as keyof typeof MOTION]] : undefined
  const chosen =
    mode !== 's2v' && (speaks || holdGuide || layout)
      ? ltx25Preset({
          start,
          end: hasEnd,
          speaks,
          identityLora: speaks && referenceAudio ? identityLora : undefined,
          holdGuide,
          layout,
        })
      : (moving ?? plain)
  return {
    mode,
    preset: (options.distilled && chosen.distilled) || chosen,
    /** Jobs of one group share their models. */
    modelSet: plain.MODEL_SET ?? (mode === 's2v' ? 'speech' : 'wan'),
    hasVoice,
    hasEnd,
    speaks,
  }
}

export type VideoPlan = ReturnType<typeof planVideo>
