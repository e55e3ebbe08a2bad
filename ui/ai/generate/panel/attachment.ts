import { filePathOf } from '@/common/media'
import type { MediaItem } from '@/common/project'
import { clipOfMedium, stretchOfMedium } from '@/common/timeline'
import { fileOnDisk, inPage, type Sendable } from '@/making/world/media'
import { clipSourceAddress, typeByName, withHeardPart } from '@/ui/ai/clipTools'
import type { GenerationAttachment } from '../types'

async function fileOf(item: MediaItem): Promise<Sendable> {
  // Films may be of any size.
  if (item.type === 'video' && item.path && globalThis.desktopApi)
    return fileOnDisk(filePathOf(item.path), item.name || 'video.mp4')
  // Of a long recording, a subclip is one answer.
  if (item.type === 'audio')
    return withHeardPart(clipOfMedium(item, 0), item, ({ recording }) => inPage(recording))
  const address = clipSourceAddress(null, item) || item.thumbnail
  if (!address) throw new Error('Dieses Medien-Element hat keine gültige URL. Importiere eine eigene Datei.')
  const response = await fetch(address)
  if (!response.ok) throw new Error(`Die Datei wurde nicht gefunden (${response.status}).`)
  const bytes = await response.blob()
  const type = typeByName(filePathOf(address)) ?? bytes.type
  const [, extension = 'bin'] = (type || 'application/octet-stream').split('/')
  return new File([bytes], `${item.name || 'media'}.${extension}`, { type })
}

/** A medium of the project as a file that can be sent. */
export async function mediaItemToAttachment(item: MediaItem): Promise<GenerationAttachment> {
  const previewUrl = item.thumbnail ?? (item.type === 'audio' ? null : (item.url ?? null))
  const { name, type, traits, isSubclip } = item
  const { from, length: seconds } = stretchOfMedium(item)
  const file = await fileOf(item)
  return { file, name: name || 'Medien', type, previewUrl, seconds, traits, ...(isSubclip && { from }) }
}
