import { mapValues } from '@/common/basics'
import type { Size } from '@/common/geometry'

/** Output `output` of another node. */
export type Link = [node: string, output: number]

export type InputValue = string | number | boolean | Link

export interface GraphNode {
  class_type: string
  inputs: Record<string, InputValue>
  /** The file that this node writes is the job's result; the server never sees the mark. */
  _zqOutput?: true
}

/** What the generation server runs: nodes by id. A text `{{NAME}}` is filled when the job is made. */
export type WorkflowGraph = Record<string, GraphNode>

/** A graph with the values for which it was tuned; what is absent does not apply to it. */
export interface GraphPreset {
  template: WorkflowGraph
  FPS: number
  /** Where `SIZES` has no entry for a shape, its size follows from this many pixels. */
  SHORT_EDGE: number
  SIZES?: Readonly<Record<string, Size>>
  /** For long clips, and when the card's memory did not do for the full size. */
  SIZES_LOW?: Readonly<Record<string, Size>>
  MAX_FRAMES_AT_FULL?: number
  /** Frame counts are a multiple of this plus one. */
  FRAME_GRID?: number
  DEFAULT_STEPS: number
  DEFAULT_CFG: number
  DEFAULT_NEGATIVE: string
  MIME?: string
  /** Graphs of one set share their models; between sets the card is cleared. */
  MODEL_SET?: string
  /** The same with a LoRA that needs a few steps only. */
  distilled?: GraphPreset
  motion?: true
}

export const node = (class_type: string, inputs: GraphNode['inputs']): GraphNode => ({ class_type, inputs })

export const output = (class_type: string, inputs: GraphNode['inputs']): GraphNode => ({
  class_type,
  inputs,
  _zqOutput: true,
})

export const from = (id: string | number, index = 0): Link => [String(id), index]

export const FRAME = { width: '{{WIDTH}}', height: '{{HEIGHT}}' }

export const loadModel = (file: string) => node('UNETLoader', { unet_name: file, weight_dtype: 'default' })
export const loadVae = (file: string) => node('VAELoader', { vae_name: file })
export const loadImage = (name: string) => node('LoadImage', { image: name })
export const encodeText = (text: string, clip: Link) => node('CLIPTextEncode', { text, clip })
export const addLora = (model: Link, file: string, strength: number | string = 1) =>
  node('LoraLoaderModelOnly', { model, lora_name: file, strength_model: strength })
export const shifted = (model: Link, shift: number) => node('ModelSamplingSD3', { model, shift })
export const decode = (samples: Link) => node('VAEDecode', { samples, vae: from(3) })

/** A picture in another size, which a job tells by so named numbers. */
export const scaled = (image: Link, size: 'OUT' | 'FULL') =>
  node('ImageScale', {
    image,
    upscale_method: 'lanczos',
    width: `{{${size}_WIDTH}}`,
    height: `{{${size}_HEIGHT}}`,
    crop: 'disabled',
  })

export const saveWebm = (images: Link, prefix: string) =>
  output('SaveWEBM', { images, filename_prefix: prefix, codec: 'vp9', fps: '{{FPS}}', crf: 14 })

/** Where a sampler takes its conditioning and its picture from: nodes hand on all three, in this order. */
export const allOf = (id: string | number) => ({
  positive: from(id, 0),
  negative: from(id, 1),
  latent_image: from(id, 2),
})

export const sample = (
  model: Link,
  conditioning: ReturnType<typeof allOf>,
  { seed = '{{SEED}}', sampler = 'uni_pc' } = {},
) =>
  node('KSampler', {
    model,
    seed,
    steps: '{{STEPS}}',
    cfg: '{{CFG}}',
    sampler_name: sampler,
    scheduler: 'simple',
    ...conditioning,
    denoise: 1,
  })

export const sampled = (sampler: number, noise: number, guide: number, sigmas: number, latent: number) =>
  node('SamplerCustomAdvanced', {
    noise: from(noise),
    guider: from(guide),
    sampler: from(sampler),
    sigmas: from(sigmas),
    latent_image: from(latent),
  })

/** Copies what a transform changes; a stored graph stays as it is. */
export const copyGraph = (graph: WorkflowGraph): WorkflowGraph =>
  mapValues(graph, (entry) => ({ ...entry, inputs: { ...entry.inputs } }))

export const findNode = (graph: WorkflowGraph, classType: string): [string, GraphNode] | undefined =>
  Object.entries(graph).find(([, { class_type }]) => class_type === classType)
