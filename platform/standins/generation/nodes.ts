/**
 * Describes the node classes that a graph may use: the inputs each must or may have, how many
 * outputs it offers, and which inputs name model files. The table is written in a short notation,
 * one string per class, which nodeClass takes apart when the module loads. The marks are stripped
 * on the way, so the lists hold bare names that can be compared directly with the inputs of a
 * graph. isGrowing covers what a plain lookup by name misses, the inputs that are numbered behind
 * a dot.
 */
interface NodeClass {
  /**
   * Inputs that must be present. A word goes either here or into optional, depending on whether it
   * has a "?".
   */
  inputs: readonly string[]
  /**
   * A name in this list also admits dotted inputs: images lets images.image_1 through.
   */
  optional: readonly string[]
  /**
   * Links may use the indexes from 0 to one below this number, so with 0 nothing can be linked to
   * the node.
   */
  outputs: number
  /** Inputs that name a file, with the folder of models it must lie in. */
  files: Readonly<Record<string, string>>
}

/** Inputs by name, "?" for those that may be missing, and ":folder" for names of model files. */
function nodeClass(inputs: string, outputs = 1): NodeClass {
  // Dropping empty words keeps a doubled space from becoming an input without a name.
  const words = inputs.split(' ').filter(Boolean)
  // Cuts a word at its first "?" or ":", so clip_name:text_encoders becomes clip_name and device?
  // becomes device; a word without a mark stays whole.
  const name = (word: string) => word.replace(/[?:].*$/, '')
  // From "clip_name:text_encoders type device?" come the inputs clip_name and type, the optional
  // device, and a files entry that maps clip_name to text_encoders. A file input is thus listed
  // twice, once for its presence and once for its folder. In a word with both marks the "?" has to
  // come before the ":", because everything behind the colon is read as the folder.
  return {
    inputs: words.filter((word) => !word.includes('?')).map(name),
    optional: words.filter((word) => word.includes('?')).map(name),
    outputs,
    files: Object.fromEntries(
      words
        .filter((word) => word.includes(':'))
        .map((word) => [name(word), word.slice(word.indexOf(':') + 1)]),
    ),
  }
}

/**
 * The beginning that several classes share. The space before their own inputs stands in the
 * templates below, so none is needed at the end here.
 */
const CLIP = 'positive negative vae width height length batch_size'
/**
 * Marks work in shared parts too: the last four words are optional in both classes that use this.
 */
const SPEECH = 'positive negative vae length audio_encoder_output? ref_image? ref_motion? control_video?'
/**
 * Leaves out the seed, which the two samplers name differently: seed in KSampler, noise_seed in
 * KSamplerAdvanced.
 */
const SAMPLER = 'model steps cfg sampler_name scheduler positive negative latent_image'

/**
 * Keyed by class_type. The number behind the inputs is given where a class does not have exactly
 * one output, such as 3 for CheckpointLoaderSimple and 0 for the Save classes, which end a graph.
 * The check reports a class that is not listed here, an input that its string does not name, and a
 * missing input that has no "?". A new class that writes files also needs its entries in FORMATS
 * and WRITERS, since jobs look for their output node by the former and draw by the latter.
 */
export const NODE_CLASSES: Readonly<Record<string, NodeClass>> = {
  UNETLoader: nodeClass('unet_name:diffusion_models weight_dtype'),
  CLIPLoader: nodeClass('clip_name:text_encoders type device?'),
  DualCLIPLoader: nodeClass('clip_name1:text_encoders clip_name2:text_encoders type device?'),
  VAELoader: nodeClass('vae_name:vae'),
  CheckpointLoaderSimple: nodeClass('ckpt_name:checkpoints', 3),
  LoraLoaderModelOnly: nodeClass('model lora_name:loras strength_model'),
  CLIPVisionLoader: nodeClass('clip_name:clip_vision'),
  AudioEncoderLoader: nodeClass('audio_encoder_name:audio_encoders'),
  UpscaleModelLoader: nodeClass('model_name:upscale_models'),
  LatentUpscaleModelLoader: nodeClass('model_name:latent_upscale_models'),
  HunyuanModelLoader: nodeClass('model_name:foley precision quantization'),
  HunyuanDependenciesLoader: nodeClass('vae_name:foley synchformer_name:foley'),

  LoadImage: nodeClass('image', 2),
  LoadAudio: nodeClass('audio'),
  LoadVideo: nodeClass('file'),
  GetVideoComponents: nodeClass('video', 3),

  CLIPTextEncode: nodeClass('text clip'),
  CLIPVisionEncode: nodeClass('clip_vision image crop'),
  AudioEncoderEncode: nodeClass('audio_encoder audio'),
  TextEncodeQwenImageEditPlus: nodeClass('clip prompt vae? image1? image2? image3?'),
  TextEncodeQwenImage21: nodeClass('clip prompt negative_prompt resolution vae? images?', 2),
  FluxGuidance: nodeClass('conditioning guidance'),

  ModelSamplingSD3: nodeClass('model shift'),
  ModelSamplingAuraFlow: nodeClass('model shift'),
  CFGNorm: nodeClass('model strength'),
  QwenImage21Cache: nodeClass('model device dtype'),

  EmptyHunyuanLatentVideo: nodeClass('width height length batch_size'),
  EmptyHunyuanVideo15Latent: nodeClass('width height length batch_size'),
  EmptyLTXVLatentVideo: nodeClass('width height length batch_size'),
  EmptySD3LatentImage: nodeClass('width height batch_size'),
  EmptyLatentImage: nodeClass('width height batch_size'),
  Wan22ImageToVideoLatent: nodeClass('vae width height length batch_size start_image?'),
  WanVaceToVideo: nodeClass(`${CLIP} strength control_video? control_masks? reference_image?`, 4),
  WanImageToVideo: nodeClass(`${CLIP} clip_vision_output? start_image?`, 3),
  WanFirstLastFrameToVideo: nodeClass(`${CLIP} start_image? end_image?`, 3),
  WanSoundImageToVideo: nodeClass(`${SPEECH} width height batch_size`, 3),
  WanSoundImageToVideoExtend: nodeClass(`${SPEECH} video_latent`, 3),
  HunyuanVideo15ImageToVideo: nodeClass(`${CLIP} start_image? clip_vision_output?`, 3),

  KSampler: nodeClass(`${SAMPLER} seed denoise`),
  KSamplerAdvanced: nodeClass(
    `${SAMPLER} add_noise noise_seed start_at_step end_at_step return_with_leftover_noise`,
  ),
  KSamplerSelect: nodeClass('sampler_name'),
  ManualSigmas: nodeClass('sigmas'),
  RandomNoise: nodeClass('noise_seed'),
  CFGGuider: nodeClass('model positive negative cfg'),
  SamplerCustomAdvanced: nodeClass('noise guider sampler sigmas latent_image', 2),

  LTXVConditioning: nodeClass('positive negative frame_rate', 2),
  LTXVReferenceAudio: nodeClass(
    'model positive negative reference_audio audio_vae identity_guidance_scale start_percent end_percent',
    3,
  ),
  LTXVAudioVAEEncode: nodeClass('audio audio_vae'),
  LTXVAudioVAEDecode: nodeClass('samples audio_vae'),
  LTXVEmptyLatentAudio: nodeClass('audio_vae frames_number frame_rate batch_size'),
  LTXVAddGuide: nodeClass('positive negative vae latent image frame_idx strength iclora_parameters?', 3),
  LTXVCropGuides: nodeClass('positive negative latent', 3),
  LTXVPreprocess: nodeClass('image img_compression'),
  LTXVImgToVideoInplace: nodeClass('vae image latent strength bypass'),
  LTXVConcatAVLatent: nodeClass('video_latent audio_latent'),
  LTXVSeparateAVLatent: nodeClass('av_latent', 2),
  LTXVDualCFGGuider: nodeClass('model positive negative video_cfg audio_cfg'),
  LTXVLatentUpsampler: nodeClass('samples upscale_model vae'),
  GetICLoRAParameters: nodeClass('iclora_model'),

  TrimVideoLatent: nodeClass('samples trim_amount'),
  LatentConcat: nodeClass('samples1 samples2 dim'),
  LatentCut: nodeClass('samples dim index amount'),
  SetLatentNoiseMask: nodeClass('samples mask'),
  SolidMask: nodeClass('value width height'),

  VAEDecode: nodeClass('samples vae'),
  VAEDecodeTiled: nodeClass('samples vae tile_size overlap temporal_size temporal_overlap'),
  VAEEncode: nodeClass('pixels vae'),
  ImageFromBatch: nodeClass('image batch_index length'),
  ImageScale: nodeClass('image upscale_method width height crop'),
  ImageUpscaleWithModel: nodeClass('upscale_model image'),
  EmptyAudio: nodeClass('duration sample_rate channels'),
  AudioConcat: nodeClass('audio1 audio2 direction'),
  TrimAudioDuration: nodeClass('audio start_index duration'),
  HunyuanFoleySampler: nodeClass(
    'hunyuan_model hunyuan_deps image frame_rate duration prompt negative_prompt cfg_scale steps sampler batch_size seed force_offload',
  ),

  CreateVideo: nodeClass('images fps audio?'),
  SaveWEBM: nodeClass('images filename_prefix codec fps crf', 0),
  SaveVideo: nodeClass('video filename_prefix format codec', 0),
  SaveImage: nodeClass('images filename_prefix', 0),
  SaveAudio: nodeClass('audio filename_prefix', 0),
}

/** Names of inputs that come in any number: `images.image_1`, `images.image_2`. */
export const isGrowing = (input: string, { optional }: NodeClass) =>
  input.includes('.') && optional.includes(input.split('.')[0]!)
