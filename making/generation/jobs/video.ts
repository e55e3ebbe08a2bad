/*
 * Makes a clip from a prompt and its options in one workflow run, or two when memory runs out. The
 * plan comes first, since it decides the preset, the models and which inputs count. The graph is
 * built next, and its placeholders tell which of the optional files have to be uploaded. Names of
 * uploads, prompt, seed and strengths then become one set of values, to which each attempt adds
 * only its size.
 */
import { messageOf } from '@/common/basics'
import { getConfig } from '@/making/world/proxy'
import type { GraphPreset, WorkflowGraph } from '../graphs/graph'
import {
  LTX25_HOLD_STRENGTH,
  LTX25_ID_LORA_STRENGTH,
  LTX25_IDENTITY_SCALE,
  LTX25_LAYOUT_STRENGTH,
  ltx25MidFrame,
} from '../graphs/ltx'
import { isChunked } from '../graphs/speech'
import { STYLE_LORA_TRIGGER, withStyleLora, withUpscaleTail } from '../graphs/transforms'
import {
  freeMemory,
  normaliseSeed,
  runWorkflow,
  uploadAudio,
  uploadImage,
  uploadToServers,
  withComfyBase,
  workflowPlaceholders,
} from '../server'
import { frameSize } from './frameSize'
import { hasReference, planVideo, type VideoPlan } from './mode'
import { prepareModelSet } from './modelSet'
import { cfgOf, joined, stepsOf } from './values'
import type { VideoOptions } from './videoOptions'

/**
 * Matched against the text of the error. A failure that is worded otherwise goes to the caller
 * without a second attempt.
 */
const OUT_OF_MEMORY = /out of memory|vram grow failed|exceed allowed memory|allocation on device|cuda error/i

/**
 * A missing, unreadable or zero duration becomes 5; the text "3" becomes 3.
 */
const secondsOf = ({ duration }: VideoOptions) => Number(duration) || 5

/** Models make clips in steps of a few frames, and one more. */
export function frameCount(
  seconds: number,
  { FPS, FRAME_GRID = 4 }: Pick<GraphPreset, 'FPS' | 'FRAME_GRID'>,
) {
  // Zero or NaN becomes 81 frames.
  const frames = seconds * FPS || 81
  // Rounds to the nearest step: 2.6 seconds at 16 are 41.6 frames, or 10.4 steps of 4, so 10 × 4 +
  // 1 = 41. At least one step is kept, which makes 5 the smallest count on a grid of 4.
  return Math.max(1, Math.round(frames / FRAME_GRID)) * FRAME_GRID + 1
}

/**
 * A strength of 0 is kept, which `||` would replace; undefined and NaN take the usual one.
 */
const strength = (given: number | undefined, usual: number) => (Number.isFinite(given) ? given : usual)

function graphFor(options: VideoOptions, { preset, hasVoice, mode }: VideoPlan) {
  // 0 means that the clip isn't made in chunks, and the preset's fixed template is used.
  const chunks = hasVoice && isChunked(preset) ? preset.chunksFor(secondsOf(options)) : 0
  const hasMotion = mode === 's2v' && Boolean(options.motionVideoBase64)
  let graph = chunks > 0 && isChunked(preset) ? preset.templateFor(chunks, hasMotion) : preset.template
  const styled = options.styleLora ? withStyleLora(graph) : graph
  // Compares the objects themselves: this relies on `withStyleLora` handing back the same graph
  // when it adds nothing. The trigger goes into the prompt only when the style is really in the
  // graph.
  const hasStyle = styled !== graph
  graph = styled
  const { upscaleTo } = options
  // A target with a side of 0 or less counts as none.
  const isEnlarged = Boolean(upscaleTo && upscaleTo.width > 0 && upscaleTo.height > 0)
  if (isEnlarged && preset.MODEL_SET !== 'ltx') graph = withUpscaleTail(graph)
  return { graph, chunks, hasStyle }
}

/** Brings the files that the graph reads to the server; answers their names there. */
async function uploadInputs(options: VideoOptions, plan: VideoPlan, needs: (name: string) => boolean) {
  const { onEvent } = options
  // The keys must be spelled like the placeholders of the graph, because they are spread into its
  // values as they are.
  const names: Record<string, string> = {}
  const picture = (base64: string, mimeType?: string) => uploadImage({ base64, mimeType }, { onEvent })
  if (options.imageBase64) names.START_FRAME = await picture(options.imageBase64, options.imageMimeType)
  if (plan.hasEnd) names.END_FRAME = await picture(options.endImageBase64!, options.endImageMimeType)
  // Without a reference of its own the graph gets the start frame, under the name it already has,
  // so the same picture isn't uploaded twice.
  if (needs('REFERENCE_IMAGE')) {
    const name = hasReference(options)
      ? await picture(options.referenceBase64!, options.referenceMimeType)
      : names.START_FRAME
    if (name) names.REFERENCE_IMAGE = name
  }
  if (plan.hasVoice)
    names.AUDIO_FILE = await uploadAudio(
      { base64: options.audioBase64, mimeType: options.audioMimeType },
      { onEvent },
    )
  const { referenceAudio, layoutVideo } = options
  // A string already names a recording on the server and is passed on; only data is uploaded.
  if (needs('REFERENCE_AUDIO') && referenceAudio)
    names.REFERENCE_AUDIO =
      typeof referenceAudio === 'string'
        ? referenceAudio
        : await uploadToServers(referenceAudio, 'voiceSample', { onEvent })
  if (needs('MOTION_VIDEO')) {
    const motion = { base64: options.motionVideoBase64!, mimeType: options.motionVideoMimeType }
    names.MOTION_VIDEO = await uploadToServers(motion, 'motion', { onEvent })
  }
  if (needs('LAYOUT_VIDEO') && layoutVideo)
    names.LAYOUT_VIDEO = await uploadToServers(layoutVideo, 'layout', { onEvent })
  return names
}

/**
 * Graph and values are bound first, so that both attempts share uploads and seed and differ only
 * in size.
 */
const runAtSize =
  (graph: WorkflowGraph, values: object, options: VideoOptions, preset: GraphPreset) =>
  ({ width, height }: { width: number; height: number }, onProgress?: (percent: number) => void) => {
    // For 1280 × 704 the halves are 640 × 352. These keys are spread last and win over equal names
    // in the values.
    const size = {
      WIDTH: width,
      HEIGHT: height,
      HALF_WIDTH: Math.round(width / 2),
      HALF_HEIGHT: Math.round(height / 2),
    }
    const { maxPollSeconds, softPollSeconds, keepLoaded, signal, onEvent } = options
    return runWorkflow(
      graph,
      { ...values, ...size },
      {
        maxPollSeconds,
        softPollSeconds,
        keepLoaded,
        signal,
        onEvent,
        onProgress,
        mime: preset.MIME ?? 'video/webm',
        attention: options.attention === 'pytorch' ? 'pytorch' : 'sage',
      },
    )
  }

async function makeVideo(prompt: string, options: VideoOptions, onProgress?: (percent: number) => void) {
  // The setting is asked for only when the model speaks with a given voice.
  const identityLora = options.speaks && options.referenceAudio ? await getConfig('LTX25_ID_LORA_FILE') : ''
  const plan = planVideo(options, identityLora ?? '')
  const { preset } = plan
  // Comes before the run, so that the models of another group are cleared from the card first.
  await prepareModelSet(plan.modelSet)

  const { graph, chunks, hasStyle } = graphFor(options, plan)
  const placeholders = new Set(workflowPlaceholders(graph))
  const files = await uploadInputs(options, plan, (name) => placeholders.has(name))
  const seconds = secondsOf(options)
  const frames = frameCount(seconds, preset)
  // Settled once: the seeds of the chunks and the second attempt build on the same number.
  const seed = normaliseSeed(options.seed)
  const values = {
    ...files,
    ...(chunks > 0 && isChunked(preset) && preset.chunkSeeds(seed, chunks)),
    PROMPT: hasStyle ? `${STYLE_LORA_TRIGGER} ${prompt}` : prompt,
    NEGATIVE: joined(preset.DEFAULT_NEGATIVE, options.negativePrompt),
    SEED: seed,
    SECONDS: seconds,
    FRAMES: frames,
    STEPS: stepsOf(options, preset),
    CFG: cfgOf(options, preset),
    FPS: preset.FPS,
    OUT_WIDTH: options.upscaleTo?.width,
    OUT_HEIGHT: options.upscaleTo?.height,
    LAYOUT_STRENGTH: strength(options.layoutStrength, LTX25_LAYOUT_STRENGTH),
    ID_LORA_STRENGTH: strength(options.idLoraStrength, LTX25_ID_LORA_STRENGTH),
    IDENTITY_SCALE: strength(options.identityScale, LTX25_IDENTITY_SCALE),
    MID_FRAME: ltx25MidFrame(frames),
    HOLD_STRENGTH: strength(options.holdStrength, LTX25_HOLD_STRENGTH),
  }

  const run = runAtSize(graph, values, options, preset)
  const full = frameSize(options.aspectRatio, preset)
  const low = preset.SIZES_LOW?.[options.aspectRatio || '16:9']
  // A clip known to be too long for the full size goes straight to the smaller one, without a
  // failed attempt and without a notice.
  if (low && preset.MAX_FRAMES_AT_FULL && frames > preset.MAX_FRAMES_AT_FULL) return run(low, onProgress)
  try {
    // The `await` is needed: without it a failed run would pass by the `catch`.
    return await run(full, onProgress)
  } catch (error) {
    const reason = messageOf(error)
    // Without a smaller size there is nothing to fall back to, so even a lack of memory reaches
    // the caller.
    if (!low || !OUT_OF_MEMORY.test(reason)) throw error
    options.onEvent?.({ kind: 'downsized', from: full, to: { ...low }, reason: reason.slice(0, 200) })
    // Must be done before the second attempt. If that fails too, its error goes to the caller;
    // there is no third.
    await freeMemory()
    return run(low, onProgress)
  }
}

/** Makes a shot on the local server; `url` is an address of this page. */
export const generateVideoWithPolling = (
  prompt: string,
  options: VideoOptions = {},
  onProgress?: (percent: number) => void,
): Promise<{ outputUrl: string; url: string }> =>
  withComfyBase('video', options, async () => {
    const { url } = await makeVideo(prompt, options, onProgress)
    return { outputUrl: url, url }
  })
