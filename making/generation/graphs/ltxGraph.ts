/*
 * Assembles the LTX graph, which makes picture and sound together, from a set of flags. ltxGraph
 * lays out the loaders, texts, sound and final video, then hands the unfinished graph to one of
 * two stage functions that add the sampling. Nodes refer to each other by fixed numbers, so a
 * number must keep its meaning in every variant.
 */
import { MODEL_FILES } from '@/common/generation'
import {
  addLora,
  encodeText,
  from,
  type Link,
  loadImage,
  loadModel,
  loadVae,
  node,
  output,
  type WorkflowGraph,
} from './graph'
import { fitted, HALF_FRAME, prepared, type Running, schedule, textsOf } from './ltxParts'
import { inOneStage, inTwoStages } from './ltxStages'

/**
 * Applies when the model invents the sound itself; with a recording or a spoken line the audio CFG
 * is 1.
 */
const LTX25_OWN_AUDIO_CFG = 3

const FIRST_SCHEDULE = '1.0, 0.99375, 0.9875, 0.98125, 0.975, 0.909375, 0.725, 0.421875, 0.0'

export interface LtxFlags {
  start?: boolean
  end?: boolean
  /** A recording that the picture follows. */
  voice?: boolean
  /** The model speaks the line itself. */
  speaks?: boolean
  /** The LoRA with which it speaks like a reference recording. */
  identityLora?: string
  /** Holds the middle of the clip to the start frame. */
  holdGuide?: boolean
  /** A video that fixes the composition. */
  layout?: boolean
}

/**
 * The recording is cut to the clip's length and encoded. The mask of zeros tells the sampler to
 * leave this sound as it is. Like ownSound, this leaves its latent in node 44, so links to it fit
 * both cases.
 */
const givenSound = (): WorkflowGraph => ({
  40: node('LoadAudio', { audio: '{{AUDIO_FILE}}' }),
  41: node('TrimAudioDuration', { audio: from(40), start_index: 0, duration: '{{SECONDS}}' }),
  42: node('LTXVAudioVAEEncode', { audio: from(41), audio_vae: from(4) }),
  43: node('SolidMask', { value: 0, ...HALF_FRAME }),
  44: node('SetLatentNoiseMask', { samples: from(42), mask: from(43) }),
})

const ownSound = (): WorkflowGraph => ({
  44: node('LTXVEmptyLatentAudio', {
    audio_vae: from(4),
    frames_number: '{{FRAMES}}',
    frame_rate: '{{FPS}}',
    batch_size: 1,
  }),
})

/**
 * Node 72 hands on the model as output 0 and the texts as 1 and 2. Node 7 and the stages must then
 * link there and not to nodes 1, 5 and 6, or the reference voice has no effect.
 */
const identity = (lora: string): WorkflowGraph => ({
  70: node('LoadAudio', { audio: '{{REFERENCE_AUDIO}}' }),
  71: addLora(from(1), lora, '{{ID_LORA_STRENGTH}}'),
  72: node('LTXVReferenceAudio', {
    model: from(71),
    positive: from(5),
    negative: from(6),
    reference_audio: from(70),
    audio_vae: from(4),
    identity_guidance_scale: '{{IDENTITY_SCALE}}',
    start_percent: 0,
    end_percent: 1,
  }),
})

/** Picture and sound in one go, in every combination of what is given. */
export function ltxGraph(flags: LtxFlags): WorkflowGraph {
  const { start, end, voice, speaks, holdGuide, layout } = flags
  // A recording already fixes the voice, so identityLora counts only when the model speaks without
  // one.
  const lora = speaks && !voice ? flags.identityLora : undefined
  const audioCfg = voice || speaks ? 1 : LTX25_OWN_AUDIO_CFG
  const guider = (model: Link, running: Running) =>
    node('LTXVDualCFGGuider', { model, ...textsOf(running), video_cfg: 1, audio_cfg: audioCfg })
  // Node 62 links to 60 and, without a recording, to 61. Neither is laid out here, so the graph is
  // not complete until a stage function has run. With a recording, the video gets the trimmed
  // original from node 41.
  const graph: WorkflowGraph = {
    1: loadModel(MODEL_FILES.ltx25Model),
    2: node('CLIPLoader', { clip_name: MODEL_FILES.ltx25Clip, type: 'ltxv', device: 'default' }),
    3: loadVae(MODEL_FILES.ltx25Vae),
    4: loadVae(MODEL_FILES.ltx25AudioVae),
    5: encodeText('{{PROMPT}}', from(2)),
    6: encodeText('{{NEGATIVE}}', from(2)),
    7: node('LTXVConditioning', {
      positive: lora ? from(72, 1) : from(5),
      negative: lora ? from(72, 2) : from(6),
      frame_rate: '{{FPS}}',
    }),
    20: node('RandomNoise', { noise_seed: '{{SEED}}' }),
    21: node('KSamplerSelect', { sampler_name: 'euler_ancestral' }),
    22: schedule(FIRST_SCHEDULE),
    ...(lora && identity(lora)),
    ...(voice ? givenSound() : ownSound()),
    ...(start && {
      10: loadImage('{{START_FRAME}}'),
      12: fitted(from(10), 'lanczos'),
      14: prepared(from(12)),
    }),
    62: node('CreateVideo', { images: from(60), audio: voice ? from(41) : from(61), fps: '{{FPS}}' }),
    63: output('SaveVideo', { video: from(62), filename_prefix: 'zq_ltx25', format: 'mp4', codec: 'h264' }),
  }
  const stage = { graph, model: lora ? from(72) : from(1), guider, start, holdGuide, layout }
  // The stage functions write into the graph they are given, which is why their results are not
  // used. A clip held at both ends takes one stage; with the start frame alone or no frame it
  // takes two.
  if (start && end) inOneStage(stage)
  else inTwoStages(stage)
  return graph
}
