/*
 * Looks up the videos of an earlier run on disk and gives them back with their present sizes, the
 * targets under their upload names. A missing reference, an empty target list or a single file
 * that is not found yields null, so a caller gets the full set or nothing.
 */
import { desktop } from '@/host/bridge'
import type { ProFile, ProRunTurn } from '@/making/runs'

/** The videos of a run that is taken up again; null when one of them has gone. */
export async function followUpFilesOnDisk({
  proRefFile,
  proTargetFiles,
  uploadNames,
}: ProRunTurn): Promise<{ reference: ProFile; targets: ProFile[] } | null> {
  if (!proRefFile || proTargetFiles.length === 0) return null
  const { fs } = desktop()
  const there = async (file: ProFile, name = file.name): Promise<ProFile | null> => {
    const facts = await fs.stat(file.path).catch(() => null)
    // Only an explicit false rules a path out; an answer without isFile passes.
    return facts?.success && facts.isFile !== false ? { name, path: file.path, size: facts.size } : null
  }
  const [reference, ...targets] = await Promise.all([
    there(proRefFile),
    ...proTargetFiles.map((file, index) => there(file, uploadNames[index] || file.name)),
  ])
  return reference && targets.every((file) => file !== null)
    ? { reference, targets: targets as ProFile[] }
    : null
}
