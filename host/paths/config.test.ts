/*
 * Checks that settings and the list of chosen files survive a moment in which they can't be read,
 * and that damaged settings are set aside. All tests share one temporary user-data folder, and the
 * list also lives in module memory, so its test relies on being the first to use it.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { allowChosen, chosenAround } from './chosen'
import { loadConfig, saveConfig } from './config'

const userData = mkdtempSync(join(tmpdir(), 'zq-config-'))
beforeAll(() => void vi.stubEnv('ZRQ_USER_DATA', userData))
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(userData, { recursive: true })
})

/** A link to itself is there, but can't be read. */
function unreadable(name: string) {
  // The returned function removes the link before writing, since a write would follow it and fail
  // too.
  const path = join(userData, name)
  symlinkSync(name, path)
  return (text: string) => {
    rmSync(path)
    writeFileSync(path, text)
  }
}

test('settings that can not be read for a moment are not written over', () => {
  const isBack = unreadable('config.json')
  expect(saveConfig({ clock: 1 })).toBe(false)
  isBack('{"projectsBasePath":"/srv/films"}')
  expect(saveConfig({ clock: 2 })).toBe(true)
  // `clock: 1` left no trace, and the folder from the file was merged with the second change.
  expect(loadConfig()).toEqual({ projectsBasePath: '/srv/films', clock: 2 })
})

test('damaged settings are kept beside the new ones', () => {
  writeFileSync(join(userData, 'config.json'), '{"projectsBasePath":"/srv')
  expect(saveConfig({ clock: 3 })).toBe(true)
  const aside = readdirSync(userData).find((name) => name.startsWith('config.json.damaged-'))!
  expect(readFileSync(join(userData, aside), 'utf8')).toBe('{"projectsBasePath":"/srv')
})

test('files that were chosen stay allowed when their list could not be read for a moment', () => {
  const isBack = unreadable('chosen-files.json')
  allowChosen(['/srv/new.mp4'])
  expect(chosenAround('/srv/new.mp4')).toBe('/srv/new.mp4')
  isBack('["/srv/old.mp4"]')
  // This call reads the list again, puts its entries before the remembered "/srv/new.mp4" and only
  // then writes, hence the order below.
  allowChosen(['/srv/newer.mp4'])
  expect(chosenAround('/srv/old.mp4')).toBe('/srv/old.mp4')
  expect(JSON.parse(readFileSync(join(userData, 'chosen-files.json'), 'utf8'))).toEqual([
    '/srv/old.mp4',
    '/srv/new.mp4',
    '/srv/newer.mp4',
  ])
})
