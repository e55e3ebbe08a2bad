/*
 * Builds a Python environment below a home folder and notes in install.json which package tiers it
 * holds. `installed` answers from that stamp, and `install` starts from the same answer and
 * extends it. No state is kept in memory, so each call reads the disk anew.
 */
import { join } from 'node:path'
import { pathExists, pythonIn, readJsonFile, writeJsonFile } from '@/host/ground'
import { type InstallSteps, installTier, makeEnvironment } from './environment'
import type { PipTier } from './manifest'

/** Another engine's packages, in an environment of its own; what another version installed can no longer be used. */
export function ownEnvironment(home: () => string, version: string) {
  const folder = () => join(home(), 'venv')
  const python = () => pythonIn(folder())
  const stamp = () => join(home(), 'install.json')

  async function installed(): Promise<string[]> {
    const found = await readJsonFile<{ version: string; tiers: string[] }>(stamp()).catch(() => null)
    // A stamp of another version, or one whose interpreter is gone, counts as nothing installed,
    // and `install` then makes the environment again.
    const isThere = found?.version === version && Array.isArray(found.tiers) && (await pathExists(python()))
    return isThere ? found.tiers : []
  }

  async function install(
    tiers: Record<string, PipTier>,
    missing: readonly string[],
    { cache, ...steps }: InstallSteps & { cache: string },
  ) {
    const there = await installed()
    if (there.length === 0) await makeEnvironment(folder(), steps)
    for (const [index, name] of missing.entries()) {
      const tier = tiers[name]!
      steps.onProgress?.({ phase: 'pip', fraction: index / missing.length, label: tier.label })
      await installTier(python(), tier, cache, steps)
      there.push(name)
      // Written after each tier: when the third of three fails, the first two still count as
      // installed.
      await writeJsonFile(stamp(), { version, tiers: there })
    }
    return there
  }

  return { python, installed, install }
}
