import { mapValues } from '@/common/basics'

/** The weight files that local models load, by the folder in which the generation server looks for them. */
const WEIGHTS = {
  wanVace: 'diffusion_models/wan2.1_vace_1.3B_fp16.safetensors',
  wanClip: 'text_encoders/umt5_xxl_fp8_e4m3fn_scaled.safetensors',
  wanVae: 'vae/wan_2.1_vae.safetensors',
  wanDistillLora: 'loras/Wan2_1_self_forcing_dmd_1_3B_lora_rank_32_fp16.safetensors',
  wan22Unet5B: 'diffusion_models/wan2.2_ti2v_5B_fp16.safetensors',
  wan22Vae: 'vae/wan2.2_vae.safetensors',
  wan22T2vHigh: 'diffusion_models/wan2.2_t2v_high_noise_14B_fp8_scaled.safetensors',
  wan22T2vLow: 'diffusion_models/wan2.2_t2v_low_noise_14B_fp8_scaled.safetensors',
  wan22I2vHigh: 'diffusion_models/wan2.2_i2v_high_noise_14B_fp8_scaled.safetensors',
  wan22I2vLow: 'diffusion_models/wan2.2_i2v_low_noise_14B_fp8_scaled.safetensors',
  wan22T2vLoraHigh: 'loras/wan2.2_t2v_lightx2v_4steps_lora_v1.1_high_noise.safetensors',
  wan22T2vLoraLow: 'loras/wan2.2_t2v_lightx2v_4steps_lora_v1.1_low_noise.safetensors',
  wan22I2vLoraHigh: 'loras/wan2.2_i2v_lightx2v_4steps_lora_v1_high_noise.safetensors',
  wan22I2vLoraLow: 'loras/wan2.2_i2v_lightx2v_4steps_lora_v1_low_noise.safetensors',
  wan22S2v: 'diffusion_models/wan2.2_s2v_14B_fp8_scaled.safetensors',
  wan22AudioEncoder: 'audio_encoders/wav2vec2_large_english_fp16.safetensors',
  hy15T2v: 'diffusion_models/hunyuanvideo1.5_480p_t2v_cfg_distilled_fp8_scaled.safetensors',
  hy15I2v: 'diffusion_models/hunyuanvideo1.5_480p_i2v_cfg_distilled_fp8_scaled.safetensors',
  hy15ClipQwen: 'text_encoders/qwen_2.5_vl_7b_fp8_scaled.safetensors',
  hy15ClipByt5: 'text_encoders/byt5_small_glyphxl_fp16.safetensors',
  hy15Vae: 'vae/hunyuanvideo15_vae_fp16.safetensors',
  hy15ClipVision: 'clip_vision/sigclip_vision_patch14_384.safetensors',
  ltx25Model: 'diffusion_models/ltx-2.5-22b-distilled-transformer-comfy-int8-convrot.safetensors',
  ltx25Clip: 'text_encoders/gemma4-12b-with-proj-ltx-2.5-comfy-int8-convrot.safetensors',
  ltx25Vae: 'vae/ltx-2.5-video-vae-bf16.safetensors',
  ltx25AudioVae: 'vae/ltx-2.5-audio-vae-bf16.safetensors',
  ltx25Upscaler: 'latent_upscale_models/ltx-2.5-latent-spatial-upscaler-x2-bf16-1.0.safetensors',
  ltx25LayoutLora: 'loras/ltx-2.5-22b-ic-lora-layout-to-render-1.0.safetensors',
  fluxSchnell: 'checkpoints/flux1-schnell-fp8.safetensors',
  fluxDev: 'checkpoints/flux1-dev-fp8.safetensors',
  qwenEdit: 'diffusion_models/qwen_image_edit_2511_fp8mixed.safetensors',
  qwenEditLightning: 'loras/Qwen-Image-Edit-2511-Lightning-4steps-V1.0-bf16.safetensors',
  qwenImageVae: 'vae/qwen_image_vae.safetensors',
  qwen21Turbo: 'diffusion_models/qwen_image_2.1_turbo_int8_convrot.safetensors',
  qwen21Clip: 'text_encoders/qwen3vl_8b_int8_convrot.safetensors',
  qwen21Vae: 'vae/qwen_image_2.1_vae_bf16.safetensors',
  foleyModel: 'foley/hunyuanvideo_foley_fp8_e4m3fn.safetensors',
  foleyVae: 'foley/vae_128d_48k_fp16.safetensors',
  foleySync: 'foley/synchformer_state_dict_fp16.safetensors',
  upscaler: 'upscale_models/RealESRGAN_x2plus.pth',
  styleLora: 'loras/hqstyle_wan22_i2v_low.safetensors',
  imageStyleLora: 'loras/hqstyle_qwen_edit_2511.safetensors',
  imageStyleLoraQwen21: 'loras/hqstyle_qwen_image_21_turbo.safetensors',
} as const

type WeightKey = keyof typeof WEIGHTS

/** Where the file lies below the server's folder of models. */
export const weightPath = (key: WeightKey): string => WEIGHTS[key]

const fileName = (path: string) => path.slice(path.lastIndexOf('/') + 1)

/** As graphs name a file, and as the server lists it. */
export const MODEL_FILES: Readonly<Record<WeightKey, string>> = mapValues(WEIGHTS, fileName)

const WAN_14B = [
  'wan22T2vHigh',
  'wan22T2vLow',
  'wan22I2vHigh',
  'wan22I2vLow',
  'wan22T2vLoraHigh',
  'wan22T2vLoraLow',
  'wan22I2vLoraHigh',
  'wan22I2vLoraLow',
  'wanClip',
  'wanVae',
] as const satisfies WeightKey[]

/** What each local model or optional feature needs to have on the disk. */
export const LOCAL_MODELS = {
  'wan-vace-1.3b-local': ['wanVace', 'wanClip', 'wanVae'],
  'wan-2.2-5b-local': ['wan22Unet5B', 'wanClip', 'wan22Vae'],
  'wan-2.2-14b-local': WAN_14B,
  'wan-2.2-s2v-local': ['wan22S2v', 'wan22AudioEncoder', ...WAN_14B],
  'hunyuan-1.5-local': ['hy15T2v', 'hy15I2v', 'hy15ClipQwen', 'hy15ClipByt5', 'hy15Vae', 'hy15ClipVision'],
  'ltx-2.5-local': ['ltx25Model', 'ltx25Clip', 'ltx25Vae', 'ltx25AudioVae', 'ltx25Upscaler'],
  'comfy:flux-schnell': ['fluxSchnell'],
  'comfy:flux-dev': ['fluxDev'],
  'wan-distill-lora': ['wanDistillLora'],
  'comfy:qwen-image-2.1-turbo': ['qwen21Turbo', 'qwen21Clip', 'qwen21Vae'],
  'comfy:qwen-image-edit': ['qwenEdit', 'qwenEditLightning', 'hy15ClipQwen', 'qwenImageVae'],
  'upscale-x2': ['upscaler'],
  'layout-lora': ['ltx25LayoutLora'],
  'style-lora': ['styleLora'],
  'style-lora-image': ['imageStyleLora'],
  'style-lora-image-qwen21': ['imageStyleLoraQwen21'],
  foley: ['foleyModel', 'foleySync', 'foleyVae'],
} as const satisfies Record<string, readonly WeightKey[]>

export type LocalModelId = keyof typeof LOCAL_MODELS
