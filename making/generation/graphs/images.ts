/*
 * Builds the graphs that draw still pictures: Flux from text alone, and two Qwen engines that can
 * also take reference pictures. Flux has one fixed graph per model file. For the Qwen engines a
 * function builds the graph for a given number of references, since each needs its own loader node
 * and link. Each preset also carries a ready template for callers that do not choose a number.
 */
import { clamp } from '@/common/basics'
import { MODEL_FILES } from '@/common/generation'
import {
  addLora,
  decode,
  encodeText,
  FRAME,
  from,
  type GraphPreset,
  loadImage,
  loadModel,
  loadVae,
  node,
  output,
  sample,
  sampled,
  scaled,
  type WorkflowGraph,
} from './graph'

const SHORT_EDGE = 1024
const PICTURE = { ...FRAME, batch_size: 1 }

const savePicture = (images: ReturnType<typeof from>, prefix: string) =>
  output('SaveImage', { images, filename_prefix: prefix })

/**
 * The checkpoint brings its own text encoder and VAE, as outputs 1 and 2. The shared decode helper
 * reads the VAE from node 3, so it does not fit here. From sample only the inputs are taken, to
 * set cfg to 1: strength is steered by GUIDANCE, and the graph has no CFG placeholder.
 */
const flux = (file: string): WorkflowGraph => ({
  1: node('CheckpointLoaderSimple', { ckpt_name: file }),
  2: encodeText('{{PROMPT}}', from(1, 1)),
  3: node('FluxGuidance', { conditioning: from(2), guidance: '{{GUIDANCE}}' }),
  4: encodeText('', from(1, 1)),
  5: node('EmptySD3LatentImage', PICTURE),
  6: node('KSampler', {
    ...sample(from(1), { positive: from(3), negative: from(4), latent_image: from(5) }, { sampler: 'euler' })
      .inputs,
    cfg: 1,
  }),
  7: node('VAEDecode', { samples: from(6), vae: from(1, 2) }),
  8: savePicture(from(7), 'zq_flux'),
})

export const fluxTextToImage = {
  schnell: { SHORT_EDGE, DEFAULT_STEPS: 4, DEFAULT_GUIDANCE: 1, template: flux(MODEL_FILES.fluxSchnell) },
  dev: { SHORT_EDGE, DEFAULT_STEPS: 20, DEFAULT_GUIDANCE: 3.5, template: flux(MODEL_FILES.fluxDev) },
}

/** An engine that draws with up to so many pictures beside the text. */
export interface ReferencePreset extends Omit<GraphPreset, 'FPS'> {
  MAX_REFERENCES: number
  /** With references the first pass works in about so many pixels. */
  EDIT_PIXELS?: number
  templateFor(references: number): WorkflowGraph
}

/**
 * Turns any wish into a usable count: 2.6 gives 3, while -2, undefined and NaN give 0.
 */
const whole = (count: number) => Math.max(0, Math.round(Number(count) || 0))
/**
 * Counts from 1, as the placeholders do: a count of 2 gives the entries for 1 and 2, a count of 0
 * an empty object that adds nothing when spread.
 */
const numbered = <Value>(count: number, entry: (number: number) => [string, Value]) =>
  Object.fromEntries(Array.from({ length: count }, (_, index) => entry(index + 1)))

function editTemplate(wished: number): WorkflowGraph {
  // A wish for 5 becomes 3. The loaders then get the ids 11 to 13, which must stay clear of the
  // fixed nodes from 20 on.
  const references = clamp(whole(wished), 0, 3)
  // Both texts are encoded together with the same references, so the positive and the negative
  // side see the same pictures.
  const encoded = (prompt: string) =>
    node('TextEncodeQwenImageEditPlus', {
      clip: from(2),
      vae: from(3),
      prompt,
      ...numbered(references, (number) => [`image${number}`, from(10 + number)]),
    })
  return {
    1: loadModel(MODEL_FILES.qwenEdit),
    2: node('CLIPLoader', { clip_name: MODEL_FILES.hy15ClipQwen, type: 'qwen_image', device: 'default' }),
    3: loadVae(MODEL_FILES.qwenImageVae),
    4: node('ModelSamplingAuraFlow', { model: from(1), shift: 3.1 }),
    5: node('CFGNorm', { model: from(4), strength: 1 }),
    6: addLora(from(5), MODEL_FILES.qwenEditLightning),
    9: node('EmptySD3LatentImage', PICTURE),
    ...numbered(references, (number) => [`${10 + number}`, loadImage(`{{REF_${number}}}`)]),
    7: encoded('{{PROMPT}}'),
    8: encoded('{{NEGATIVE}}'),
    20: sample(
      from(6),
      { positive: from(7), negative: from(8), latent_image: from(9) },
      { sampler: 'euler' },
    ),
    21: decode(from(20)),
    22: savePicture(from(21), 'zq_qwen_edit'),
  }
}

/**
 * The ready template asks for REF_1 to REF_3; a job with fewer pictures needs templateFor with its
 * own count.
 */
export const qwenImageEdit: ReferencePreset = {
  SHORT_EDGE,
  DEFAULT_STEPS: 4,
  DEFAULT_CFG: 1,
  MAX_REFERENCES: 3,
  DEFAULT_NEGATIVE:
    'blurry, low quality, deformed, extra limbs, text, watermark, collage, split screen, grid',
  templateFor: editTemplate,
  template: editTemplate(3),
}

function turboTemplate(wished: number): WorkflowGraph {
  // Unlike in editTemplate the count is not capped here, so callers have to keep to
  // MAX_REFERENCES.
  const references = whole(wished)
  // One node encodes both texts: output 0 is the positive side, output 1 the negative, and guider
  // reads them in that order.
  const encoded = (more = {}) =>
    node('TextEncodeQwenImage21', {
      clip: from(2),
      prompt: '{{PROMPT}}',
      negative_prompt: '{{NEGATIVE}}',
      resolution: 1024,
      ...more,
    })
  const guider = (texts: number) =>
    node('CFGGuider', { model: from(4), positive: from(texts), negative: from(texts, 1), cfg: '{{CFG}}' })
  // The loaders have names, not numbers: sixteen numbered from 11 on would run into the fixed
  // nodes 11, 12, 13 and 20.
  const pictures = numbered(references, (number) => [`images.image_${number}`, from(`ref_${number}`)])
  // The steps lie in the sigmas, nine values for eight steps, so there is no STEPS placeholder.
  // With references the way is 20, 23, 30, 31, 36: the first result is decoded, scaled to full
  // size, encoded again and redrawn from sigma 0.5 with the text alone. Node 21 must read from
  // whichever pass is the last.
  return {
    1: loadModel(MODEL_FILES.qwen21Turbo),
    2: node('CLIPLoader', { clip_name: MODEL_FILES.qwen21Clip, type: 'qwen_image', device: 'default' }),
    3: loadVae(MODEL_FILES.qwen21Vae),
    4: node('QwenImage21Cache', { model: from(1), device: 'auto', dtype: 'default' }),
    9: node('EmptyLatentImage', PICTURE),
    ...numbered(references, (number) => [`ref_${number}`, loadImage(`{{REF_${number}}}`)]),
    7: encoded(references > 0 ? { vae: from(3), ...pictures } : {}),
    10: guider(7),
    11: node('KSamplerSelect', { sampler_name: 'euler' }),
    12: node('ManualSigmas', {
      sigmas: '1.0, 0.978453, 0.95418, 0.926626, 0.89508, 0.845148, 0.704534, 0.414568, 0',
    }),
    13: node('RandomNoise', { noise_seed: '{{SEED}}' }),
    20: sampled(11, 13, 10, 12, 9),
    // Many references leave room for a smaller picture only; a second pass draws it in full.
    ...(references > 0 && {
      23: decode(from(20)),
      30: scaled(from(23), 'FULL'),
      31: node('VAEEncode', { pixels: from(30), vae: from(3) }),
      32: encoded(),
      33: guider(32),
      34: node('ManualSigmas', { sigmas: '0.5, 0.3, 0.12, 0' }),
      36: sampled(11, 13, 33, 34, 31),
    }),
    21: decode(from(references > 0 ? 36 : 20)),
    22: savePicture(from(21), 'zq_qwen21'),
  }
}

export const qwenImage21Turbo: ReferencePreset = {
  SHORT_EDGE,
  DEFAULT_STEPS: 8,
  DEFAULT_CFG: 1,
  MAX_REFERENCES: 16,
  DEFAULT_NEGATIVE: '',
  EDIT_PIXELS: 1024 * 1024,
  templateFor: turboTemplate,
  template: turboTemplate(0),
}
