import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { runProgram } from '@/host/ground/process'
import { ensureFolder } from '../ensureFolder'
import { ProcError } from './errors'

interface ExtractOptions {
  onLog?: (text: string) => void
  signal?: AbortSignal
  /** Deleted after a failed attempt, so that the next one does not unpack over its remains. */
  cleanupDir?: string
}

/** Programs with the arguments that make them take any path. */
function tarCandidates(): string[][] {
  if (process.platform !== 'win32') return [['tar']]
  const own = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'tar.exe')
  // GNU tar takes the letter of a drive for another computer.
  return [...(existsSync(own) ? [[own]] : []), ['tar', '--force-local']]
}

/** Whatever the archive is packed with, tar finds out itself. */
export async function extractTar(
  archivePath: string,
  destDir: string,
  { onLog, signal, cleanupDir }: ExtractOptions = {},
): Promise<void> {
  await ensureFolder(destDir)
  const tried: string[] = []
  for (const [program = 'tar', ...extra] of tarCandidates()) {
    const args = [...extra, '-xf', archivePath, '-C', destDir]
    const { code, stderr, spawnError } = await runProgram(program, args, { signal, onError: onLog })
    if (code === 0) return
    signal?.throwIfAborted()
    const told = (spawnError ?? stderr).trim().slice(-200)
    tried.push(`  ${[program, ...extra].join(' ')} → exit ${code}: ${told}`)
    if (cleanupDir) await rm(cleanupDir, { recursive: true, force: true })
  }
  const text = `Failed to extract ${basename(archivePath)}. Tried:\n${tried.join('\n')}`
  throw new ProcError('EEXTRACT', text)
}
