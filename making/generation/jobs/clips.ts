/*
 * Runs two jobs on an existing clip: making a sound for it and enlarging it. Both check the clip,
 * upload it, fill in the values of a graph and wait for the result, all inside withComfyBase. The
 * clip has to carry its data as base64; an address alone is not enough.
 */
import { clamp } from '@/common/basics'
import { foleyForClip, upscaleVideoGraph } from '../graphs/clips'
import {
  freeMemory,
  type MediaData,
  normaliseSeed,
  type RunOptions,
  runWorkflow,
  uploadToServers,
  withComfyBase,
} from '../server'
import { cfgOf, joined, type SamplerOptions, stepsOf } from './values'

type Waiting = Pick<RunOptions, 'maxPollSeconds' | 'onEvent' | 'signal'>

export interface FoleyOptions extends SamplerOptions, Waiting, Pick<RunOptions, 'onProgress' | 'keepLoaded'> {
  seconds?: number
  prompt?: string
  negativePrompt?: string
}

export const generateFoley = (
  clip: Partial<MediaData>,
  options: FoleyOptions = {},
): Promise<{ url: string }> =>
  withComfyBase('video', options, async () => {
    // Thrown inside the async callback, so the caller meets it as a rejected promise and not as a
    // direct exception.
    if (!clip?.base64) throw new Error('ComfyUI-Foley: kein Clip übergeben.')
    const { onEvent, signal, onProgress, keepLoaded, maxPollSeconds = 600 } = options
    const file = await uploadToServers(clip as MediaData, 'clip', { onEvent })
    // Missing, unreadable or infinite lengths become 5 seconds; real numbers are held between 1
    // and 60, so 0 gives 1.
    const wished = Number(options.seconds ?? 5)
    const seconds = clamp(Number.isFinite(wished) ? wished : 5, 1, 60)
    // The length is rounded to tenths, 7.46 to 7.5. An empty prompt also gets the stock sentence,
    // because `||` is used and not `??`.
    const values = {
      VIDEO_FILE: file,
      SECONDS: Math.round(seconds * 10) / 10,
      PROMPT: options.prompt || 'the natural sound of what happens in the picture',
      NEGATIVE: joined(foleyForClip.DEFAULT_NEGATIVE, options.negativePrompt),
      CFG: cfgOf(options, foleyForClip),
      STEPS: stepsOf(options, foleyForClip),
      SEED: normaliseSeed(options.seed),
    }
    // The result is a sound file by itself; joining it to the clip is left to the caller.
    const run = { maxPollSeconds, mime: 'audio/flac', onProgress, onEvent, signal, keepLoaded }
    return runWorkflow(foleyForClip.template, values, run)
  })

export interface UpscaleOptions extends Waiting {
  width: number
  height: number
}

/** Enlarges a clip; its sound and rate stay. */
export const upscaleVideo = (
  clip: Partial<MediaData>,
  { width, height, maxPollSeconds = 1800, onEvent, signal }: UpscaleOptions,
): Promise<{ url: string }> =>
  withComfyBase('video', { onEvent, signal }, async () => {
    if (!clip?.base64) throw new Error('ComfyUI-Vergrößerung: kein Clip übergeben.')
    // Comes after the check, so that a missing clip does not cost the loaded models, and before
    // the upload and the run, which then find the memory free.
    await freeMemory()
    const file = await uploadToServers(clip as MediaData, 'upscaleSource', { onEvent })
    const values = { VIDEO_FILE: file, OUT_WIDTH: width, OUT_HEIGHT: height }
    // Width and height go through as given, without rounding or a check of the clip's shape.
    return runWorkflow(upscaleVideoGraph, values, { maxPollSeconds, mime: 'video/mp4', onEvent, signal })
  })
