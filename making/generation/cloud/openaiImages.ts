import { messageOf } from '@/common/basics'
import { bytesOf } from '@/common/media'
import type { FormDataField } from '@/host/bridge'
import { isUnanswered, loadMedia } from '@/making/world/services'
import { openai } from './openaiService'
import { bodyText, inMemory, type MediaResult } from './service'

const FALLBACK = 'dall-e-3'

export interface OpenAiImageOptions {
  model?: string
  /** As "1024x1024"; the nearest shape that the model knows is taken. */
  size?: string
  quality?: string
  referenceImageFile?: File | null
  referenceImageFiles?: readonly (File | null)[]
}

const SIZES: Readonly<Record<string, Record<'square' | 'wide' | 'tall', string>>> = {
  'gpt-image-1': { square: '1024x1024', wide: '1536x1024', tall: '1024x1536' },
  [FALLBACK]: { square: '1024x1024', wide: '1792x1024', tall: '1024x1792' },
}

function sizeFor(model: string, size = '1024x1024'): string {
  const [width = 0, height = 0] = size.split('x').map(Number)
  const shape = width > height ? 'wide' : width < height ? 'tall' : 'square'
  return SIZES[model]?.[shape] ?? size
}

interface Pictures {
  data?: { b64_json?: string; url?: string }[]
}

/** Without a picture in memory there may still be its address at the service. */
export type OpenAiImage = MediaResult | { url: string; blob?: undefined }

async function firstPicture({ data }: Pictures): Promise<OpenAiImage | null> {
  const { b64_json: base64, url } = data?.[0] ?? {}
  if (base64) {
    const bytes = bytesOf(base64)
    return inMemory(new Blob([bytes], { type: 'image/png' }))
  }
  if (!url) return null
  const loaded = await loadMedia(url).catch(() => null)
  return loaded?.ok ? inMemory(loaded.blob) : { url }
}

const withModel = (model: string, error: Error) => {
  console.warn(`[OpenAI] ${model}: ${messageOf(error)}, trying next model...`)
  return error
}

async function draw(prompt: string, options: OpenAiImageOptions): Promise<OpenAiImage> {
  let last: unknown = openai.fail('OpenAI image generation failed')
  for (const model of new Set([options.model || 'gpt-image-1', FALLBACK])) {
    try {
      const answer = await openai.post<Pictures>('/images/generations', {
        model,
        prompt,
        n: 1,
        size: sizeFor(model, options.size || undefined),
        quality: options.quality || (model === 'gpt-image-1' ? 'auto' : 'standard'),
      })
      const { status, body } = answer
      if (status !== 200) throw openai.fail(`OpenAI image error (${status}): ${bodyText(body)}`, answer)
      const picture = await firstPicture(body)
      if (picture) return picture
      throw openai.fail('No image returned')
    } catch (error) {
      // The picture may have been drawn and paid for: a second one is the user's choice.
      if (isUnanswered(error)) throw error
      last = withModel(model, error as Error)
    }
  }
  throw last
}

async function edit(prompt: string, { size, ...options }: OpenAiImageOptions): Promise<OpenAiImage> {
  const files = options.referenceImageFiles?.length
    ? options.referenceImageFiles
    : [options.referenceImageFile ?? null]
  const formDataFields: FormDataField[] = [
    { field: 'model', value: 'gpt-image-1' },
    { field: 'prompt', value: prompt },
    { field: 'n', value: '1' },
    { field: 'size', value: sizeFor('gpt-image-1', size || undefined) },
  ]
  for (const file of files) {
    if (!file) continue
    formDataFields.push({
      field: 'image[]',
      value: new Uint8Array(await file.arrayBuffer()),
      filename: file.name || 'reference.png',
      contentType: file.type || 'image/png',
    })
  }
  const answer = await openai.request<Pictures>('/images/edits', { method: 'POST', formDataFields })
  const { status, body } = answer
  if (status !== 200) throw openai.fail(`OpenAI image edit error (${status}): ${bodyText(body)}`, answer)
  const picture = await firstPicture(body)
  if (!picture) throw openai.fail('No image returned from edit')
  return picture
}

export async function generateImage(prompt: string, options: OpenAiImageOptions = {}): Promise<OpenAiImage> {
  openai.requireKey()
  return options.referenceImageFile ? edit(prompt, options) : draw(prompt, options)
}
