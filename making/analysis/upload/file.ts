import { shortHash } from '@/common/hash'
import { desktop } from '@/host/bridge'
import type { UploadFile } from './types'

/** Where a video lies; null for one that only the page has. */
export const pathOf = (file: UploadFile): string | null =>
  file.path || (file instanceof File ? globalThis.zerquillWindow?.pathOf(file) : null) || null

const unplacedHash = ({ name, size, lastModified }: UploadFile) =>
  shortHash(`${name || 'clip'}:${size || 0}:${lastModified || 0}`)

/** The name under which the analysis of a file is kept; a video that was fetched again keeps its own. */
export function fileKey(file: UploadFile): string {
  const size = file.size || 0
  const path = pathOf(file)?.replace(/([\\/]link-downloads)[\\/][^\\/]+(?=[\\/])/, '$1')
  return `file-${path ? shortHash(`${path}:${size}`) : unplacedHash(file)}-${size}`
}

/** For looks at a file beside another one. */
export const besideKeyOf = (key: string) => `${key}-look`

/** A path for the engine: the video's own, or that of a copy until it is released. */
export async function staged(file: UploadFile, label: string) {
  const own = pathOf(file)
  if (own) return { path: own, release() {} }
  if (!globalThis.desktopApi?.fs || !file.arrayBuffer)
    throw new Error('Die Videoanalyse braucht die Desktop-App: In einem Browser-Tab ist sie nicht möglich.')
  const { fs, system } = desktop()
  const folder = (await system.getPath('temp')).replaceAll('\\', '/')
  const path = `${folder}/zq-vdm2-upload-${label.replaceAll(/\W+/g, '-')}-${unplacedHash(file)}.mp4`
  const answer = await fs.writeFile(path, new Uint8Array(await file.arrayBuffer()))
  if (!answer.success) throw new Error(`Could not stage ${label} clip for analysis: ${answer.error}`)
  return { path, release: () => void fs.deleteTemp(path).catch(() => {}) }
}

/** Seconds; 0 for what can't be read. */
export async function clipDurationOf(file: UploadFile): Promise<number> {
  const path = pathOf(file)
  if (!path) return 0
  const facts = await desktop().ffmpeg.getMetadata(path)
  return facts.success && facts.duration > 0 ? facts.duration : 0
}
