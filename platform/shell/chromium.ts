import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { DevTools } from './devtools'
import { frameTheme } from './frameTheme'
import { quietProfile } from './profile'
import { startSwitches } from './switches'
import type { ShellOptions } from './types'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']
/** It writes down what the pages remembered in their last seconds, which a busy computer takes its time for. */
const ENDS_WITHIN = 30_000

function findChromium(): string | null {
  if (process.env.ZRQ_CHROMIUM) return process.env.ZRQ_CHROMIUM
  const folders = (process.env.PATH ?? '').split(delimiter)
  for (const name of NAMES) {
    for (const folder of folders) if (existsSync(join(folder, name))) return join(folder, name)
  }
  return null
}

/** Starts the browser on its first page and connects to it. */
export async function launchChromium(options: ShellOptions, firstPage: string, hostRule: string) {
  const program = findChromium()
  if (!program) throw new Error('Chromium was not found on the search path')
  await mkdir(options.profileDir, { recursive: true })
  // The application runs once for this profile, so a lock in it was left by a crash.
  for (const name of ['SingletonLock', 'SingletonCookie', 'SingletonSocket']) {
    await rm(join(options.profileDir, name), { force: true })
  }
  await quietProfile(options.profileDir)
  const theme = await frameTheme(options.profileDir)
  if (options.crashDumpsDir) await mkdir(options.crashDumpsDir, { recursive: true })

  const child = spawn(program, startSwitches(options, firstPage, hostRule), {
    // Its own group, so that Ctrl+C in a terminal reaches the host alone, which then ends it in order.
    detached: process.platform !== 'win32',
    stdio: ['ignore', 'ignore', options.env?.ZRQ_BROWSER_LOG ? 'inherit' : 'ignore', 'pipe', 'pipe'],
    env: {
      ...process.env,
      ...theme,
      LANGUAGE: 'de',
      ...(options.crashDumpsDir ? { BREAKPAD_DUMP_LOCATION: options.crashDumpsDir } : {}),
      ...options.env,
    },
  })
  const failed = new Promise<never>((_, reject) => child.once('error', reject))
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()))
  const kill = () => {
    try {
      if (child.pid) process.kill(process.platform === 'win32' ? child.pid : -child.pid, 'SIGKILL')
    } catch {
      // has just ended
    }
  }
  const stopListeners: (() => void)[] = []
  const devTools = new DevTools(child.stdio[3] as Writable, child.stdio[4] as Readable, () => {
    for (const listener of stopListeners) listener()
  })
  const version = await Promise.race([devTools.browser.send('Browser.getVersion'), failed]).catch(
    async (error) => {
      // One that never answered may still write into its profile.
      kill()
      if (child.pid) await ended
      throw error
    },
  )

  return {
    browser: devTools.browser,
    version: version.product,
    session: (id: string) => devTools.session(id),
    onStopped: (listener: () => void) => void stopListeners.push(listener),
    async stop() {
      void devTools.browser.trySend('Browser.close')
      const tooLong = setTimeout(kill, ENDS_WITHIN)
      await ended
      clearTimeout(tooLong)
    },
    /** For browsers whose profile nobody needs again. */
    async kill() {
      kill()
      await ended
    },
  }
}
