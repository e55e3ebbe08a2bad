import { isVeil } from '@/common/editing'
import { filePathOf } from '@/common/media'
import type { Point } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { globalToast } from '@/ui/shell/toast'
import { matteOf } from '../../panel/cutters'
import { placeInPicture, type SceneAt } from './sourcePlace'

export const pathOf = ({ mediaItem, path, url }: ActiveClip) =>
  mediaItem?.path || path || filePathOf(mediaItem?.url || url || '')

/** The uppermost film that has a picture at a point; the clip's own, or one that is looked through, only when there is no other. */
export function sourceAt(
  target: ActiveClip,
  { clips, time, sceneAt }: { clips: readonly ActiveClip[]; time: number; sceneAt: SceneAt },
  point: Point,
) {
  const cutters = new Set(clips.map((clip) => matteOf(clip, clips)))
  const rank = (clip: ActiveClip) => (clip.id === target.id ? 2 : Number(isVeil(clip)))
  const films = clips
    .filter((clip) => clip.type === 'video' && !clip.crossfadeUnderlay && !cutters.has(clip))
    .toSorted((a, b) => rank(a) - rank(b) || b.zIndex - a.zIndex)
  for (const source of films) {
    const place = placeInPicture(source, time, point, sceneAt)
    if (place) return { source, place }
  }
  return null
}

/** Says why nothing was found at a place, and what helps: clips inside a composition can't be looked through. */
export function toldNoFilm(place: string, clips: readonly ActiveClip[]) {
  const scene = clips.find(({ type }) => type === 'precomp')
  globalToast.info(
    scene
      ? `${place} liegt die Komposition „${scene.title}“. Mit „Rendern und ersetzen…“ im Menü ihres Clips wird sie zu einem Film, dann geht es.`
      : `${place} ist kein Film zu sehen.`,
  )
}
