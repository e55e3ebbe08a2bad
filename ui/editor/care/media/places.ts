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

/** Has a light copy made; ends when it is there, or nobody wants to wait any longer. */
export const makeProxy = (
  api: DesktopApi,
  folder: string,
  item: MediaItem,
  signal: AbortSignal,
): Promise<void> =>
  new Promise((resolve, reject) => {
    const settle = (error?: string) => {
      for (const end of ends) end()
      signal.removeEventListener('abort', giveUp)
      if (error) reject(new Error(error))
      else resolve()
    }
    let jobId: string | undefined
    const giveUp = () => {
      if (jobId) void api.proxyAPI.cancel(jobId)
      settle('cancelled')
    }
    signal.addEventListener('abort', giveUp)
    const ends = [
      api.proxyAPI.onCompleted(({ assetUuid }) => assetUuid === item.id && settle()),
      api.proxyAPI.onFailed(({ assetUuid, error }) => assetUuid === item.id && settle(error)),
    ]
    api.proxyAPI.generate(folder, item.id, pathOf(item)).then(
      (answer) => {
        if (!answer.success) return settle(answer.error)
        jobId = answer.jobId
        if (signal.aborted) giveUp()
      },
      (error: Error) => settle(error.message),
    )
  })
