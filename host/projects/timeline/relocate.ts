import { filePathOf, toLocalMediaUrl, withSlashes } from '@/common/media'
import type { AssetIndex, TimelineFile } from '@/common/project'

/** The folder that the project had when its timeline was saved, as far as its own media tell. */
function formerFolder({ media }: TimelineFile, { assets }: AssetIndex): string | null {
  for (const { id, path, url } of media ?? []) {
    const local = Object.hasOwn(assets, id) ? assets[id]!.local_path : null
    const file = withSlashes(filePathOf(path || url))
    if (local && file.endsWith(`/${local}`)) return file.slice(0, -local.length - 1)
  }
  return null
}

/** Clips name their files by absolute paths, which end when a project is moved, restored or copied. */
export function relocate(timeline: TimelineFile, index: AssetIndex, projectPath: string): TimelineFile {
  const [from, to] = [formerFolder(timeline, index), withSlashes(projectPath)]
  if (from === null || from === to) return timeline

  const moved = (text: string): string => {
    const file = withSlashes(filePathOf(text))
    if (!file.startsWith(`${from}/`)) return text
    const path = to + file.slice(from.length)
    return text.startsWith('local-media:') ? toLocalMediaUrl(path)! : path
  }
  const walk = (value: unknown): unknown => {
    if (typeof value === 'string') return moved(value)
    if (Array.isArray(value)) return value.map(walk)
    if (typeof value !== 'object' || value === null) return value
    return Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, walk(inner)]))
  }
  return walk(timeline) as TimelineFile
}
