/*
 * Makes a clip that follows a recording, in up to five pieces of 77 frames. chunksFor turns a
 * length in seconds into a number of pieces, templateFor builds the graph for that number, and
 * chunkSeeds supplies the seeds that the later pieces ask for. All three must be used with the
 * same number, or placeholders are left without a value. Each later piece gets the joined latent
 * of everything before it, and decoding happens once, at the end.
 */
import { clamp } from '@/common/basics'
import { MODEL_FILES } from '@/common/generation'
import {
  addLora,
  allOf,
  decode,
  FRAME,
  from,
  type GraphPreset,
  type Link,
  loadImage,
  loadModel,
  node,
  sample,
  saveWebm,
  shifted,
  type WorkflowGraph,
} from './graph'
import { WAN_NEGATIVE, wanHead } from './wan'

const FPS = 16
const CHUNK_FRAMES = 77
const MAX_CHUNKS = 5
const LEAD_FRAMES = 8
const LEAD_SECONDS = LEAD_FRAMES / FPS
const CHUNK_SECONDS = CHUNK_FRAMES / FPS

/** A clip that is made in pieces, each going on where the one before ended. */
interface ChunkedPreset extends GraphPreset {
  CHUNK_FRAMES: number
  MAX_CHUNKS: number
  LEAD_FRAMES: number
  LEAD_SECONDS: number
  CHUNK_SECONDS: number
  chunksFor(seconds: number): number
  chunkSeeds(seed: number, chunks: number): Record<string, number>
  templateFor(chunks: number, motion?: boolean): WorkflowGraph
}

/**
 * The presence of chunksFor alone decides, so a preset that has it must have the other fields of
 * ChunkedPreset as well.
 */
export const isChunked = (preset: GraphPreset): preset is ChunkedPreset => 'chunksFor' in preset

/**
 * The lead counts towards the length: 10 seconds give 10.5 / 4.8125 = 2.18, so 3 pieces.
 * Unreadable input counts as 0 and gives 1. Five pieces cover about 23.5 seconds of the recording;
 * anything longer is capped there.
 */
const chunksFor = (seconds: number) =>
  clamp(Math.ceil(((Number(seconds) || 0) + LEAD_SECONDS) / CHUNK_SECONDS), 1, MAX_CHUNKS)

/**
 * Numbering starts at 2, as the first piece does not use a numbered seed: seed 100 with 3 pieces
 * gives SEED_C2 = 102 and SEED_C3 = 103. One piece gives an empty record. The remainder keeps each
 * seed below 2 ** 32.
 */
const chunkSeeds = (seed: number, chunks: number) =>
  Object.fromEntries(
    Array.from({ length: chunks - 1 }, (_, index) => [`SEED_C${index + 2}`, (seed + index + 2) % 2 ** 32]),
  )

const model = from(7)
/** All pieces hear the same recording, with a little silence ahead of it. */
const heard = { vae: from(3), length: CHUNK_FRAMES, audio_encoder_output: from(32), ref_image: from(14) }
const texts = { positive: from(4), negative: from(5) }
const joined = (samples1: Link, samples2: Link) => node('LatentConcat', { samples1, samples2, dim: 't' })

function templateFor(wished: number, motion = false): WorkflowGraph {
  const chunks = clamp(Math.round(Number(wished) || 1), 1, MAX_CHUNKS)
  const later: WorkflowGraph = {}
  let latent = from(41)
  // Piece 2 takes ids 52, 62 and 72, piece 5 takes 55, 65 and 75. With MAX_CHUNKS at 10 or more
  // these rows would run into each other. `latent` ends as the link to the whole clip, or stays at
  // node 41 if there is one piece.
  for (let chunk = 2; chunk <= chunks; chunk++) {
    later[50 + chunk] = node('WanSoundImageToVideoExtend', { ...texts, ...heard, video_latent: latent })
    later[60 + chunk] = sample(model, allOf(50 + chunk), { seed: `{{SEED_C${chunk}}}` })
    later[70 + chunk] = joined(latent, from(60 + chunk))
    latent = from(70 + chunk)
  }
  // The half second of silence from 33 goes ahead of the recording and comes off again as pictures
  // in 82, which skips the 8 lead frames and one more for each piece: 3 pieces start at index 11.
  // A length of 4096 is more than the longest clip has, so everything after that index is kept.
  return {
    1: loadModel(MODEL_FILES.wan22S2v),
    20: addLora(from(1), MODEL_FILES.wan22T2vLoraHigh),
    7: shifted(from(20), 8),
    ...wanHead(MODEL_FILES.wanVae),
    14: loadImage('{{START_FRAME}}'),
    30: node('LoadAudio', { audio: '{{AUDIO_FILE}}' }),
    33: node('EmptyAudio', { duration: LEAD_SECONDS, sample_rate: 44_100, channels: 2 }),
    34: node('AudioConcat', { audio1: from(30), audio2: from(33), direction: 'before' }),
    31: node('AudioEncoderLoader', { audio_encoder_name: MODEL_FILES.wan22AudioEncoder }),
    32: node('AudioEncoderEncode', { audio_encoder: from(31), audio: from(34) }),
    ...(motion && {
      90: node('LoadVideo', { file: '{{MOTION_VIDEO}}' }),
      91: node('GetVideoComponents', { video: from(90) }),
    }),
    40: node('WanSoundImageToVideo', {
      ...texts,
      ...FRAME,
      ...heard,
      batch_size: 1,
      ...(motion && { ref_motion: from(91) }),
    }),
    41: sample(model, allOf(40)),
    ...later,
    // The decoder needs a first picture to begin with; it is dropped again with the silence.
    80: node('LatentCut', { samples: latent, dim: 't', index: 0, amount: 1 }),
    81: joined(from(80), latent),
    9: decode(from(81)),
    82: node('ImageFromBatch', { image: from(9), batch_index: chunks + LEAD_FRAMES, length: 4096 }),
    10: saveWebm(from(82), 'zq_wan22_s2v'),
  }
}

/**
 * Four steps at CFG 1 belong to the LoRA in node 20; without it they would be too few. The ready
 * template covers one piece, longer clips need templateFor.
 */
export const wan22SpeechToVideo: ChunkedPreset = {
  template: templateFor(1),
  FPS,
  SHORT_EDGE: 480,
  SIZES: { '16:9': { width: 832, height: 480 }, '9:16': { width: 480, height: 832 } },
  MAX_FRAMES_AT_FULL: 97,
  DEFAULT_STEPS: 4,
  DEFAULT_CFG: 1,
  DEFAULT_NEGATIVE: WAN_NEGATIVE,
  CHUNK_FRAMES,
  MAX_CHUNKS,
  LEAD_FRAMES,
  LEAD_SECONDS,
  CHUNK_SECONDS,
  chunksFor,
  chunkSeeds,
  templateFor,
}
