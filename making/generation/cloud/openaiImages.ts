import { bytesOf } from '@/common/media'
import type { FormDataField } from '@/host/bridge'
import { openai } from './openaiService'
import { bodyText, type CloudAnswer, inMemory, type MediaResult } from './service'

const MODEL = 'gpt-image-2.6-sunburst'

export interface OpenAiImageOptions {
  model?: string
  /** As "1536x864": both sides in steps of 16, and two thirds of a million pixels at least. */
  size?: string
  quality?: string
  referenceImageFile?: File | null
  referenceImageFiles?: readonly (File | null)[]
}

interface Pictures {
  data?: { b64_json?: string }[]
}

function pictureIn(answer: CloudAnswer<Pictures>, what: string): MediaResult {
  const { status, body } = answer
  if (status !== 200) throw openai.fail(`OpenAI ${what} error (${status}): ${bodyText(body)}`, answer)
  const base64 = body.data?.[0]?.b64_json
  if (base64) return inMemory(new Blob([bytesOf(base64)], { type: 'image/png' }))
  throw openai.fail('OpenAI: No image returned')
}

async function edit(values: Record<string, string>, files: readonly (File | null)[]): Promise<MediaResult> {
  const formDataFields: FormDataField[] = Object.entries(values).map(([field, value]) => ({ field, value }))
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
  return pictureIn(answer, 'image edit')
}

export async function generateImage(prompt: string, options: OpenAiImageOptions = {}): Promise<MediaResult> {
  const { model, size, quality, referenceImageFile: file, referenceImageFiles: files } = options
  const order = { model: model || MODEL, prompt, size: size || '1024x1024' }
  if (file) return edit({ ...order, n: '1' }, files?.length ? files : [file])
  const body = { ...order, n: 1, quality: quality || 'auto' }
  return pictureIn(await openai.post<Pictures>('/images/generations', body), 'image')
}
