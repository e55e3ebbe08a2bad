import { filePathOf } from '@/common/media'
import type { Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { placeInPicture, type SceneAt } from './sourcePlace'

export const pathOf = ({ mediaItem, path, url }: ActiveClip) =>
  mediaItem?.path || path || filePathOf(mediaItem?.url || url || '')

/** The uppermost film that has a picture at a point; the clip's own only when there is no other. */
export function sourceAt(
  target: ActiveClip,
  { clips, time, sceneAt }: { clips: readonly ActiveClip[]; time: number; sceneAt: SceneAt },
  point: Point,
) {
  const films = clips
    .filter(({ type, crossfadeUnderlay }) => type === 'video' && !crossfadeUnderlay)
    .toSorted((a, b) => Number(a.id === target.id) - Number(b.id === target.id) || b.zIndex - a.zIndex)
  for (const source of films) {
    const place = placeInPicture(source, time, point, sceneAt)
    if (place) return { source, place }
  }
  return null
}
