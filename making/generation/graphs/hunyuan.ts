/*
 * Builds the two HunyuanVideo 1.5 presets, from text and from a start frame, with one function.
 * Loading, sampling, decoding and saving are shared; the flag chooses the model file and where the
 * sampler gets its conditioning and latent.
 */
import { MODEL_FILES } from '@/common/generation'
import { allOf, from, type GraphPreset, loadImage, loadModel, node, sample, saveWebm, shifted } from './graph'
import { CLIP_SIZE, clipInputs, textsAnd, WAN_NEGATIVE, wanHead } from './wan'

/**
 * With a start frame, node 16 combines texts, picture and CLIP vision output, and node 8 takes all
 * three inputs from it. Without one, node 6 supplies an empty latent and the picture nodes are
 * left out, so the graph does not ask for START_FRAME. The flag must switch the model, the nodes
 * and the sampler's inputs together.
 */
const preset = (hasStartFrame: boolean): GraphPreset => ({
  FPS: 24,
  SHORT_EDGE: 480,
  SIZES: { '16:9': { width: 832, height: 480 }, '9:16': { width: 480, height: 832 } },
  DEFAULT_STEPS: 20,
  DEFAULT_CFG: 1,
  DEFAULT_NEGATIVE: WAN_NEGATIVE,
  template: {
    1: loadModel(hasStartFrame ? MODEL_FILES.hy15I2v : MODEL_FILES.hy15T2v),
    ...wanHead(MODEL_FILES.hy15Vae),
    2: node('DualCLIPLoader', {
      clip_name1: MODEL_FILES.hy15ClipQwen,
      clip_name2: MODEL_FILES.hy15ClipByt5,
      type: 'hunyuan_video_15',
    }),
    ...(hasStartFrame
      ? {
          14: loadImage('{{START_FRAME}}'),
          12: node('CLIPVisionLoader', { clip_name: MODEL_FILES.hy15ClipVision }),
          13: node('CLIPVisionEncode', { clip_vision: from(12), image: from(14), crop: 'center' }),
          16: node('HunyuanVideo15ImageToVideo', {
            ...clipInputs,
            start_image: from(14),
            clip_vision_output: from(13),
          }),
        }
      : { 6: node('EmptyHunyuanVideo15Latent', CLIP_SIZE) }),
    7: shifted(from(1), 5),
    8: sample(from(7), hasStartFrame ? allOf(16) : textsAnd(6), { sampler: 'euler' }),
    9: node('VAEDecodeTiled', {
      samples: from(8),
      vae: from(3),
      tile_size: 256,
      overlap: 64,
      temporal_size: 64,
      temporal_overlap: 8,
    }),
    10: saveWebm(from(9), 'zq_hy15'),
  },
})

export const hy15TextToVideo = preset(false)
export const hy15ImageToVideo = preset(true)
