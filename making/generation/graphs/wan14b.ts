/*
 * Builds the graphs of the Wan 2.2 14B models, in which two models share one sampling schedule.
 * Three flags choose between text, start frame, and start with end frame, each with or without
 * more motion. The first sampler stops partway and hands its still noisy latent to the second,
 * which finishes it. The style transform recognises these graphs by nodes 16, 17 and 21, so those
 * ids must keep their roles.
 */
import { MODEL_FILES } from '@/common/generation'
import {
  addLora,
  allOf,
  decode,
  from,
  type GraphPreset,
  loadImage,
  loadModel,
  node,
  saveWebm,
  shifted,
  type WorkflowGraph,
} from './graph'
import { clipInputs, emptyClip, textsAnd, WAN_NEGATIVE, wanHead } from './wan'

const WAN22_14B_MOTION_STEPS = 6

const { wan22I2vHigh, wan22I2vLow, wan22I2vLoraHigh, wan22I2vLoraLow } = MODEL_FILES
const { wan22T2vHigh, wan22T2vLow, wan22T2vLoraHigh, wan22T2vLoraLow } = MODEL_FILES

interface Flags {
  start?: boolean
  /** Only together with a start frame. */
  end?: boolean
  /** More movement: the first steps run without the LoRA that speeds them up. */
  motion?: boolean
}

/** One schedule in two passes: a model for the noisy steps, another one for the rest. */
function graph({ start, end, motion }: Flags): WorkflowGraph {
  // Both kinds of source supply the two texts and the starting latent. `end` without `start` is
  // ignored and gives a plain text graph.
  const source = start ? allOf(16) : textsAnd(6)
  // The switch is a fixed step and not a share of STEPS: 2 of the default 4, or 3 of 6 with
  // motion. A caller who asks for 8 steps without motion gets 2 and 6. STEPS must be above this
  // number, or nothing is left for the second model.
  const halfTime = motion ? 3 : 2
  const pass = { steps: '{{STEPS}}', sampler_name: 'euler', scheduler: 'simple', ...source }
  // Samplers 8 and 18 have to agree. The first adds the noise and returns what is left of it; the
  // second adds none, so its seed of 0 does not matter, and takes its latent from 8, which
  // overrides the one spread in by `pass`. The end step of 10,000 lies past every schedule and
  // means to the end. With motion, the first pass skips its LoRA and therefore uses a real CFG of
  // 3.5 and a shift of 8, while the second stays as it is.
  return {
    1: loadModel(start ? wan22I2vHigh : wan22T2vHigh),
    11: loadModel(start ? wan22I2vLow : wan22T2vLow),
    ...wanHead(MODEL_FILES.wanVae),
    ...(start
      ? {
          14: loadImage('{{START_FRAME}}'),
          ...(end && { 15: loadImage('{{END_FRAME}}') }),
          16: node(end ? 'WanFirstLastFrameToVideo' : 'WanImageToVideo', {
            ...clipInputs,
            start_image: from(14),
            ...(end && { end_image: from(15) }),
          }),
        }
      : { 6: emptyClip() }),
    20: addLora(from(1), start ? wan22I2vLoraHigh : wan22T2vLoraHigh),
    21: addLora(from(11), start ? wan22I2vLoraLow : wan22T2vLoraLow),
    7: motion ? shifted(from(1), 8) : shifted(from(20), 5),
    17: shifted(from(21), 5),
    8: node('KSamplerAdvanced', {
      ...pass,
      model: from(7),
      add_noise: 'enable',
      noise_seed: '{{SEED}}',
      cfg: motion ? 3.5 : '{{CFG}}',
      start_at_step: 0,
      end_at_step: halfTime,
      return_with_leftover_noise: 'enable',
    }),
    18: node('KSamplerAdvanced', {
      ...pass,
      model: from(17),
      add_noise: 'disable',
      noise_seed: 0,
      cfg: '{{CFG}}',
      latent_image: from(8),
      start_at_step: halfTime,
      end_at_step: 10_000,
      return_with_leftover_noise: 'disable',
    }),
    9: decode(from(18)),
    10: saveWebm(from(9), 'zq_wan22_14b'),
  }
}

/**
 * CFG 1 suits the passes with a LoRA; with motion it reaches only the second one, as the first has
 * its own fixed value. The six steps there match the switch after step 3.
 */
const preset = (flags: Flags): GraphPreset => ({
  template: graph(flags),
  FPS: 16,
  SHORT_EDGE: 720,
  SIZES: { '16:9': { width: 1280, height: 720 }, '9:16': { width: 720, height: 1280 } },
  SIZES_LOW: { '16:9': { width: 832, height: 480 }, '9:16': { width: 480, height: 832 } },
  MAX_FRAMES_AT_FULL: 97,
  DEFAULT_STEPS: flags.motion ? WAN22_14B_MOTION_STEPS : 4,
  DEFAULT_CFG: 1,
  DEFAULT_NEGATIVE: WAN_NEGATIVE,
  ...(flags.motion && { motion: true }),
})

export const wan22b14TextToVideo = preset({})
export const wan22b14ImageToVideo = preset({ start: true })
export const wan22b14FirstLastToVideo = preset({ start: true, end: true })
export const wan22b14TextToVideoMotion = preset({ motion: true })
export const wan22b14ImageToVideoMotion = preset({ start: true, motion: true })
export const wan22b14FirstLastToVideoMotion = preset({ start: true, end: true, motion: true })
