import { filePathOf, withSlashes } from '@/common/media'
import type { MediaItem } from '@/common/project'
import type { DesktopApi } from '@/host/bridge'

export const pathOf = (item: MediaItem) => withSlashes(item.path || filePathOf(item.url))

/** With the separator: /p/Reise2 does not lie in /p/Reise. */
const isInside = (path: string, folder: string) =>
  withSlashes(path).startsWith(`${withSlashes(folder).replace(/\/+$/, '')}/`)

/** Media whose files the project folder does not hold. */
export const externalMedia = (media: readonly MediaItem[], folder: string | null) =>
  folder ? media.filter((item) => pathOf(item) && !isInside(pathOf(item), folder)) : [...media]

/** The names of media that an archive lacks, since their files are gone. */
export async function missingMedia({ fs }: Pick<DesktopApi, 'fs'>, media: readonly MediaItem[]) {
  const areThere = await Promise.all(media.map((item) => fs.exists(pathOf(item))))
  return media.filter((_, i) => !areThere[i]!.exists).map((item) => item.title || item.name)
}
