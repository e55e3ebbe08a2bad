/*
 * Keeps account of what the engine needs, as listed in its manifest, against what is on the disk.
 * `status` and `weightsState` only look, while `ensureRuntime` installs the package tiers that are
 * missing. Model files are not fetched here: `weightsToInstall` hands out the list, and the engine
 * is asked to load it. An interpreter set by the user replaces the managed environment throughout,
 * and its packages are taken as present.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { sum } from '@/common/basics'
import { type InstallSteps, ownEnvironment, type PipTier } from '@/host/analysis'
import { EngineError } from '@/host/engines/child'
import { pathExists } from '@/host/ground'
import { requireFreeDisk } from '@/host/ground/download'
import { engineDir, ensureDirs, homeDir, manifestFile, modelsDir, pipCacheParent } from './paths'

const environment = ownEnvironment(homeDir, '0.1.0')

interface Weight {
  id: string
  label: string
  url: string
  path: string
  bytes: number
  /** Null: a digest is needed and not known yet. */
  sha256?: string | null
  /**
   * Where the file ends up after conversion; if set, `weightsState` looks for this path instead of
   * `path`.
   */
  convertTo?: string
}

/**
 * Read anew at each call, so a change of the engine folder takes effect at once.
 */
const readManifest = async () =>
  JSON.parse(await readFile(manifestFile(), 'utf8')) as {
    pipTiers: Record<string, PipTier>
    weights: Weight[]
  }

/** An interpreter that has the engine's packages already, for those who keep their own. */
const ownPython = () => process.env.ZQ_LIPSYNC_PYTHON || ''

/**
 * Rejects when the manifest can't be read. Both sizes are totals of the whole list, whatever is
 * installed: tiers of 300 and 200 bytes give 500 even when one is there.
 */
export async function status() {
  const { pipTiers, weights } = await readManifest()
  const installed = await environment.installed()
  return {
    pythonPath: ownPython() || (installed.length ? environment.python() : ''),
    engineSourceOk: await pathExists(join(engineDir(), '__main__.py')),
    packagesReady: Boolean(ownPython()) || Object.keys(pipTiers).every((name) => installed.includes(name)),
    pipBytes: sum(Object.values(pipTiers).map(({ approxBytes }) => approxBytes)),
    weightBytes: sum(weights.map(({ bytes }) => bytes)),
  }
}

/** Whether the model files are there, without asking the engine. */
export async function weightsState() {
  const { weights } = await readManifest()
  const there = await Promise.all(
    weights.map(({ convertTo, path }) => pathExists(join(modelsDir(), convertTo ?? path))),
  )
  // `there` has the order of `weights`, so the index joins them: `[true, false]` leaves the id of
  // the second.
  const missingWeights = weights.filter((_, i) => !there[i]).map(({ id }) => id)
  return { weightsReady: missingWeights.length === 0, missingWeights }
}

/** What the engine loads. A model file that can run code is never taken unchecked. */
export async function weightsToInstall(): Promise<Weight[]> {
  const { weights } = await readManifest()
  // Only null stops the installation, and one such entry stops all of it; an entry without the
  // field declares no need for a digest.
  const unknown = weights.find(({ sha256 }) => sha256 === null)
  if (unknown) throw new EngineError(`Für „${unknown.label}“ ist keine Prüfsumme hinterlegt.`, 'ECHECKSUM')
  return weights
}

export async function ensureRuntime(steps: InstallSteps): Promise<{ tiers: string[]; dedupe: null }> {
  const { pipTiers } = await readManifest()
  const installed = await environment.installed()
  // Tiers are compared by name alone, and an interpreter of the user's own is never installed
  // into.
  const missing = ownPython() ? [] : Object.keys(pipTiers).filter((name) => !installed.includes(name))
  if (missing.length === 0) return { tiers: installed, dedupe: null }
  await ensureDirs()
  // Counts the missing tiers only, so adding a small one later does not demand room for all.
  const bytes = sum(missing.map((name) => pipTiers[name]!.approxBytes))
  await requireFreeDisk(homeDir(), 'the local lip sync', bytes)
  const tiers = await environment.install(pipTiers, missing, { ...steps, cache: pipCacheParent() })
  return { tiers, dedupe: null }
}
