import { toLocalMediaUrl } from '@/common/media'
import { desktop } from '@/host/bridge'
import { frameOf } from '@/making/world/frames'
import type { RunStore } from './types'

/** As wide as a card shows it. */
const WIDTH = 320
const AT_S = 0.5

/** Null for what is no video any more. */
export async function thumbnailFromPath(path: string, { width = WIDTH } = {}): Promise<string | null> {
  try {
    const facts = await desktop().ffmpeg.getMetadata(path)
    if (!facts.success || !facts.width) return null
    const height = Math.max(60, Math.round((width * (facts.height ?? 0)) / facts.width))
    const atS = Math.min(AT_S, (facts.duration || 1) / 2)
    return (await frameOf(path, { atS, width, height }))?.dataUrl ?? null
  } catch {
    return null
  }
}

export async function isFile(path: string | null | undefined): Promise<boolean> {
  if (!path || !toLocalMediaUrl(path)) return false
  const facts = await desktop()
    .fs.stat(path)
    .catch(() => null)
  return facts?.success === true && facts.isFile !== false
}

/** The host lets pages remove what is called so. */
const COPY = 'zq-saved-'

/** Once the library has its own, the videos that came from the gateway are too many. */
export async function removeCopies(paths: readonly string[]): Promise<void> {
  for (const path of paths)
    if (path.split(/[\\/]/).at(-1)!.startsWith(COPY))
      await desktop()
        .fs.deleteTemp(path)
        .catch(() => {})
}

/** Where the video of a run's part lies; one that is gone here comes from the gateway. */
export async function videoOfPart(
  path: string | null | undefined,
  requestId: string,
  part: string,
  { fetchVideo }: RunStore,
): Promise<string> {
  if (path && (await isFile(path))) return path
  const video = await fetchVideo(requestId, part)
  const { system, fs } = desktop()
  const folder = await system.getPath('temp').catch(() => null)
  if (!folder) throw new Error('kein Temp-Ordner für das Video')
  const copy = `${folder}/${COPY}${Date.now()}-${part}.mp4`
  const answer = await fs.writeFile(copy, new Uint8Array(await video.arrayBuffer()))
  if (!answer.success) throw new Error(answer.error || 'Video konnte nicht zwischengespeichert werden')
  return copy
}
