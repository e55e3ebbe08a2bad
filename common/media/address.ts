import { attempt } from '@/common/basics'
import { fnv1aHash32 } from '@/common/hash'

const LOCAL_MEDIA = 'local-media://'

/** The address under which pages load a local file; addresses pass through. */
/** As Windows takes them too. Elsewhere a backslash is a letter like others, and may stand in a name. */
export const withSlashes = (path: string) => (path.startsWith('/') ? path : path.replaceAll('\\', '/'))

export function toLocalMediaUrl(path: string | null | undefined): string | null {
  if (!path) return null
  if (/^(local-media|blob|data|https?):/.test(path)) return path
  return LOCAL_MEDIA + encodeURIComponent(withSlashes(path))
}

export const PICTURE_STATE = /\?(?:size|side)=\d+$/

/** Pages keep small pictures by their address: those of another file need another one, wherever that lies. */
export const smallPictureUrl = (path: string, ...ofFile: unknown[]) =>
  `${toLocalMediaUrl(path)}?size=${fnv1aHash32(ofFile.join())}`

/** A drawing has no pixels of its own: the longer side of its picture gets so many. */
export const drawingUrl = (path: string, side: number) => `${toLocalMediaUrl(path)}?side=${side}`

/** The file path behind a local media address; any other text as it is. */
export function filePathOf(address: string | null | undefined): string {
  if (!address?.startsWith(LOCAL_MEDIA)) return address ?? ''
  const path = address.slice(LOCAL_MEDIA.length).replace(PICTURE_STATE, '')
  return attempt(() => decodeURIComponent(path), path)
}
