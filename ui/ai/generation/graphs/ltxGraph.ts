/*
 * Builds the node graph for a video with sound, as a record whose keys are node ids and whose
 * links name those ids. A shared base loads the models, encodes the texts and prepares the sound.
 * One of two paths then adds the sampling nodes and the decoders, 60 and 61, which the base
 * already links to. Along a path, a running state carries the current model, texts and picture
 * from one optional step to the next. An id used twice would overwrite a node, so every step needs
 * its own.
 */
import { MODEL_FILES } from '@/common/generation'
import {
  addLora,
  encodeText,
  FRAME,
  from,
  type Link,
  loadImage,
  loadModel,
  loadVae,
  node,
  output,
  type WorkflowGraph,
} from './graph'

export const LTX25_OWN_AUDIO_CFG = 3

/**
 * Noise levels, falling to 0: nine values make eight steps. The second schedule makes three and
 * starts at 0.85 instead of 1, so the enlarged picture is partly kept, not drawn anew.
 */
const FIRST_SCHEDULE = '1.0, 0.99375, 0.9875, 0.98125, 0.975, 0.909375, 0.725, 0.421875, 0.0'
const SECOND_SCHEDULE = '0.85, 0.7250, 0.4219, 0.0'
/**
 * Fixed, so the noise of the refining pass is the same whatever seed the caller fills in.
 */
const SECOND_SEED = 42
const HALF_FRAME = { width: '{{HALF_WIDTH}}', height: '{{HALF_HEIGHT}}' }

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

/** What the next node builds on: the model, the node with the texts, and the picture so far. */
interface Running {
  model: Link
  /**
   * The id of a node whose output 0 is the positive text and output 1 the negative one. Node 72
   * does not fit, as its output 0 is a model.
   */
  texts: string | number
  latent: Link
}

const textsOf = ({ texts }: Pick<Running, 'texts'>) => ({ positive: from(texts), negative: from(texts, 1) })
const fitted = (image: Link, method: string) =>
  node('ImageScale', { image, upscale_method: method, ...FRAME, crop: 'center' })
const prepared = (image: Link) => node('LTXVPreprocess', { image, img_compression: 18 })
const schedule = (sigmas: string) => node('ManualSigmas', { sigmas })
const withSound = (video: Link, sound: Link) =>
  node('LTXVConcatAVLatent', { video_latent: video, audio_latent: sound })
const separated = (latent: Link) => node('LTXVSeparateAVLatent', { av_latent: latent })
/**
 * Guides add frames to the latent and note them in the texts. This takes them off again, so it
 * needs the texts of the last guide node; the cleared latent is output 2.
 */
const cropped = (running: Running, latent: Link) => node('LTXVCropGuides', { ...textsOf(running), latent })

/**
 * Needs node 14, the prepared start frame, so callers must have a start. The id is a parameter
 * because the two-stage path holds the frame once in each pass. The given state stays unchanged;
 * the returned one points at the new node.
 */
function withHold(graph: WorkflowGraph, id: number, running: Running): Running {
  graph[id] = node('LTXVAddGuide', {
    ...textsOf(running),
    vae: from(3),
    latent: running.latent,
    image: from(14),
    frame_idx: '{{MID_FRAME}}',
    strength: '{{HOLD_STRENGTH}}',
  })
  return { ...running, texts: id, latent: from(id, 2) }
}

/**
 * Also swaps the model: the layout LoRA goes on top of whatever model is running, and the guide
 * takes its parameters from that LoRA. Whoever samples next must use the returned model, or the
 * layout guide has no LoRA to read it.
 */
function withLayout(graph: WorkflowGraph, running: Running): Running {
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
  return { model: from(83), texts: 85, latent: from(85, 2) }
}

/**
 * The mask of 0 tells the sampler to leave the recording as it is, so the picture adapts to the
 * sound. The result sits at 44, the same id as the empty sound below, so both sampling paths can
 * link to 44 without knowing which one they get.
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
 * Node 72 gives the model at output 0 and the texts at 1 and 2, one further than the other text
 * nodes. That is why node 7 reads outputs 1 and 2 when this part is present.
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
  // A given recording outranks the reference voice: with both, the LoRA is left out.
  const lora = speaks && !voice ? flags.identityLora : undefined
  // A scale of 1 means no extra guidance. The higher value is kept for sound that the model
  // invents without a spoken line.
  const audioCfg = voice || speaks ? 1 : LTX25_OWN_AUDIO_CFG
  const guider = (model: Link, running: Running) =>
    node('LTXVDualCFGGuider', { model, ...textsOf(running), video_cfg: 1, audio_cfg: audioCfg })
  // All four numbers are node ids, not values: 20 is the noise node, not an amount of noise.
  const sampled = (noise: number, guide: number, sigmas: number, latent: number) =>
    node('SamplerCustomAdvanced', {
      noise: from(noise),
      guider: from(guide),
      sampler: from(21),
      sigmas: from(sigmas),
      latent_image: from(latent),
    })
  const decoded = (video: Link, sound: Link): WorkflowGraph => ({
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

  // Links may point at nodes that are added later, as 62 does with 60. With a recording, the
  // finished video gets the trimmed original from 41 instead of the decoded sound from 61.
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
  const model = lora ? from(72) : from(1)

  // Full size in a single pass. The start frame is fixed at frame 0 with strength 1, the end frame
  // at -1, the last one, with a looser 0.7.
  const inOneStage = () => {
    const guide = { vae: from(3) }
    Object.assign(graph, {
      11: loadImage('{{END_FRAME}}'),
      13: fitted(from(11), 'lanczos'),
      15: prepared(from(13)),
      30: node('EmptyLTXVLatentVideo', { ...FRAME, length: '{{FRAMES}}', batch_size: 1 }),
      31: node('LTXVAddGuide', {
        ...textsOf({ texts: 7 }),
        ...guide,
        latent: from(30),
        image: from(14),
        frame_idx: 0,
        strength: 1,
      }),
      32: node('LTXVAddGuide', {
        ...textsOf({ texts: 31 }),
        ...guide,
        latent: from(31, 2),
        image: from(15),
        frame_idx: -1,
        strength: 0.7,
      }),
    })
    // Each guide builds on the one before: 7, 31, 32, then 38 and 85 if asked for. Node 37 crops
    // with the last of them, so no guide frame reaches the decoder.
    let running: Running = { model, texts: 32, latent: from(32, 2) }
    if (holdGuide) running = withHold(graph, 38, running)
    if (layout) running = withLayout(graph, running)
    Object.assign(graph, {
      33: withSound(running.latent, from(44)),
      34: guider(running.model, running),
      35: sampled(20, 34, 22, 33),
      36: separated(from(35, 1)),
      37: cropped(running, from(36)),
      ...decoded(from(37, 2), from(36, 1)),
    })
  }

  /** Half the size first; then enlarged and refined. */
  const inTwoStages = () => {
    // Without a start frame there is no node 14 to hold to, so the wish is dropped.
    const holds = start && holdGuide
    // Writes the frame into the latent itself instead of adding guide frames, so there is nothing
    // to crop afterwards.
    const inPlace = (latent: Link) =>
      node('LTXVImgToVideoInplace', { vae: from(3), image: from(14), latent, strength: 1, bypass: false })
    graph[30] = node('EmptyLTXVLatentVideo', { ...HALF_FRAME, length: '{{FRAMES}}', batch_size: 1 })
    let running: Running = { model, texts: 7, latent: from(30) }
    if (start) {
      graph[31] = inPlace(from(30))
      running.latent = from(31)
    }
    if (holds) running = withHold(graph, 73, running)
    if (layout) running = withLayout(graph, running)
    Object.assign(graph, {
      33: withSound(running.latent, from(44)),
      34: guider(running.model, running),
      35: sampled(20, 34, 22, 33),
      36: separated(from(35)),
    })
    // Back to the plain texts of node 7: the guides of the first pass belong to the half-size
    // latent.
    let refined: Running = { ...running, texts: 7, latent: from(36) }
    // Guide frames must go before the upscaler, or they would be enlarged as part of the clip. The
    // sound skips this and goes straight from 36 to 53.
    if (holds || layout) {
      graph[74] = cropped(running, from(36))
      refined = { ...refined, texts: 74, latent: from(74, 2) }
    }
    graph[50] = node('LatentUpscaleModelLoader', { model_name: MODEL_FILES.ltx25Upscaler })
    graph[51] = node('LTXVLatentUpsampler', {
      samples: refined.latent,
      upscale_model: from(50),
      vae: from(3),
    })
    refined.latent = from(51)
    if (start) {
      // Enlarging alters the first frame too, so the start frame is written in again.
      graph[52] = inPlace(from(51))
      refined.latent = from(52)
    }
    if (holds) refined = withHold(graph, 75, refined)
    // The refining pass samples with the bare model of node 1, so the layout and voice LoRAs shape
    // the first pass alone.
    Object.assign(graph, {
      53: withSound(refined.latent, from(36, 1)),
      54: node('RandomNoise', { noise_seed: SECOND_SEED }),
      55: schedule(SECOND_SCHEDULE),
      56: guider(from(1), refined),
      57: sampled(54, 56, 55, 53),
      58: separated(from(57)),
      ...(holds && { 76: cropped(refined, from(58)) }),
      ...decoded(holds ? from(76, 2) : from(58), from(58, 1)),
    })
  }

  // Only a start and an end frame together take the single pass; every other combination is
  // sampled at half size and refined.
  if (start && end) inOneStage()
  else inTwoStages()
  return graph
}
