/*
 * Starts browsers through launchChromium and asks profilePlace for folders, each test with a fresh
 * home folder. Small bash scripts pose as browsers: they check arguments or environment and hand
 * over to the real browser, or fail on purpose. HOME and PATH are stubbed for this, and the stubs
 * are undone before the folder is removed.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { findBrowser } from '@/platform/programs/find.mjs'
import { launchChromium } from './chromium'
import { profilePlace } from './place'
import type { ShellOptions } from './types'

let home: string
/**
 * Looked up while the file loads, before a test changes PATH; a later search could find a script,
 * which would then start itself.
 */
const real = findBrowser()!

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'zq-browser-'))
  vi.stubEnv('HOME', home)
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true, force: true, maxRetries: 10 })
})

/** A browser of another system, first on the search path. */
function install(folder: string, script: string) {
  const bin = join(home, folder)
  mkdirSync(bin, { recursive: true })
  writeFileSync(join(bin, 'chromium'), `#!/bin/bash\n${script}\n`, { mode: 0o755 })
  vi.stubEnv('PATH', `${bin}:${process.env.PATH}`)
}

const options = () => ({ profileDir: join(home, '.config', 'Jürgen'), headless: true }) as ShellOptions

test('a browser that may not write into hidden folders gets its profile elsewhere', async () => {
  // Exits with 1 unless the profile folder lies below snap/chromium/common; exec then keeps the
  // pipes open for the real browser.
  install(
    'snap/bin',
    `case "$*" in *--user-data-dir=${'$'}{HOME}/snap/chromium/common/*) ;; *) echo refused >&2; exit 1 ;; esac
exec '${real}' "$@"`,
  )
  const browser = await launchChromium(options(), 'about:blank', '')
  expect(browser.version).toContain('Chrome/')
  await browser.kill()
})

test('what pages remember goes along to another browser, and back again', async () => {
  const wanted = join(home, '.config', 'browser')
  const programs = ['snap/bin', 'bin'].map((folder) => {
    install(folder, '')
    return join(home, folder, 'chromium')
  })
  // One run of a browser: returns the chats that earlier runs left and appends its own number to
  // them.
  const use = async (program: string, time: number) => {
    const profile = join(await profilePlace(program, wanted), 'Default')
    const chats = join(profile, 'chats')
    const known = existsSync(chats) ? readFileSync(chats, 'utf8') : ''
    mkdirSync(profile, { recursive: true })
    writeFileSync(chats, `${known}${time}`)
    writeFileSync(join(profile, 'Preferences'), '{}')
    // Set by hand, since runs this close together might not differ by the clock.
    utimesSync(join(profile, 'Preferences'), time, time)
    return known
  }
  const [inBox, free] = programs as [string, string]
  const seen: string[] = []
  // Runs 1 to 4 use inBox, free, free, inBox, and each must find the digits written before it:
  // none, 1, 12, 123.
  for (const [index, program] of [inBox, free, free, inBox].entries())
    seen.push(await use(program, index + 1))
  expect(seen).toEqual(['', '1', '12', '123'])

  // Earlier versions began anew in each browser.
  mkdirSync(wanted, { recursive: true })
  writeFileSync(join(wanted, 'months of chats'), '')
  // Run 5 must find 1234 in spite of the file just put into the wanted folder, and that file must
  // survive in exactly one folder.
  expect(await use(free, 5)).toBe('1234')
  const beside = readdirSync(join(home, '.config')).map((name) =>
    join(home, '.config', name, 'months of chats'),
  )
  expect(beside.filter(existsSync)).toHaveLength(1)
})

test('why a browser did not open a window is told in its own words', async () => {
  install('bin', 'echo "cannot open display" >&2; exit 1')
  await expect(launchChromium(options(), 'about:blank', '')).rejects.toThrow(
    /kein Fenster.*cannot open display/,
  )
})

test('a path with an umlaut is read right without a locale', async () => {
  for (const name of ['LC_ALL', 'LC_CTYPE', 'LANG']) vi.stubEnv(name, '')
  install('bin', `[ "$LC_ALL" = C.UTF-8 ] || exit 1\nexec '${real}' "$@"`)
  const browser = await launchChromium(options(), 'about:blank', '')
  await browser.kill()
})
