import { setDefaultResultOrder } from 'node:dns'
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { mayFail } from '@/common/basics'

/** The folder of this build; the host's own script lies one level below it. */
export const BUILD_DIR = resolve(import.meta.dirname, '..')

/** Settles what the environment says; to be called before anything reads it. */
export function readEnvironment() {
  mayFail('[Main] .env could not be read:', () => {
    // What is set already goes first.
    const file = resolve('.env')
    if (existsSync(file)) process.loadEnvFile(file)
  })
  // Many home networks have no working IPv6 route, and a connection over it hangs until its time-out.
  setDefaultResultOrder('ipv4first')
  if (isJobRunner() && process.env.ZQ_JOB_RUNNER_DATA) {
    process.env.ZRQ_USER_DATA = process.env.ZQ_JOB_RUNNER_DATA
  }
}

/** A hidden second copy that carries out whole runs for other devices. */
export const isJobRunner = () => process.env.ZQ_JOB_RUNNER === '1'

/** The job runner keeps pages of its own: a rebuild in the middle of a run must not break it. */
export const pagesDir = () => (isJobRunner() && process.env.ZQ_JOB_RUNNER_PAGES) || join(BUILD_DIR, 'pages')

const isWithoutDisplay = () =>
  process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY

export function isHeadless(): boolean {
  if (process.env.ZRQ_HEADLESS === '1' || isJobRunner()) return true
  if (isWithoutDisplay())
    console.warn('[Main] There is no display: the application runs without a visible window.')
  return isWithoutDisplay()
}
