// Read by the scripts that set everything up, before anything is built, and by the application itself.
import { accessSync, constants, readFileSync, realpathSync } from 'node:fs'
import { homedir } from 'node:os'
import { delimiter, join } from 'node:path'

const ENDINGS = process.platform === 'win32' ? ['.exe', '.cmd', ''] : ['']

const canRun = (path) => {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** The first of these programs on the search path; null when none is there. */
export function findProgram(...names) {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  for (const name of names)
    for (const folder of folders)
      for (const ending of ENDINGS)
        if (canRun(join(folder, name + ending))) return join(folder, name + ending)
  return null
}

/** Browsers that lie where no search path leads. */
const PLACES = {
  darwin: [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
  ].flatMap((path) => [path, join(homedir(), path)]),
  win32: ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].flatMap((name) =>
    process.env[name]
      ? ['Google\\Chrome\\Application\\chrome.exe', 'Chromium\\Application\\chrome.exe'].map((path) =>
          join(process.env[name], path),
        )
      : [],
  ),
}

const CHROMIUMS = ['chromium', 'chromium-browser']
const CHROMES = ['google-chrome', 'google-chrome-stable', 'chrome']

/** A browser in a box of its own, which may write into its own folder only. */
export function isSnap(program) {
  try {
    const path = realpathSync(program)
    if (/\/snap(\/|$)/.test(path) || /\/snap\/bin\//.test(program)) return true
    // Some systems put a small script in its place.
    return readFileSync(path).subarray(0, 4096).toString('latin1').includes('/snap/bin/')
  } catch {
    return false
  }
}

/** The same pages at a fifth of the processor time for its start, for nobody to see; null where there is none. */
export const findHeadlessBrowser = () =>
  process.env.ZRQ_CHROMIUM ? null : findProgram('chromium-headless-shell')

/** The browser that draws the windows; null when there is none. */
export function findBrowser() {
  if (process.env.ZRQ_CHROMIUM) return process.env.ZRQ_CHROMIUM
  const chromium = findProgram(...CHROMIUMS)
  // One without a box reaches the films and screens that we make for it.
  if (chromium && !isSnap(chromium)) return chromium
  return findProgram(...CHROMES) ?? chromium ?? PLACES[process.platform]?.find(canRun) ?? null
}
