import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { AnalysisRuntime } from '@/common/analysis'
import { pathExists } from '@/host/ground'
import { type DownloadProgress, extractTarGz, fetchArtifact, requireFreeDisk } from '@/host/ground/download'
import { failureOf, type RunOptions, runProgram } from '@/host/ground/process'
import { findInterpreter, lackOf, managedVenvPython } from './interpreter'
import { readManifest, runtimeArchive, tiersToInstall } from './manifest'
import { cacheDir, ensureDirs, homeDir, managedPython, runtimeDir, venvDir } from './paths'
import { readStamp, writeStamp } from './stamp'

export interface InstallProgress extends Partial<Omit<DownloadProgress, 'phase'>> {
  phase: string
  label?: string
}

export interface InstallOptions {
  tiers?: readonly string[]
  signal?: AbortSignal
  onProgress?: (progress: InstallProgress) => void
  onLog?: (text: string) => void
}

/** The size of an interpreter's archive where its entry names none. */
const ARCHIVE_BYTES = 50_000_000

/** What runs the engine; the managed environment unless another interpreter was found or chosen. */
export const venvPython = async () => (await readStamp())?.interpreter ?? managedVenvPython()

export const installedTiers = async (): Promise<string[]> => (await readStamp())?.tiers ?? []

/** Bytes that an install of these tiers would bring. */
export async function installBytes(tiers: readonly string[] = ['core']): Promise<number> {
  const { pipTiers } = readManifest()
  const missing = tiersToInstall(tiers, await installedTiers())
  const packages = missing.reduce((sum, name) => sum + pipTiers[name]!.approxBytes, 0)
  const hasPython = missing.length === 0 || (await pathExists(managedPython()))
  return packages + (hasPython ? 0 : (runtimeArchive()?.bytes ?? ARCHIVE_BYTES))
}

export async function status(): Promise<AnalysisRuntime> {
  const stamp = await readStamp()
  const isInstalled = Boolean(stamp?.tiers.length)
  const interpreter = isInstalled ? await venvPython() : await findInterpreter()
  return {
    installed: isInstalled,
    isReady: interpreter !== null,
    tiers: stamp?.tiers ?? [],
    interpreter,
    installable: runtimeArchive() !== undefined,
    downloadBytes: interpreter ? 0 : await installBytes(),
  }
}

/** Makes the engine ready to run: on an interpreter that is here already, else on one of its own. */
export async function ensureRuntime({ tiers = ['core'], ...options }: InstallOptions = {}) {
  await ensureDirs()
  const stamp = await readStamp()
  // Packages of a system come and go without us.
  if (stamp?.interpreter && (await lackOf(stamp.interpreter)) === null) return { ...stamp, installed: [] }
  const interpreter = await findInterpreter()
  if (interpreter) {
    await writeStamp({ tiers: ['core'], interpreter })
    return { tiers: ['core'], interpreter, installed: [] }
  }
  const have = stamp && !stamp.interpreter && (await pathExists(managedVenvPython())) ? stamp.tiers : []
  const missing = tiersToInstall(tiers, have)
  if (missing.length > 0) await install(missing, have, options)
  return { tiers: [...have, ...missing], interpreter: managedVenvPython(), installed: missing }
}

async function install(missing: readonly string[], have: string[], options: InstallOptions) {
  const { signal, onProgress, onLog } = options
  const { pipTiers } = readManifest()
  const sum = missing.reduce((bytes, name) => bytes + pipTiers[name]!.approxBytes, 0)
  // Now, and not after an hour of loading.
  await requireFreeDisk(homeDir(), 'the analysis engine', sum + (have.length > 0 ? 0 : ARCHIVE_BYTES * 5))
  if (have.length === 0) await buildEnvironment(options)

  const tell = (phase: string, fraction: number, label?: string) => onProgress?.({ phase, fraction, label })
  const pip = (...args: string[]) =>
    tool(managedVenvPython(), ['-m', 'pip', ...args], { signal, onError: onLog, graceMs: 2000 })
  const installed = [...have]
  for (const [index, name] of missing.entries()) {
    const { label, packages, platformPackages, extraPackages, indexUrl } = pipTiers[name]!
    tell('packages', index / missing.length, label)
    const own = platformPackages?.[process.platform === 'win32' ? 'win32' : 'default'] ?? []
    const cache = ['--disable-pip-version-check', '--cache-dir', join(cacheDir(), 'pip')]
    const index_ = indexUrl ? ['--index-url', process.env.ZQ_VDM2_TORCH_INDEX || indexUrl] : []
    await pip('install', ...cache, ...index_, ...packages, ...own)
    if (extraPackages) await pip('install', ...cache, ...extraPackages)
    installed.push(name)
    await writeStamp({ tiers: installed })
  }
  const frozen = await pip('freeze')
  await writeFile(join(homeDir(), 'requirements-installed.txt'), frozen)
  tell('done', 1)
}

async function buildEnvironment({ signal, onProgress, onLog }: InstallOptions) {
  const archive = runtimeArchive()
  if (!archive) throw new Error(`There is no interpreter for ${process.platform}-${process.arch}`)
  const label = `Python ${readManifest().pythonVersion}`
  if (!(await pathExists(managedPython()))) {
    const archivePath = join(cacheDir(), 'python.tar.gz')
    const onDownload = (progress: DownloadProgress) => onProgress?.({ ...progress, label })
    await fetchArtifact({ ...archive, destPath: archivePath, onProgress: onDownload, signal })
    onProgress?.({ phase: 'extract', label })
    // A tree that was left half unpacked must not pass for a whole one.
    const unpacked = join(runtimeDir(), 'python')
    try {
      await extractTarGz(archivePath, runtimeDir(), { onLog, signal, cleanupDir: unpacked })
    } catch (error) {
      await rm(unpacked, { recursive: true, force: true })
      throw error
    }
    await rm(archivePath, { force: true })
  }
  onProgress?.({ phase: 'environment', label })
  await rm(venvDir(), { recursive: true, force: true })
  await tool(managedPython(), ['-m', 'venv', venvDir()], { signal, onError: onLog })
}

/** Runs a step of the install; fails with what it said. */
async function tool(program: string, args: string[], options: RunOptions): Promise<Buffer> {
  const result = await runProgram(program, args, options)
  options.signal?.throwIfAborted()
  const failure = failureOf(args.slice(0, 3).join(' '), result)
  if (failure) throw new Error(failure)
  return result.stdout
}

/** Deletes the managed runtime; an interpreter of the system is only forgotten. */
export async function purge() {
  await rm(runtimeDir(), { recursive: true, force: true })
  await writeStamp({ tiers: [] })
  return { purged: true }
}
