import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { removeOldMedia } from './fixtures/keptMedia'

const root = resolve(import.meta.dirname, '..')
const BUILDS_KEPT = 24

/**
 * Builds the application for tests into a folder named after the content of its sources, so that
 * running tests keep their pages while someone else changes the code.
 */
export function builtApp(): string {
  const files = execFileSync(
    'git',
    [
      'ls-files',
      '-co',
      '--exclude-standard',
      '--',
      'common',
      'host',
      'platform',
      'ui',
      'making',
      'resources',
      'scripts',
      'tests/sheets',
      'package.json',
    ],
    {
      cwd: root,
      encoding: 'utf8',
      maxBuffer: 64 * 1024 * 1024,
    },
  )
    .split('\n')
    .filter((file) => file && !file.includes('.test.') && existsSync(join(root, file)))
  const hash = createHash('sha256')
  for (const file of files) hash.update(file).update(readFileSync(join(root, file)))

  const builds = join(root, '.cache', 'test-builds')
  const target = join(builds, hash.digest('hex').slice(0, 16))
  if (existsSync(target)) return target

  const unfinished = `${target}.${process.pid}`
  mkdirSync(builds, { recursive: true })
  execFileSync(process.execPath, ['scripts/build.mjs', unfinished, '--dev-pages'], {
    cwd: root,
    stdio: 'inherit',
  })
  try {
    renameSync(unfinished, target)
  } catch {
    rmSync(unfinished, { recursive: true, force: true }) // someone else has built the same
  }
  const older = readdirSync(builds)
    .map((name) => join(builds, name))
    .sort((a, b) => statSync(b).mtimeMs - statSync(a).mtimeMs)
  for (const old of older.slice(BUILDS_KEPT)) rmSync(old, { recursive: true, force: true })
  return target
}

/** Vitest calls this once before the whole-application tests. */
export default function setup() {
  removeOldMedia()
  process.env.ZRQ_TEST_BUILD = builtApp()
}
