import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { enginesFolder } from '@/host/analysis'
import { userDataDir } from '@/host/engines/voices'
import { ensureFolder } from '@/host/ground'

/** The folder with the engine's package and its list of what it needs. */
export const engineParent = () => process.env.ZQ_LIPSYNC_ENGINE_DIR || enginesFolder()
export const engineDir = () => join(engineParent(), 'lipsync_engine')
export const manifestFile = () => join(engineParent(), 'lipsync.json')

export const homeDir = () => process.env.ZQ_LIPSYNC_HOME || join(userDataDir(), 'lipsync')
export const modelsDir = () => join(homeDir(), 'models')
export const outDir = () => join(homeDir(), 'out')

/** Shared with the analysis engine, which has loaded most of the same packages already. */
export function pipCacheParent(): string {
  const shared = join(userDataDir(), 'vdm2/cache')
  return existsSync(join(shared, 'pip')) ? shared : join(homeDir(), 'cache')
}

export async function ensureDirs() {
  for (const folder of [homeDir(), modelsDir(), outDir()]) await ensureFolder(folder)
}
