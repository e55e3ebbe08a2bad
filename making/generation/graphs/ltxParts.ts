/*
 * Supplies the building blocks of the LTX graphs. The one-line helpers return a node and leave its
 * id to the caller, while withHold and withLayout write into the graph they are given and return a
 * new Running that points to what they wrote. Callers go on from that result, so guides chain one
 * behind the other. The fixed links count on nodes 3, 4 and 14 being in the graph by the time it
 * runs.
 */
import { MODEL_FILES } from '@/common/generation'
import { addLora, FRAME, from, type Link, node, type WorkflowGraph } from './graph'

/** Half the size, in which the first of two passes works. */
export const HALF_FRAME = { width: '{{HALF_WIDTH}}', height: '{{HALF_HEIGHT}}' }

/** What the next node builds on: the model, the node with the texts, and the picture so far. */
export interface Running {
  model: Link
  texts: string | number
  latent: Link
}

/**
 * The negative text is output 1 of the same node, so `texts` has to name a node that puts out the
 * pair in this order, as guide and crop nodes do.
 */
export const textsOf = ({ texts }: Pick<Running, 'texts'>) => ({
  positive: from(texts),
  negative: from(texts, 1),
})
export const fitted = (image: Link, method: string) =>
  node('ImageScale', { image, upscale_method: method, ...FRAME, crop: 'center' })
export const prepared = (image: Link) => node('LTXVPreprocess', { image, img_compression: 18 })
export const schedule = (sigmas: string) => node('ManualSigmas', { sigmas })
export const withSound = (video: Link, sound: Link) =>
  node('LTXVConcatAVLatent', { video_latent: video, audio_latent: sound })
export const separated = (latent: Link) => node('LTXVSeparateAVLatent', { av_latent: latent })
export const cropped = (running: Running, latent: Link) =>
  node('LTXVCropGuides', { ...textsOf(running), latent })

export function withHold(graph: WorkflowGraph, id: number, running: Running): Running {
  graph[id] = node('LTXVAddGuide', {
    ...textsOf(running),
    vae: from(3),
    latent: running.latent,
    image: from(14),
    frame_idx: '{{MID_FRAME}}',
    strength: '{{HOLD_STRENGTH}}',
  })
  // A guide node puts out the two texts and then the latent, hence output 2. The model passes
  // through unchanged.
  return { ...running, texts: id, latent: from(id, 2) }
}

export function withLayout(graph: WorkflowGraph, running: Running): Running {
  Object.assign(graph, {
    80: node('LoadVideo', { file: '{{LAYOUT_VIDEO}}' }),
    81: node('GetVideoComponents', { video: from(80) }),
    82: fitted(from(81), 'bilinear'),
    83: addLora(running.model, MODEL_FILES.ltx25LayoutLora, '{{LAYOUT_STRENGTH}}'),
    84: node('GetICLoRAParameters', { iclora_model: from(83) }),
    85: node('LTXVAddGuide', {
      ...textsOf(running),
      vae: from(3),
      latent: running.latent,
      image: from(82),
      frame_idx: 0,
      strength: 1,
      iclora_parameters: from(84),
    }),
  })
  // Here the model changes too: a guider built from the old Running would sample without the
  // layout LoRA.
  return { model: from(83), texts: 85, latent: from(85, 2) }
}

export const decoded = (video: Link, sound: Link): WorkflowGraph => ({
  60: node('VAEDecodeTiled', {
    samples: video,
    vae: from(3),
    tile_size: 512,
    overlap: 64,
    temporal_size: 64,
    temporal_overlap: 16,
  }),
  61: node('LTXVAudioVAEDecode', { samples: sound, audio_vae: from(4) }),
})
