/*
 * Changes finished graphs by slipping nodes in between existing ones. Each function recognises the
 * graphs it fits by node ids, classes or file names, works on a copy, and hands back the very same
 * object if nothing fits. Callers can therefore tell by identity whether something was changed.
 * Renumbering nodes in the presets makes a transform pass over them without an error.
 */
import { MODEL_FILES } from '@/common/generation'
import { addLora, copyGraph, findNode, from, type Link, node, scaled, type WorkflowGraph } from './graph'

/** Goes ahead of the prompt wherever a style LoRA was added. */
export const STYLE_LORA_TRIGGER = 'hqstyle, cinematic film look.'
const STYLE_LORA_STRENGTH = 0.8
const IMAGE_STYLE_LORA_STRENGTH = 1
const STYLE_LORA_FILE = MODEL_FILES.styleLora
const IMAGE_STYLE_LORA_FILE = MODEL_FILES.imageStyleLora
const IMAGE_STYLE_LORA_FILE_QWEN21 = MODEL_FILES.imageStyleLoraQwen21
const UPSCALE_MODEL_FILE = MODEL_FILES.upscaler

/**
 * A word as id cannot clash with the numbered nodes of the presets.
 */
const STYLE = 'style_lora'

/**
 * The reader has to exist, which both callers check first. Its model link is turned from the
 * source to the new LoRA, which itself reads from the source.
 */
function between(graph: WorkflowGraph, source: number, reader: number, file: string, strength: number) {
  const next = copyGraph(graph)
  next[STYLE] = addLora(from(source), file, strength)
  next[reader]!.inputs.model = from(STYLE)
  return next
}

const loadsLora = (graph: WorkflowGraph, id: number, file: string) =>
  graph[id]?.class_type === 'LoraLoaderModelOnly' && graph[id].inputs.lora_name === file

/** For clips that begin with a picture; any other graph comes back as it is. */
export function withStyleLora(graph: WorkflowGraph): WorkflowGraph {
  // Nodes 21, 17 and 16 are the low-noise LoRA, its sampling shift and the picture input. The
  // style thus acts only in the second of the two passes.
  if (!loadsLora(graph, 21, MODEL_FILES.wan22I2vLoraLow) || !graph[17] || !graph[16]) return graph
  return between(graph, 21, 17, STYLE_LORA_FILE, STYLE_LORA_STRENGTH)
}

export function withImageStyleLora(graph: WorkflowGraph): WorkflowGraph {
  if (graph[4]?.class_type === 'QwenImage21Cache' && graph[1]?.inputs.unet_name === MODEL_FILES.qwen21Turbo)
    return between(graph, 1, 4, IMAGE_STYLE_LORA_FILE_QWEN21, IMAGE_STYLE_LORA_STRENGTH)
  if (loadsLora(graph, 6, MODEL_FILES.qwenEditLightning) && graph[20])
    return between(graph, 6, 20, IMAGE_STYLE_LORA_FILE, IMAGE_STYLE_LORA_STRENGTH)
  return graph
}

/** Enlarges the pictures ahead of whoever writes them. */
export function withUpscaleTail(graph: WorkflowGraph): WorkflowGraph {
  // CreateVideo comes first because the pictures enter there if a graph has one; otherwise
  // SaveWEBM takes them itself.
  const writer = findNode(graph, 'CreateVideo') ?? findNode(graph, 'SaveWEBM')
  if (!writer) return graph
  const next = copyGraph(graph)
  const { inputs } = next[writer[0]]!
  next.up_model = node('UpscaleModelLoader', { model_name: UPSCALE_MODEL_FILE })
  // The old picture link must be read before it is replaced below. For the same reason this runs
  // once per graph: a second call would feed up_apply from up_fit and close a circle.
  next.up_apply = node('ImageUpscaleWithModel', {
    upscale_model: from('up_model'),
    image: inputs.images as Link,
  })
  next.up_fit = scaled(from('up_apply'), 'OUT')
  inputs.images = from('up_fit')
  return next
}
