/*
 * Holds two workflows that start from an existing clip: one enlarges its pictures, the other makes
 * a sound track to match them. Both spread the same two opening nodes, which load the video and
 * split it into its parts, and number their own nodes from 3 on. Texts in double braces are filled
 * when a job is made.
 */
import { MODEL_FILES } from '@/common/generation'
import { from, node, output, scaled, type WorkflowGraph } from './graph'

/**
 * Node 2 hands on the pictures as output 0, the sound as 1 and the frame rate as 2; the links
 * below rely on that order.
 */
const clip: WorkflowGraph = {
  1: node('LoadVideo', { file: '{{VIDEO_FILE}}' }),
  2: node('GetVideoComponents', { video: from(1) }),
}

/** Twice as large by a model, then fitted to the wanted size; sound and rate stay. */
export const upscaleVideoGraph: WorkflowGraph = {
  ...clip,
  3: node('UpscaleModelLoader', { model_name: MODEL_FILES.upscaler }),
  4: node('ImageUpscaleWithModel', { upscale_model: from(3), image: from(2) }),
  5: scaled(from(4), 'OUT'),
  6: node('CreateVideo', { images: from(5), audio: from(2, 1), fps: from(2, 2) }),
  7: output('SaveVideo', { video: from(6), filename_prefix: 'zq_up', format: 'mp4', codec: 'h264' }),
}

/**
 * The result is a sound file, not a video. The DEFAULT_ values stand beside the template because
 * it holds placeholders for steps, CFG and the negative text.
 */
export const foleyForClip = {
  DEFAULT_STEPS: 30,
  DEFAULT_CFG: 4.5,
  DEFAULT_NEGATIVE: 'speech, talking, voice, singing, music, noisy, harsh, distorted',
  template: {
    ...clip,
    3: node('HunyuanModelLoader', {
      model_name: MODEL_FILES.foleyModel,
      precision: 'bf16',
      quantization: 'auto',
    }),
    4: node('HunyuanDependenciesLoader', {
      vae_name: MODEL_FILES.foleyVae,
      synchformer_name: MODEL_FILES.foleySync,
    }),
    5: node('HunyuanFoleySampler', {
      hunyuan_model: from(3),
      hunyuan_deps: from(4),
      image: from(2),
      frame_rate: from(2, 2),
      duration: '{{SECONDS}}',
      prompt: '{{PROMPT}}',
      negative_prompt: '{{NEGATIVE}}',
      cfg_scale: '{{CFG}}',
      steps: '{{STEPS}}',
      sampler: 'euler',
      batch_size: 1,
      seed: '{{SEED}}',
      force_offload: true,
    }),
    6: output('SaveAudio', { audio: from(5), filename_prefix: 'audio/zq_foley' }),
  } satisfies WorkflowGraph as WorkflowGraph,
}
