import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { AnalysisRuntime } from '@/common/analysis'
import { pathExists } from '@/host/ground'
import { requireFreeDisk } from '@/host/ground/download'
import {
  ARCHIVE_BYTES,
  type InstallSteps,
  installTier,
  makeEnvironment,
  tool,
  UNPACKED_BYTES,
} from './environment'
import { canHearSpeech, findInterpreter, lackOf, managedVenvPython } from './interpreter'
import { readManifest, runtimeArchive, tiersToInstall } from './manifest'
import { cacheDir, ensureDirs, homeDir, managedPython, runtimeDir, venvDir } from './paths'
import { readStamp, writeStamp } from './stamp'

const SPEECH_TIER = 'audio'

export interface InstallOptions extends InstallSteps {
  tiers?: readonly string[]
}

/** What runs the engine; the managed environment unless another interpreter was found or chosen. */
export const venvPython = async () => (await readStamp())?.interpreter ?? managedVenvPython()

export const installedTiers = async (): Promise<string[]> => (await readStamp())?.tiers ?? []

/** Tiers of the engine's own environment: into that of an interpreter which was here before nothing is installed. */
async function ownTiers(): Promise<string[]> {
  const stamp = await readStamp()
  return stamp && !stamp.interpreter && (await pathExists(managedVenvPython())) ? stamp.tiers : []
}

export async function installBytes(tiers: readonly string[] = ['core']): Promise<number> {
  const { pipTiers } = readManifest()
  const missing = tiersToInstall(tiers, await ownTiers())
  const packages = missing.reduce((sum, name) => sum + pipTiers[name]!.approxBytes, 0)
  const hasPython = missing.length === 0 || (await pathExists(managedPython()))
  return packages + (hasPython ? 0 : (runtimeArchive()?.bytes ?? ARCHIVE_BYTES))
}

export async function status(): Promise<AnalysisRuntime> {
  const stamp = await readStamp()
  const isGone = stamp?.interpreter !== undefined && (await lackOf(stamp.interpreter)) !== null
  const isInstalled = Boolean(stamp?.tiers.length) && !isGone
  const interpreter = isInstalled ? await venvPython() : await findInterpreter()
  const installable = runtimeArchive() !== undefined
  const downloadBytes = interpreter ? 0 : await installBytes()
  const hearsSpeech = interpreter !== null && (await canHearSpeech(interpreter))
  return {
    installed: isInstalled,
    isReady: interpreter !== null,
    tiers: stamp?.tiers ?? [],
    interpreter,
    installable,
    downloadBytes,
    hearsSpeech,
    speechBytes:
      installable && !hearsSpeech ? (await installBytes(['core', SPEECH_TIER])) - downloadBytes : 0,
  }
}

/**
 * Makes the engine ready to run: on an interpreter that is here already, else on one of its own, which whatever it
 * needs besides is installed for.
 */
export async function ensureRuntime({ tiers = ['core'], ...options }: InstallOptions = {}) {
  await ensureDirs()
  const have = await ownTiers()
  if (tiersToInstall([...tiers, ...have], ['core']).length === 0) {
    const stamp = await readStamp()
    // Packages of a system come and go without us.
    if (stamp?.interpreter && (await lackOf(stamp.interpreter)) === null) return { ...stamp, installed: [] }
    const interpreter = await findInterpreter()
    if (interpreter) {
      await writeStamp({ tiers: ['core'], interpreter })
      return { tiers: ['core'], interpreter, installed: [] }
    }
  }
  const missing = tiersToInstall(['core', ...tiers], have)
  if (missing.length > 0) await install(missing, have, options)
  return { tiers: [...have, ...missing], interpreter: managedVenvPython(), installed: missing }
}

async function install(missing: readonly string[], have: string[], steps: InstallSteps) {
  const { pipTiers } = readManifest()
  const sum = missing.reduce((bytes, name) => bytes + pipTiers[name]!.approxBytes, 0)
  // Now, and not after an hour of loading.
  await requireFreeDisk(homeDir(), 'the analysis engine', sum + (have.length > 0 ? 0 : UNPACKED_BYTES))
  if (have.length === 0) await makeEnvironment(venvDir(), steps)

  const installed = [...have]
  for (const [index, name] of missing.entries()) {
    const tier = pipTiers[name]!
    steps.onProgress?.({ phase: 'packages', fraction: index / missing.length, label: tier.label })
    await installTier(managedVenvPython(), tier, cacheDir(), steps)
    installed.push(name)
    await writeStamp({ tiers: installed })
  }
  const frozen = await tool(managedVenvPython(), ['-m', 'pip', 'freeze'], steps)
  await writeFile(join(homeDir(), 'requirements-installed.txt'), frozen)
  steps.onProgress?.({ phase: 'done', fraction: 1 })
}

/** Deletes the managed runtime; an interpreter of the system is only forgotten. */
export async function purge() {
  await rm(runtimeDir(), { recursive: true, force: true })
  await writeStamp({ tiers: [] })
  return { purged: true }
}
