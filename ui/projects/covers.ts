/*
 * Gives projects without a picture a cover, a few at a time. A frame of the first listed video is
 * tried first, then one generated by the desktop app; what is found is stored with the project and
 * returned by id, so that the caller can show it.
 */
import { inLanes } from '@/common/async'
import { toLocalMediaUrl } from '@/common/media'
import { createVideoThumbnailFromUrl } from '@/ui/pictures'
import { type HomeProjectEntry, hasPicture } from './entries'

const AT_ONCE = 3

/** Projects that had nothing to show when they were saved last: asked again only after the next save. */
const withoutPicture = new Set<string>()
/**
 * A save changes lastSaved and with it this key: "a 5" in the set no longer holds back "a 6".
 */
const savedState = ({ id, lastSaved }: HomeProjectEntry) => `${id} ${lastSaved}`

async function firstVideoPicture(projectPath: string): Promise<string | null> {
  const api = globalThis.desktopApi?.assetAPI
  const listed = await api?.list(projectPath, { type: 'video' })
  const [first] = Object.keys(listed?.assets ?? {})
  if (!api || !first) return null
  const asset = await api.resolve(projectPath, first)
  const address = asset.success ? toLocalMediaUrl(asset.path) : null
  return address && createVideoThumbnailFromUrl(address)
}

async function makeCover(projectPath: string): Promise<string | null> {
  const api = globalThis.desktopApi!.projectAPI
  // A failure here counts as no picture, so the generated frame still gets its chance.
  const picture = await firstVideoPicture(projectPath).catch(() => null)
  if (picture) return picture
  const answer = await api.generateFirstFrameThumbnail(projectPath)
  return answer.success ? answer.dataUrl : null
}

/** Finds pictures for projects without one and stores them as their covers, by id. */
export async function makeMissingCovers(entries: readonly HomeProjectEntry[]): Promise<Map<string, string>> {
  const found = new Map<string, string>()
  const api = globalThis.desktopApi?.projectAPI
  if (!api) return found
  const waiting = entries.filter(
    (entry) => entry.path && !hasPicture(entry) && !withoutPicture.has(savedState(entry)),
  )
  await inLanes(waiting, { lanes: AT_ONCE }, async (entry) => {
    const picture = await makeCover(entry.path!).catch(() => null)
    // Failures land here as well, and the project is left alone until it is saved again or the
    // window reloads.
    if (!picture) return withoutPicture.add(savedState(entry))
    const stored = await api.setThumbnail(entry.path!, picture).catch(() => null)
    // A picture that could not be stored is left out of both collections, so the next call tries
    // that project again.
    if (stored?.success) found.set(entry.id, picture)
  })
  return found
}
