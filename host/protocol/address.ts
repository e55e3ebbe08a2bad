import { attempt } from '@/common/basics'
import { isPlayed, PICTURE_STATE } from '@/common/media'

const MEDIA = 'local-media://'
const FILE = 'local-file://f/'

/** The path that an address of a local file names; throws on a broken escape. */
export function fileOf(address: string): string {
  if (address.startsWith(FILE)) return decodeURIComponent(address.slice(FILE.length).split(/[?#]/, 1)[0]!)
  return decodeURIComponent(address.replace(MEDIA, '').replace(PICTURE_STATE, ''))
}

/**
 * Where sound and video are sent on to: a player takes later pieces only from the origin of the
 * first one, and addresses of the short form have none.
 */
export function forwardOf(address: string): string | null {
  if (!address.startsWith(MEDIA)) return null
  const path = attempt(() => fileOf(address))
  return path && isPlayed(path) ? FILE + encodeURIComponent(path) : null
}
