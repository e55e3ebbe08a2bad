import { spawn } from 'node:child_process'
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout } from 'node:timers/promises'
import { attempt } from '@/common/basics'
import { findBrowser } from '@/platform/programs/find.mjs'
import { DevTools } from './devtools'
import { frameTheme } from './frameTheme'
import { localeFor, profilePlace } from './place'
import { quietProfile } from './profile'
import { startSwitches } from './switches'
import type { ShellOptions } from './types'

/** It writes down what the pages remembered in their last seconds, which a busy computer takes its time for. */
const ENDS_WITHIN = 30_000

/** Of what it said before it gave up. */
const LAST_WORDS = 2000

export async function launchChromium(wish: ShellOptions, firstPage: string, hostRule: string) {
  const program = wish.program ?? findBrowser()
  if (!program)
    throw new Error('Chromium fehlt. Installiere Chromium oder Google Chrome und starte Zerquill neu.')
  const options = { ...wish, profileDir: await profilePlace(program, wish.profileDir) }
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
    stdio: ['ignore', 'ignore', options.env?.ZRQ_BROWSER_LOG ? 'inherit' : 'pipe', 'pipe', 'pipe'],
    env: {
      ...process.env,
      ...localeFor(process.env),
      ...theme,
      LANGUAGE: 'de',
      ...(options.crashDumpsDir ? { BREAKPAD_DUMP_LOCATION: options.crashDumpsDir } : {}),
      ...options.env,
    },
  })
  let words = ''
  child.stderr?.setEncoding('utf8').on('data', (text: string) => {
    words = (words + text).slice(-LAST_WORDS)
  })
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()))
  const failed = new Promise<never>((_, reject) => child.once('error', reject))
  const group = process.platform === 'win32' ? child.pid : child.pid && -child.pid
  // It may just have ended.
  const kill = () => void attempt(() => group && process.kill(group, 'SIGKILL'))
  const stopListeners: (() => void)[] = []
  const devTools = new DevTools(child.stdio[3] as Writable, child.stdio[4] as Readable, () => {
    for (const listener of stopListeners) listener()
  })
  const version = await Promise.race([devTools.browser.send('Browser.getVersion'), failed]).catch(
    async (error) => {
      const endedItself = await Promise.race([ended.then(() => true), setTimeout(1000, false)])
      // One that never answered may still write into its profile.
      kill()
      if (child.pid) await ended
      if (!endedItself || !child.pid) throw error
      throw new Error(`${program} öffnet kein Fenster. Seine Meldung: ${words.trim() || 'keine'}`)
    },
  )

  return {
    browser: devTools.browser,
    version: version.product,
    session: (id: string) => devTools.session(id),
    onStopped: (listener: () => void) => void stopListeners.push(listener),
    async stop() {
      void devTools.browser.trySend('Browser.close')
      const tooLong = globalThis.setTimeout(kill, ENDS_WITHIN)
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
