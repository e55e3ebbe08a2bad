import { dataAddressOf } from '@/common/media'
import { inPage } from '@/making/world/media'
import type { GenerationAttachment } from '../types'

/** A file as the text in which services take small ones. */
export async function attachedFile(attachment: GenerationAttachment | null) {
  if (!attachment) return null
  const dataUrl = await dataAddressOf(await inPage(attachment.file))
  return { dataUrl, base64: dataUrl.split(',', 2)[1]!, mimeType: attachment.file.type || 'image/png' }
}
