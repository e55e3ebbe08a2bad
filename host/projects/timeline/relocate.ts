import { join } from 'node:path'
import { filePathOf, inNewPlace, toLocalMediaUrl, withSlashes, withTexts } from '@/common/media'
import type { AssetIndex } from '@/common/project'
import { loadIndex } from '../assets/assetIndex'

function* textsIn(value: unknown, name = ''): Generator<[text: string, name: string]> {
  if (typeof value === 'string') yield [value, name]
  else if (typeof value === 'object' && value !== null)
    for (const [key, entry] of Object.entries(value)) yield* textsIn(entry, key)
}

/** The folder that the project had when its timeline was saved, as far as its own files tell that are named there. */
function formerFolder(timeline: unknown, { assets }: AssetIndex): string | null {
  const records = Object.values(assets)
  const own = new Set(records.map(({ local_path }) => local_path))
  const linked = new Set(records.map((one) => (one.local_path ? '' : withSlashes(one.original_path ?? ''))))
  for (const [text, name] of textsIn(timeline)) {
    // Where a medium came from still names the folder of before an earlier move.
    const file = name === 'original_path' ? '' : withSlashes(filePathOf(text))
    for (const { index } of file.matchAll(/\//g))
      if (own.has(file.slice(index + 1)) && !linked.has(file)) return file.slice(0, index)
  }
  return null
}

/** What plays backwards lies in the project, wherever the media do: there it is made again when it is missing. */
const withOwnCopies = <Saved>(saved: Saved, projectPath: string): Saved =>
  withTexts(saved, (file, name) => {
    if (name !== 'reversedMediaPath') return file
    const [inside] = /\/cache\/reversed\/[^/]+$/.exec(withSlashes(filePathOf(file))) ?? []
    return inside ? join(projectPath, inside) : file
  })

/** Media that the project only linked to, and holds itself by now. */
function withGathered<Saved>(timeline: Saved, { assets }: AssetIndex, projectPath: string): Saved {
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
export async function relocate<Saved>(timeline: Saved, projectPath: string): Promise<Saved> {
  const index = await loadIndex(projectPath).catch(() => null)
  if (!index) return timeline
  const moved = inNewPlace(timeline, formerFolder(timeline, index) ?? projectPath, projectPath)
  return withGathered(withOwnCopies(moved, projectPath), index, projectPath)
}
