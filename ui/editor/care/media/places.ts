import { defer, untilAborted, withStop } from '@/common/async'
import { filePathOf, withSlashes } from '@/common/media'
import type { MediaItem } from '@/common/project'
import { orThrow } from '@/common/results'
import { endingAll } from '@/common/store'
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

/** Has a light copy made; ends when it is there, or nobody wants to wait any longer. */
export async function makeProxy(
  { proxyAPI }: DesktopApi,
  folder: string,
  item: MediaItem,
  signal: AbortSignal,
): Promise<void> {
  const { promise, resolve } = defer<string | undefined>()
  const unfollow = endingAll(
    proxyAPI.onCompleted(({ assetUuid }) => assetUuid === item.id && resolve(undefined)),
    proxyAPI.onFailed(({ assetUuid, error }) => assetUuid === item.id && resolve(error)),
  )
  try {
    const { jobId } = orThrow(await proxyAPI.generate(folder, item.id, pathOf(item)))
    const cancel = () => jobId && proxyAPI.cancel(jobId)
    const failure = await withStop(signal, cancel, () => untilAborted(promise, signal))
    if (failure) throw new Error(failure)
  } finally {
    unfollow()
  }
}
