import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { BUILD_DIR } from '@/host/environment'
import { pythonIn } from '@/host/ground'

/** What is shipped beside the built application. */
export const shipped = (...path: string[]) => join(BUILD_DIR, 'resources', ...path)

const isWindows = process.platform === 'win32'

/** The first folder that applies: the one of the environment, the shipped one, the one of the sources. */
export function programFolder(variable: string, name: string): string {
  const given = process.env[variable]?.trim()
  if (given) return given
  const installed = shipped(name, 'app')
  return existsSync(installed) ? installed : join(BUILD_DIR, '..', name)
}

/** The interpreter for a program: a given one, a shipped one, the program's own, else the system's. */
export function interpreterFor(root: string, variable: string, runtimes: readonly string[]): string {
  const given = process.env[variable]?.trim()
  if (given) return given
  const places = [
    ...runtimes.map((name) => shipped(name, 'runtime', ...(isWindows ? ['python.exe'] : ['bin', 'python3']))),
    pythonIn(join(root, '.venv')),
  ]
  return places.find(existsSync) ?? (isWindows ? 'python.exe' : 'python3')
}

/** The environment of a Python program that the host watches. */
export const pythonEnvironment = (...folders: string[]): NodeJS.ProcessEnv => ({
  ...process.env,
  PYTHONUNBUFFERED: '1',
  // Files written inside a signed application would break its signature.
  ...(process.platform === 'darwin' && { PYTHONDONTWRITEBYTECODE: '1' }),
  PYTHONPATH: folders.join(delimiter),
})
