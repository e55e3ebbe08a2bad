import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { safeId } from '@/common/analysis'
import { ensureFolder } from '@/host/ground'
import { systemFolder } from '@/host/paths'

/** Raised when an install of before can no longer be used. */
export const VDM2_VERSION = '0.1.0'
/** The sources of all engines: beside the built application, or in the folder it was built from. */
export function enginesFolder(from = import.meta.dirname): string {
  const here = join(from, 'engines')
  if (existsSync(join(here, 'vdm2.json'))) return here
  const above = dirname(from)
  if (above === from) throw new Error('The folder of the engines is missing')
  return enginesFolder(above)
}

export const engineDir = () => join(enginesFolder(), 'vdm2_engine')
export const homeDir = () => join(systemFolder('userData'), 'vdm2')
export const runtimeDir = () => join(homeDir(), 'runtime')
export const modelsDir = () => join(homeDir(), 'models')
export const logsDir = () => join(homeDir(), 'logs')
export const cacheDir = () => join(homeDir(), 'cache')
export const stampFile = () => join(homeDir(), 'install.json')
export const venvDir = () => join(runtimeDir(), 'venv')

/** Shared with the other engines, which build their own environments on it. */
export const managedPython = () =>
  join(runtimeDir(), 'python', ...(process.platform === 'win32' ? ['python.exe'] : ['bin', 'python3']))

export const outputDir = (projectPath?: string | null, mediaId?: string | null) =>
  join(projectPath || homeDir(), 'analysis', safeId(mediaId))

export async function ensureDirs() {
  for (const folder of [homeDir(), runtimeDir(), modelsDir(), logsDir(), cacheDir()])
    await ensureFolder(folder).catch(() => {})
}
