/*
 * Holds the Wan presets and the parts that other Wan graphs share. wanHead fixes ids 2 to 5, and
 * textsAnd and clipInputs link to these numbers, so a graph that uses them needs the head as well.
 * From the templates, vacePreset makes a preset together with its faster variant, while wan22
 * builds a separate family with its own sizes and decoder. Everything is built when the module
 * loads.
 */
import { MODEL_FILES } from '@/common/generation'
import {
  addLora,
  allOf,
  copyGraph,
  decode,
  encodeText,
  FRAME,
  findNode,
  from,
  type GraphPreset,
  loadImage,
  loadModel,
  loadVae,
  node,
  sample,
  saveWebm,
  shifted,
  type WorkflowGraph,
} from './graph'

export const WAN_NEGATIVE =
  'bright tones, overexposed, static, blurred details, subtitles, style, artwork, painting, picture, still, overall gray, worst quality, low quality, JPEG artifacts, ugly, deformed, extra fingers, poorly drawn hands, poorly drawn face, malformed limbs, fused fingers, cluttered background, three legs, walking backwards'

export const CLIP_SIZE = { ...FRAME, length: '{{FRAMES}}', batch_size: 1 }

/** Text encoder, decoder and the two texts, which all Wan graphs begin with. */
export const wanHead = (vae: string): WorkflowGraph => ({
  2: node('CLIPLoader', { clip_name: MODEL_FILES.wanClip, type: 'wan' }),
  3: loadVae(vae),
  4: encodeText('{{PROMPT}}', from(2)),
  5: encodeText('{{NEGATIVE}}', from(2)),
})

/** The texts alone, with a latent that holds nothing yet. */
export const textsAnd = (latent: string | number) => ({
  positive: from(4),
  negative: from(5),
  latent_image: from(latent),
})

/**
 * The Hunyuan node serves here because its latents have the same channels and the same reduction
 * as those of the first Wan decoder. The 5B model below has another decoder and therefore its own
 * latent node.
 */
export const emptyClip = () => node('EmptyHunyuanLatentVideo', CLIP_SIZE)

/** What nodes take that turn texts and pictures into the beginning of a clip. */
export const clipInputs = { positive: from(4), negative: from(5), vae: from(3), ...CLIP_SIZE }

const textGraph: WorkflowGraph = {
  1: loadModel(MODEL_FILES.wanVace),
  ...wanHead(MODEL_FILES.wanVae),
  6: emptyClip(),
  7: shifted(from(1), 8),
  8: sample(from(7), textsAnd(6)),
  9: decode(from(8)),
  10: saveWebm(from(9), 'zq_wan'),
}

/** A picture as reference, and on demand one that the clip begins with. */
function pictureGraph(hasStartFrame: boolean): WorkflowGraph {
  // Names the node that the sampler and the trimming read from: with a start frame, 15 stands
  // behind 7 and takes over its texts.
  const last = hasStartFrame ? 15 : 7
  // The reference picture takes up latent frames at the beginning. Output 3 of the VACE node tells
  // how many, and node 10 trims them before decoding, or the reference would show in the clip.
  // With a start frame, both VACE nodes act together at strengths 0.6 and 0.4, and the mask of 0
  // marks that frame as one to keep, not to redraw.
  return {
    1: loadModel(MODEL_FILES.wanVace),
    ...wanHead(MODEL_FILES.wanVae),
    6: loadImage('{{REFERENCE_IMAGE}}'),
    7: node('WanVaceToVideo', { ...clipInputs, strength: hasStartFrame ? 0.6 : 1, reference_image: from(6) }),
    ...(hasStartFrame && {
      13: node('SolidMask', { value: 0, ...FRAME }),
      14: loadImage('{{START_FRAME}}'),
      15: node('WanVaceToVideo', {
        ...clipInputs,
        positive: from(7),
        negative: from(7, 1),
        strength: 0.4,
        reference_image: from(6),
        control_video: from(14),
        control_masks: from(13),
      }),
    }),
    8: shifted(from(1), 8),
    9: sample(from(8), allOf(last)),
    10: node('TrimVideoLatent', { samples: from(9), trim_amount: from(last, 3) }),
    11: decode(from(10)),
    12: saveWebm(from(11), 'zq_wan_vace'),
  }
}

/** The preset with the LoRA that needs four steps only. */
function distilled(preset: GraphPreset): GraphPreset {
  // The copy keeps the slow preset as it was, since both variants are offered side by side.
  const template = copyGraph(preset.template)
  // Looked up by class, because the ids differ: the sampling node is 7 in textGraph but 8 in
  // pictureGraph.
  const loader = findNode(template, 'UNETLoader')
  const sampling = findNode(template, 'ModelSamplingSD3')
  const sampler = findNode(template, 'KSampler')
  // As the presets are built on import, a template without one of these nodes fails at loading
  // time and not at the first job.
  if (!loader || !sampling || !sampler)
    throw new Error('comfyWorkflows.distilled: preset has no UNETLoader/ModelSamplingSD3/KSampler.')
  // The chain becomes loader, LoRA, sampling node. Id 20 has to be free in each template that
  // comes through here.
  template[20] = addLora(from(loader[0]), MODEL_FILES.wanDistillLora)
  sampling[1].inputs.model = from(20)
  sampler[1].inputs.sampler_name = 'lcm'
  // At CFG 1 the negative text has no influence on the result; a higher value would bring it back
  // and double the work of each step.
  return { ...preset, template, DEFAULT_STEPS: 4, DEFAULT_CFG: 1 }
}

function vacePreset(template: WorkflowGraph): GraphPreset {
  const preset: GraphPreset = {
    template,
    FPS: 16,
    SHORT_EDGE: 480,
    DEFAULT_STEPS: 30,
    DEFAULT_CFG: 6,
    DEFAULT_NEGATIVE: WAN_NEGATIVE,
  }
  // The variant is made from the preset before this field is added, so it has no `distilled` of
  // its own.
  return { ...preset, distilled: distilled(preset) }
}

export const wanTextToVideo = vacePreset(textGraph)
export const wanImageToVideo = vacePreset(pictureGraph(true))
export const wanReferenceToVideo = vacePreset(pictureGraph(false))

/**
 * Text and picture clips share one graph; spreading `false` adds nothing, so without a start frame
 * node 14 and its link are simply absent. The sides are multiples of 32, which this model needs:
 * 704 is 22 × 32, whereas 720 is not.
 */
const wan22 = (hasStartFrame: boolean): GraphPreset => ({
  FPS: 24,
  SHORT_EDGE: 704,
  SIZES: { '16:9': { width: 1280, height: 704 }, '9:16': { width: 704, height: 1280 } },
  DEFAULT_STEPS: 20,
  DEFAULT_CFG: 5,
  DEFAULT_NEGATIVE: WAN_NEGATIVE,
  template: {
    1: loadModel(MODEL_FILES.wan22Unet5B),
    ...wanHead(MODEL_FILES.wan22Vae),
    ...(hasStartFrame && { 14: loadImage('{{START_FRAME}}') }),
    6: node('Wan22ImageToVideoLatent', {
      vae: from(3),
      ...CLIP_SIZE,
      ...(hasStartFrame && { start_image: from(14) }),
    }),
    7: shifted(from(1), 8),
    8: sample(from(7), textsAnd(6)),
    9: decode(from(8)),
    10: saveWebm(from(9), 'zq_wan22'),
  },
})

export const wan22TextToVideo = wan22(false)
export const wan22ImageToVideo = wan22(true)
