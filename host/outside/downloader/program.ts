import { existsSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type InstallSteps, installTier, makeEnvironment, type PipTier } from '@/host/analysis'
import { createSerialQueue, messageOf, pythonIn } from '@/host/ground'
import { runProgram } from '@/host/ground/process'
import { systemFolder } from '@/host/paths'

/** What is started, and with which first arguments. */
export interface Program {
  command: string
  args: string[]
}

const tier = (...packages: string[]): PipTier => ({
  label: 'yt-dlp',
  packages: ['--upgrade', ...packages],
  approxBytes: 30_000_000,
})
const DOWNLOADER = tier('yt-dlp')
/** What some sites need besides; the others work without. */
const EXTRAS = tier('yt-dlp[default]')

const home = () => join(systemFolder('userData'), 'link-downloader')
const venv = () => join(home(), 'venv')
const python = () => pythonIn(venv())
const stamp = () => join(venv(), 'installed')

/** Sites hide their files behind scripts, which this process's own program can run. */
const managed = (): Program => ({
  command: python(),
  args: ['-m', 'yt_dlp', '--js-runtimes', `node:${process.execPath}`],
})

const chosen = () => process.env.ZQ_LINK_DOWNLOADER?.trim()

/** The program that is here already: that of the setting, then our own, then the system's. */
export async function findProgram(): Promise<Program | null> {
  const own = chosen()
  if (own) return { command: own, args: [] }
  if (existsSync(stamp())) return managed()
  const { code } = await runProgram('yt-dlp', ['--version'], { timeoutMs: 20_000 })
  return code === 0 ? { command: 'yt-dlp', args: [] } : null
}

/** Sites change often, and only the newest version keeps up; a program that the user chose is never replaced. */
export const canRenew = () => !chosen()

const installs = createSerialQueue()

/** Installs our own program, or its newest version over it. */
export const renewProgram = (steps: InstallSteps): Promise<Program> =>
  installs.enqueue(async () => {
    const cache = join(home(), 'cache')
    if (!existsSync(python())) await makeEnvironment(venv(), steps)
    await installTier(python(), DOWNLOADER, cache, steps)
    await installTier(python(), EXTRAS, cache, steps).catch((error) => {
      steps.signal?.throwIfAborted()
      console.warn('[link] without the extras of the downloader:', messageOf(error))
    })
    await writeFile(stamp(), new Date().toISOString())
    return managed()
  }, steps.signal)
