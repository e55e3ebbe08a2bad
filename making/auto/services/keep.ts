import { generateId } from '@/common/basics'
import { toLocalMediaUrl } from '@/common/media'
import type { MediaKind } from '@/common/project'
import { inWords } from '@/common/reasons'
import { desktop } from '@/host/bridge'
import { world } from '@/making/world'
import { extensionFor } from '@/making/world/media'
import { loadMedia } from '@/making/world/services'
import type { KeptFile } from '../deps'
import { type RunStateFs, runFolder } from '../manifest'

const NOT_KEPT = 'Datei konnte nicht im Projekt gespeichert werden.'

const NO_FILE = 'Der Dienst hat statt der fertigen Datei etwas anderes geschickt.'

const notLoaded = (status: number | string) =>
  `Die fertige Datei ließ sich nicht herunterladen: ${typeof status === 'number' ? `Der Dienst antwortet mit ${status}.` : inWords(status)}`

/** Writes what a run makes into its own folder; the project's media are only what the film uses. */
export function createKeeper(projectPath: string, runId: string, fs: RunStateFs | null) {
  const folder = runFolder(projectPath, runId)

  async function placed(path: string, kind: MediaKind): Promise<KeptFile> {
    const url = toLocalMediaUrl(path)!
    const { duration = 0, width, height } = (await world.media.read(url, kind)) ?? {}
    return { mediaId: generateId(`ai_${kind}`), path, url, duration, ...(width && { width, height }) }
  }

  return {
    placed,
    /** From an address: of the page, or of a service. */
    async persist(address: string, kind: MediaKind): Promise<KeptFile> {
      const loaded = await loadMedia(address)
      if (!loaded.ok) throw new Error(notLoaded(loaded.status))
      if (!fs) throw new Error(NOT_KEPT)
      // A page in place of a file tells of an error.
      if (loaded.blob.size === 0 || loaded.blob.type.startsWith('text/')) throw new Error(NO_FILE)
      const path = `${folder}/${generateId(kind)}${extensionFor(loaded.blob.type, kind)}`
      await fs.mkdir(folder)
      await fs.writeFile(path, await loaded.blob.arrayBuffer())
      return placed(path, kind)
    },
    /** Takes over a temporary file of the host, however large. */
    async take(source: string, kind: MediaKind): Promise<KeptFile> {
      const { copyFile, deleteTemp } = desktop().fs
      const extension = /\.\w+$/.exec(source)?.[0] ?? extensionFor('', kind)
      await fs?.mkdir(folder)
      const copied = await copyFile(source, `${folder}/${generateId(kind)}${extension}`)
      await deleteTemp(source).catch(() => {})
      if (!copied.success) throw new Error(copied.error || NOT_KEPT)
      return placed(copied.path, kind)
    },
  }
}

export type Keeper = ReturnType<typeof createKeeper>
