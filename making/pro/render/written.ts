import type { DesktopApi } from '@/host/bridge'

/** The size of a finished film; 0 when nobody can tell. Fails when there is no file. */
export async function assertRenderedFile(
  path: string,
  bytes: number,
  { fs }: { fs: Pick<DesktopApi['fs'], 'exists'> },
): Promise<number> {
  if (bytes > 0) return bytes
  const answer = await fs.exists(path).catch(() => null)
  if (answer?.exists === false)
    throw new Error(
      `Der Schnitt wurde gerendert, aber es ist keine Videodatei entstanden (${path}). Das Projekt ist gespeichert — nur das Video fehlt.`,
    )
  if (!answer) console.warn('[renderTimeline] nothing checked that a file was written to', path)
  return 0
}
