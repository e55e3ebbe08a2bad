/*
 * Draws a single picture with one of two kinds of model. generateImage looks the model up in
 * WITH_REFERENCES; what is found there can work from reference pictures and take a style LoRA, and
 * everything else goes to Flux, which ignores both options. Each way works out a size, fills in
 * the values of its template and hands them to runWorkflow.
 */
import { fluxTextToImage, qwenImage21Turbo, qwenImageEdit, type ReferencePreset } from '../graphs/images'
import { STYLE_LORA_TRIGGER, withImageStyleLora } from '../graphs/transforms'
import {
  type MediaData,
  normaliseSeed,
  type RunOptions,
  runWorkflow,
  uploadImage,
  withComfyBase,
} from '../server'
import { frameSize, inSteps } from './frameSize'
import { prepareModelSet } from './modelSet'
import { cfgOf, joined, type SamplerOptions, stepsOf } from './values'

export interface LocalImageOptions
  extends SamplerOptions,
    Pick<RunOptions, 'maxPollSeconds' | 'keepLoaded' | 'onEvent' | 'signal'> {
  model?: string
  aspectRatio?: string
  guidance?: number | null
  negative?: string
  /** Pictures that the new one is drawn after, in the order in which the prompt counts them. */
  references?: readonly Partial<MediaData>[]
  styleLora?: boolean
}

const WITH_REFERENCES: Readonly<Record<string, ReferencePreset>> = {
  'comfy:qwen-image-2.1-turbo': qwenImage21Turbo,
  'comfy:qwen-image-edit': qwenImageEdit,
}

const waiting = ({ keepLoaded, onEvent, signal }: LocalImageOptions) => ({
  keepLoaded,
  onEvent,
  signal,
  mime: 'image/png',
})

async function drawFlux(prompt: string, options: LocalImageOptions) {
  // Any name other than flux-dev ends here as schnell, a missing or misspelt one included.
  const preset = options.model === 'comfy:flux-dev' ? fluxTextToImage.dev : fluxTextToImage.schnell
  const { width, height } = frameSize(options.aspectRatio, preset.SHORT_EDGE)
  // `??` lets a guidance of 0 through; only null or undefined take the preset's value.
  const values = {
    PROMPT: prompt,
    SEED: normaliseSeed(options.seed),
    WIDTH: width,
    HEIGHT: height,
    STEPS: stepsOf(options, preset),
    GUIDANCE: options.guidance ?? preset.DEFAULT_GUIDANCE,
  }
  const { maxPollSeconds = 300 } = options
  return runWorkflow(preset.template, values, { ...waiting(options), maxPollSeconds })
}

/** The size of the first pass: about so many pixels in the same shape. */
function workSize(full: { width: number; height: number }, pixels: number) {
  // The root spreads the change over both sides. For 1920 × 1088 and a wish of 1,048,576 pixels
  // the factor is 0.708, which gives 1360 × 771 and, in steps of 32, 1376 × 768. Shape and pixel
  // count are therefore only nearly met.
  const factor = Math.sqrt(pixels / (full.width * full.height))
  return { width: inSteps(full.width * factor, 32), height: inSteps(full.height * factor, 32) }
}

async function drawWithReferences(preset: ReferencePreset, prompt: string, options: LocalImageOptions) {
  await prepareModelSet('image')
  // Empty entries go before the cut, so they do not use up a place. They also shift the numbering:
  // if the second of three is empty, the third becomes REF_2, and a prompt that counts pictures
  // has to allow for that.
  const references = (options.references ?? [])
    .filter((reference) => reference?.base64)
    .slice(0, preset.MAX_REFERENCES)
  const names: Record<string, string> = {}
  // Uploads run one after the other, and a failed one ends the job before anything is drawn.
  for (const [index, reference] of references.entries())
    names[`REF_${index + 1}`] = await uploadImage(reference, { onEvent: options.onEvent })

  const full = frameSize(options.aspectRatio, preset.SHORT_EDGE)
  // Only a picture with references starts smaller, and only if the preset names a pixel count. The
  // full size goes along in FULL_WIDTH and FULL_HEIGHT either way.
  const size = references.length > 0 && preset.EDIT_PIXELS ? workSize(full, preset.EDIT_PIXELS) : full
  // The template is built for exactly as many references as were uploaded, so that each REF
  // placeholder has a name.
  const plain = preset.templateFor(references.length)
  const graph = options.styleLora ? withImageStyleLora(plain) : plain
  // Comparing identity shows whether the LoRA really went in, since withImageStyleLora returns the
  // same object if the graph does not fit. The trigger words are then left out as well.
  const values = {
    ...names,
    PROMPT: graph === plain ? prompt : `${STYLE_LORA_TRIGGER} ${prompt}`,
    NEGATIVE: joined(preset.DEFAULT_NEGATIVE, options.negative),
    SEED: normaliseSeed(options.seed),
    WIDTH: size.width,
    HEIGHT: size.height,
    FULL_WIDTH: full.width,
    FULL_HEIGHT: full.height,
    STEPS: stepsOf(options, preset),
    CFG: cfgOf(options, preset),
  }
  const { maxPollSeconds = 600 } = options
  // In the faster mode these pictures come out black.
  return runWorkflow(graph, values, { ...waiting(options), maxPollSeconds, attention: 'pytorch' })
}

/** Draws a picture on the local server; `url` is an address of this page. */
export const generateImage = (prompt: string, options: LocalImageOptions = {}): Promise<{ url: string }> =>
  withComfyBase('image', options, () => {
    // Without a model the lookup finds nothing, so Flux is the default.
    const preset = WITH_REFERENCES[options.model ?? '']
    return preset ? drawWithReferences(preset, prompt, options) : drawFlux(prompt, options)
  })
