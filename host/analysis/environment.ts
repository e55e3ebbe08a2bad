import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { pathExists, withFileAlone } from '@/host/ground'
import { type DownloadProgress, extractTar, fetchArtifact } from '@/host/ground/download'
import { failureOf, type RunOptions, runProgram } from '@/host/ground/process'
import { type PipTier, readManifest, runtimeArchive } from './manifest'
import { cacheDir, ensureDirs, managedPython, runtimeDir } from './paths'

export interface InstallProgress extends Partial<Omit<DownloadProgress, 'phase'>> {
  phase: string
  label?: string
}

export interface InstallSteps {
  signal?: AbortSignal
  onProgress?: (progress: InstallProgress) => void
  onLog?: (text: string) => void
}

/** The size of an interpreter's archive where its entry names none, and what it becomes. */
export const ARCHIVE_BYTES = 50_000_000
export const UNPACKED_BYTES = 250_000_000

/** Runs a step of an install; fails with what it said. */
export async function tool(
  program: string,
  args: string[],
  { signal, onLog }: InstallSteps,
): Promise<Buffer> {
  const options: RunOptions = { signal, onError: onLog, graceMs: 2000 }
  const result = await runProgram(program, args, options)
  signal?.throwIfAborted()
  const failure = failureOf(args.slice(0, 3).join(' '), result)
  if (failure) throw new Error(failure)
  return result.stdout
}

/** The interpreter that all engines build their environments on; loaded when it is missing, once for all who wait. */
const ensureManagedPython = (steps: InstallSteps): Promise<string> =>
  withFileAlone(managedPython(), async () => {
    steps.signal?.throwIfAborted()
    const python = managedPython()
    if (!(await pathExists(python))) await loadPython(steps)
    return python
  })

async function loadPython(steps: InstallSteps) {
  const archive = runtimeArchive()
  if (!archive) throw new Error(`There is no interpreter for ${process.platform}-${process.arch}`)
  await ensureDirs()
  const { signal, onProgress, onLog } = steps
  const label = `Python ${readManifest().pythonVersion}`
  const archivePath = join(cacheDir(), 'python.tar.gz')
  const onDownload = (progress: DownloadProgress) => onProgress?.({ ...progress, label })
  await fetchArtifact({ ...archive, destPath: archivePath, onProgress: onDownload, signal })
  onProgress?.({ phase: 'extract', label })
  // A tree that was left half unpacked must not pass for a whole one.
  const unpacked = join(runtimeDir(), 'python')
  try {
    await extractTar(archivePath, runtimeDir(), { onLog, signal, cleanupDir: unpacked })
  } catch (error) {
    await rm(unpacked, { recursive: true, force: true })
    throw error
  }
  await rm(archivePath, { force: true })
}

/** A fresh environment of an engine's own: what others install can't break it. */
export async function makeEnvironment(folder: string, steps: InstallSteps): Promise<void> {
  const python = await ensureManagedPython(steps)
  steps.onProgress?.({ phase: 'environment', label: `Python ${readManifest().pythonVersion}` })
  await rm(folder, { recursive: true, force: true })
  await tool(python, ['-m', 'venv', folder], steps)
}

export async function installTier(python: string, tier: PipTier, cache: string, steps: InstallSteps) {
  const { packages, platformPackages, extraPackages, noDepsPackages } = tier
  const indexUrl = tier.platformIndexUrl?.[process.platform] ?? tier.indexUrl
  const own = platformPackages?.[process.platform === 'win32' ? 'win32' : 'default'] ?? []
  const install = ['-m', 'pip', 'install', '--disable-pip-version-check', '--cache-dir', join(cache, 'pip')]
  const index = indexUrl ? ['--index-url', process.env.ZQ_TORCH_INDEX || indexUrl] : []
  await tool(python, [...install, ...index, ...packages, ...own], steps)
  if (extraPackages) await tool(python, [...install, ...extraPackages], steps)
  if (noDepsPackages) await tool(python, [...install, '--no-deps', ...noDepsPackages], steps)
}
