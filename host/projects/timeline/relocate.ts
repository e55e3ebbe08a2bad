import { join } from 'node:path'
import { filePathOf, inNewPlace, withSlashes, withTexts } from '@/common/media'
import type { AssetIndex, TimelineFile } from '@/common/project'

/** The folder that the project had when its timeline was saved, as far as its own media and their clips tell. */
function formerFolder({ media, tracks }: TimelineFile, { assets }: AssetIndex): string | null {
  const clips = tracks.flatMap((track) => track.clips.map((clip) => ({ ...clip, id: clip.mediaId ?? '' })))
  for (const { id, path, url } of [...(media ?? []), ...clips]) {
    const local = Object.hasOwn(assets, id) ? assets[id]!.local_path : null
    const file = withSlashes(filePathOf(path || url))
    if (local && file.endsWith(`/${local}`)) return file.slice(0, -local.length - 1)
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

/** Clips name their files by absolute paths, which end when a project is moved, restored or copied. */
export function relocate(timeline: TimelineFile, index: AssetIndex, projectPath: string): TimelineFile {
  const moved = inNewPlace(timeline, formerFolder(timeline, index) ?? projectPath, projectPath)
  return withOwnCopies(moved, projectPath)
}
