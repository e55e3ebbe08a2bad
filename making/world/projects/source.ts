import { messageOf } from '@/common/basics'
import { type DesktopApi, desktop } from '@/host/bridge'

const NAME_LETTERS = 80

/** A video to import: one that lies on the disk, or a file that only the page holds. */
export type SourceVideo = { path?: string | null } | (Blob & { name?: string; path?: string | null })

const fileNameOf = (name: string | undefined) =>
  (name || 'ki_quelle.mp4')
    .replace(/[^\w.-]+/g, '_')
    .replace(/\.{2,}/g, '.')
    .slice(-NAME_LETTERS)

/**
 * Where an import finds a video. Release it once it is imported, which removes the copy that was made for it: that can
 * be large.
 */
export async function resolveSourcePath(
  source: SourceVideo,
  api: Pick<DesktopApi, 'fs' | 'system'> = desktop(),
) {
  if (source.path) return { path: source.path, release: async () => {} }
  if (!(source instanceof Blob))
    throw new Error('Es wurde keine Videodatei übergeben, die importiert werden könnte.')
  const folder = await api.system.getPath('temp').catch(() => null)
  if (!folder)
    throw new Error(
      'Die Videodatei liegt nur im Speicher und konnte nicht zwischengespeichert werden — ohne Datei auf der Platte kann sie nicht ins Projekt importiert werden.',
    )
  const unique = `${Date.now()}_${Math.random().toString(36).slice(2, 8)}`
  const path = `${folder}/zq-plan-source-${unique}_${fileNameOf(source.name)}`
  const written = await api.fs
    .writeFile(path, await source.arrayBuffer())
    .catch((error) => ({ success: false as const, error: messageOf(error) }))
  if (!written.success)
    throw new Error(
      `Die Videodatei konnte nicht zwischengespeichert werden: ${written.error || 'unbekannter Fehler'}`,
    )
  return { path, release: async () => void (await api.fs.deleteTemp(path)) }
}
