import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { enginesFolder } from '@/host/analysis'
import { userDataDir } from '@/host/engines/voices'
import { ensureFolder, pythonIn } from '@/host/ground'

/** Raised when an install of before can no longer be used. */
export const LIPSYNC_VERSION = '0.1.0'

/** The folder with the engine's package and its list of what it needs. */
export const engineParent = () => process.env.ZQ_LIPSYNC_ENGINE_DIR || enginesFolder()
export const engineDir = () => join(engineParent(), 'lipsync_engine')
export const manifestFile = () => join(engineParent(), 'lipsync.json')

export const homeDir = () => process.env.ZQ_LIPSYNC_HOME || join(userDataDir(), 'lipsync')
export const venvDir = () => join(homeDir(), 'venv')
export const venvPython = () => pythonIn(venvDir())
export const modelsDir = () => join(homeDir(), 'models')
export const outDir = () => join(homeDir(), 'out')
export const stampFile = () => join(homeDir(), 'install.json')

/** Shared with the analysis engine, which has loaded most of the same packages already. */
export function pipCacheParent(): string {
  const shared = join(userDataDir(), 'vdm2/cache')
  return existsSync(join(shared, 'pip')) ? shared : join(homeDir(), 'cache')
}

export async function ensureDirs() {
  for (const folder of [homeDir(), modelsDir(), outDir()]) await ensureFolder(folder)
}
