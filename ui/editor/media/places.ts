import { type EditorAction, syncedReducer } from '@/common/editing'
import { filePathOf, toLocalMediaUrl, withSlashes } from '@/common/media'
import type { MediaItem } from '@/common/project'
import type { DesktopApi } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import type { EditorContextValue } from '@/ui/editor/state'

export const pathOf = (item: MediaItem) => withSlashes(item.path || filePathOf(item.url))

/** With the separator: /p/Reise2 does not lie in /p/Reise. */
export const isInside = (path: string, folder: string) =>
  withSlashes(path).startsWith(`${withSlashes(folder).replace(/\/+$/, '')}/`)

/** Media whose files the project folder does not hold. */
export const externalMedia = (media: readonly MediaItem[], folder: string | null) =>
  folder ? media.filter((item) => pathOf(item) && !isInside(pathOf(item), folder)) : [...media]

/** The names of media that an archive lacks, since their files are gone. */
export async function missingMedia({ fs }: Pick<DesktopApi, 'fs'>, media: readonly MediaItem[]) {
  const areThere = await Promise.all(media.map((item) => fs.exists(pathOf(item))))
  return media.filter((_, i) => !areThere[i]!.exists).map((item) => item.title || item.name)
}

type Absorbing = Pick<EditorContextValue, 'absorb'>

/** Media as they were with each file that they have had since the project was opened, the present one first. */
export const formerFiles = new Map<string, readonly Partial<MediaItem>[]>()

/** An edit of a medium while it plays this file, also wherever undo and redo lead back to that. */
export const whereItPlays = ({ absorb }: Absorbing, item: MediaItem, action: EditorAction) =>
  absorb((state) =>
    state.media.some((one) => one.id === item.id && pathOf(one) === pathOf(item))
      ? syncedReducer(state, action)
      : state,
  )

/** Copies the file of a medium into the project. Where that lies is no step of work: undo leaves it, and former files too. */
export async function gather(api: DesktopApi, editor: Absorbing, folder: string, item: MediaItem) {
  const { id: mediaId, fileMark } = item
  const place = pathOf(item)
  const found = fileMark && (await api.assetAPI.look(place, fileMark))
  if (found?.success && found.isOther)
    throw new Error('An ihrem Platz liegt eine andere Datei als die, aus der geschnitten wurde.')
  const project = currentProject.get()
  const answer = await api.projectAPI.gatherMedium(folder, mediaId, place)
  if (!answer.success) throw new Error(answer.error)
  const newPath = `${withSlashes(folder)}/${answer.metadata.local_path}`
  const payload = { mediaId, newPath, newUrl: toLocalMediaUrl(newPath)! }
  const inPlace = (file: Partial<MediaItem>) => (file.path === item.path ? { ...file, path: newPath } : file)
  formerFiles.set(mediaId, (formerFiles.get(mediaId) ?? []).map(inPlace))
  // A copy of the project, which may be open by now, names its media alike.
  if (currentProject.get() === project) whereItPlays(editor, item, { type: 'RELINK_MEDIA', payload })
  return { ...item, path: newPath, url: payload.newUrl }
}
