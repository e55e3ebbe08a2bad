import { attempt } from '@/common/basics'

const LOCAL_MEDIA = 'local-media://'

/** Whether a place is a file on this computer, and no address. */
export const isPath = (place: string) => /^(?:[a-z]:)?[\\/]/i.test(place)

/** As Windows takes them too. Elsewhere a backslash is a letter like others, and may stand in a name. */
export const withSlashes = (path: string) => (path.startsWith('/') ? path : path.replaceAll('\\', '/'))

/** The address under which pages load a local file, or the picture that a film shows at a second; addresses pass through. */
export function toLocalMediaUrl(path: string | null | undefined, at?: number): string | null {
  if (!path) return null
  if (/^(local-media|blob|data|https?):/.test(path)) return path
  return (
    LOCAL_MEDIA + encodeURIComponent(withSlashes(path)) + (at === undefined ? '' : `?at=${at.toFixed(4)}`)
  )
}

export const PICTURE_STATE = /\?(?:size|side|at)=[\d.]+$/

let state = Date.now()

/** Pages keep small pictures by their address: one that was made anew in the same place needs another. */
export const smallPictureUrl = (path: string) => `${toLocalMediaUrl(path)}?size=${state++}`

/** A drawing has no pixels of its own: the longer side of its picture gets so many. */
export const drawingUrl = (path: string, side: number) => `${toLocalMediaUrl(path)}?side=${side}`

/** The file path behind a local media address; any other text as it is. */
export function filePathOf(address: string | null | undefined): string {
  if (!address?.startsWith(LOCAL_MEDIA)) return address ?? ''
  const path = address.slice(LOCAL_MEDIA.length).replace(PICTURE_STATE, '')
  return attempt(() => decodeURIComponent(path), path)
}
