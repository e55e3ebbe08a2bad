/*
 * Looks for a newer release at intervals, downloads it while the application runs and hands it
 * over for installation at quit. A check reads the feed, compares versions, has the release
 * unpacked and notes it in a variable of this module, which the quit step reads. Errors during a
 * check are logged, so the next interval tries again.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isJobRunner } from '@/host/environment'
import { messageOf, pathExists } from '@/host/ground'
import { notifyPages } from '@/host/handlers'
import { systemFolder } from '@/host/paths'
import { APP_VERSION } from '@/host/system'
import { isNewer, readFeed, yamlValue } from './feed'
import { installed, replaceable } from './place'
import { prepare } from './prepare'
import { swapAfterExit } from './swap'

/**
 * The first look comes 15 seconds after the start, the later ones an hour apart.
 */
const FIRST_AFTER_MS = 15_000
const EVERY_MS = 3_600_000

interface Surroundings {
  hasWindow(): boolean
  quit(): unknown
}

let waiting: { version: string; newApp: string; reopen: boolean } | null = null
let isChecking = false

const log = (...words: string[]) => console.log('[AutoUpdate]', ...words)

async function check(feedUrl: string, { hasWindow, quit }: Surroundings) {
  // A download may outlast the interval; a second check would then work in the same folder.
  if (isChecking) return
  isChecking = true
  try {
    const { app, feedFile } = installed()
    if (!(await replaceable(app))) {
      const advice = process.platform === 'darwin' ? '; move the app to the Applications folder' : ''
      return log(`this copy cannot be replaced${advice}`)
    }
    const release = await readFeed(feedUrl, feedFile)
    const { version } = release
    // With 1.2.0 running and 1.3.0 waiting, a feed that still names 1.3.0 ends here, while 1.4.0
    // is fetched and takes its place.
    if (!isNewer(version, waiting?.version ?? APP_VERSION)) return log('up to date')
    log('new version', version, '- downloading')
    const newApp = await prepare(release, join(systemFolder('userData'), 'update'))
    waiting = { version, newApp, reopen: false }
    log('downloaded', version, '- installs when the app closes')
    notifyPages('update:ready', { version })
    if (hasWindow()) return
    // Must be set before quitting, since installWaitingUpdate reads it on the way out.
    waiting.reopen = true
    quit()
  } catch (error) {
    log('check failed:', messageOf(error))
  } finally {
    isChecking = false
  }
}

/** Looks for new versions of a packaged application; a copy that runs from its sources never does. */
export async function startAutoUpdate(surroundings: Surroundings) {
  const { config } = installed()
  if (isJobRunner() || !(await pathExists(config))) return
  try {
    // Slashes at the end go because readFeed puts its own before the file name.
    const feedUrl = yamlValue(await readFile(config, 'utf8'), 'url')?.replace(/\/+$/, '')
    if (!feedUrl) throw new Error('app-update.yml names no address')
    const look = () => void check(feedUrl, surroundings)
    // Without unref the timers would keep a process alive that is otherwise done.
    setTimeout(look, FIRST_AFTER_MS).unref()
    setInterval(look, EVERY_MS).unref()
  } catch (error) {
    log('updates are off:', messageOf(error))
  }
}

/** At quit: the new version takes its place once this process has ended. */
export function installWaitingUpdate() {
  const { app, open } = installed()
  if (!waiting || !app) return
  const { newApp, reopen } = waiting
  // The helper process waits for this pid to end before it moves a folder.
  swapAfterExit({ pid: process.pid, newApp, app, reopen: reopen ? open : null })
}
