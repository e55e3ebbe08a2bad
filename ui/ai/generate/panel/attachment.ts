import type { MediaItem } from '@/common/project'
import { typeByName } from '@/ui/ai/clipTools'
import type { GenerationAttachment } from '../types'

/** A medium of the project as a file that can be sent. */
export async function mediaItemToAttachment(item: MediaItem): Promise<GenerationAttachment> {
  const address = item.url || item.thumbnail
  if (!address) throw new Error('Dieses Medien-Element hat keine gültige URL. Importiere eine eigene Datei.')
  const response = await fetch(address)
  if (!response.ok) throw new Error(`Die Datei wurde nicht gefunden (${response.status}).`)
  const bytes = await response.blob()
  const type = typeByName(item.path ?? item.name ?? '') ?? bytes.type
  const [, extension = 'bin'] = (type || 'application/octet-stream').split('/')
  const file = new File([bytes], `${item.name || 'media'}.${extension}`, { type })
  const previewUrl = item.thumbnail ?? (item.type === 'audio' ? null : (item.url ?? null))
  return { file, name: item.name || 'Medien', type: item.type, previewUrl }
}
