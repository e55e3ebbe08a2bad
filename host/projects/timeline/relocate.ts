import { join } from 'node:path'
import { filePathOf, inNewPlace, toLocalMediaUrl, withSlashes, withTexts } from '@/common/media'
import type { AssetIndex, EditorExtensions, TimelineFile } from '@/common/project'

/** What names files of media: the list, and clips, also of compositions, whose media may not be in it any more. */
function* placesOf({ media, tracks, editorExtensions }: TimelineFile) {
  for (const { id, path, url } of media ?? []) yield { id, place: path || url }
  const { compositions = [] }: EditorExtensions = editorExtensions ?? {}
  for (const { clips } of [tracks, ...compositions.map((inner) => inner.tracks)].flat())
    for (const { mediaId, path, url } of clips) yield { id: mediaId ?? '', place: path || url }
}

/** The folder that the project had when its timeline was saved, as far as its own media and their clips tell. */
function formerFolder(timeline: TimelineFile, { assets }: AssetIndex): string | null {
  for (const { id, place } of placesOf(timeline)) {
    const local = Object.hasOwn(assets, id) ? assets[id]!.local_path : null
    if (!local) continue
    const file = withSlashes(filePathOf(place))
    if (file.endsWith(`/${local}`)) return file.slice(0, -local.length - 1)
  }
  return null
}

/** What plays backwards lies in the project, wherever the media do: there it is made again when it is missing. */
export const withOwnCopies = <Saved>(saved: Saved, projectPath: string): Saved =>
  withTexts(saved, (file, name) => {
    if (name !== 'reversedMediaPath') return file
    const [inside] = /\/cache\/reversed\/[^/]+$/.exec(withSlashes(filePathOf(file))) ?? []
    return inside ? join(projectPath, inside) : file
  })

/** Media that the project only linked to, and holds itself by now. */
function withGathered(timeline: TimelineFile, { assets }: AssetIndex, projectPath: string): TimelineFile {
  const records = Object.values(assets)
  // Another medium may link to that place by now.
  const isLinked = (path: string) => records.some((one) => !one.local_path && one.original_path === path)
  const places = new Map(
    records.flatMap(({ linked_path: from, local_path: to }): [string, string][] =>
      from && to && !isLinked(from) ? [[withSlashes(from), `${withSlashes(projectPath)}/${to}`]] : [],
    ),
  )
  if (places.size === 0) return timeline
  return withTexts(timeline, (text, name) => {
    const path = name === 'original_path' ? undefined : places.get(withSlashes(filePathOf(text)))
    return path ? (text.startsWith('local-media:') ? toLocalMediaUrl(path)! : path) : text
  })
}

/** Clips name their files by absolute paths, which end when a project is moved, restored or copied. */
export function relocate(timeline: TimelineFile, index: AssetIndex, projectPath: string): TimelineFile {
  const moved = inNewPlace(timeline, formerFolder(timeline, index) ?? projectPath, projectPath)
  return withGathered(withOwnCopies(moved, projectPath), index, projectPath)
}
