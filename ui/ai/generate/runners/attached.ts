import { dataAddressOf } from '@/common/media'
import { loadCloud } from '@/making/generation'
import { inPage } from '@/making/world/media'
import type { GenerationAttachment } from '../types'

/** A file as the text in which services take small ones. */
export async function attachedFile(attachment: GenerationAttachment | null) {
  if (!attachment) return null
  const given = await inPage(attachment.file)
  // A photo whose camera was held on its side would lie on it there.
  const file = attachment.type === 'image' ? (await (await loadCloud()).fitPicture(given)).image : given
  const dataUrl = await dataAddressOf(file)
  return { file, dataUrl, base64: dataUrl.split(',', 2)[1]!, mimeType: file.type || 'image/png' }
}
