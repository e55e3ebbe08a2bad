import type { ProFile } from '@/making/runs'

/** A video where it lies, however large; null when it is gone, or when nobody can tell its length. */
export async function fileAt(
  path: string | null | undefined,
  fileName?: string | null,
): Promise<ProFile | null> {
  if (!path) return null
  const facts = await globalThis.desktopApi?.fs.stat(path).catch(() => null)
  if (!facts?.success || facts.isFile === false || typeof facts.size !== 'number') return null
  return { name: fileName || path.split(/[\\/]/).at(-1) || 'clip.mp4', path, size: facts.size }
}
