import { formatApiError } from '@/making/world/services'
import { blobOf, cloudService, inMemory, type MediaResult } from './service'

const huggingface = cloudService({
  service: 'huggingface',
  label: 'HuggingFace',
  base: 'https://router.huggingface.co/hf-inference/models',
  noKey: 'Configure your Hugging Face API key in Settings',
})

const MODELS: Readonly<Record<string, string>> = {
  'flux-schnell': 'black-forest-labs/FLUX.1-schnell',
  'sd-xl': 'stabilityai/stable-diffusion-xl-base-1.0',
}

export async function generateImage(prompt: string, model: string): Promise<MediaResult> {
  const answer = await huggingface.request(`/${MODELS[model] ?? MODELS['flux-schnell']}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: { inputs: prompt },
    responseType: 'arraybuffer',
  })
  if (answer.status !== 200) throw huggingface.fail(formatApiError('HuggingFace image', answer), answer)
  return inMemory(blobOf(answer, 'image/png'))
}
