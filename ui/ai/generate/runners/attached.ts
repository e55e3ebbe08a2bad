import type { GenerationAttachment } from '../types'

/** A file as the text in which services take small ones. */
function fileToDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(new Error('Die Referenz konnte nicht gelesen werden.'))
    reader.readAsDataURL(file)
  })
}

export async function attachedFile(attachment: GenerationAttachment | null) {
  if (!attachment) return null
  const dataUrl = await fileToDataUrl(attachment.file)
  return { dataUrl, base64: dataUrl.split(',', 2)[1]!, mimeType: attachment.file.type || 'image/png' }
}
