/*
 * Clears a real temporary tree in which each folder has its own reason to stay or go, then checks
 * the count and what is left. The mocks lead both the user data and the projects into that tree.
 * The order counts: the listener is set up before the import is told, its mark must be on the disk
 * before the clearing starts, and the second clearing relies on what the first one left behind.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { tellHost } from '@/host/ground'
import { clearUnnamed, keepWhatProjectsPlay } from './unnamed'

const folder = mkdtempSync(join(tmpdir(), 'zq-unnamed-'))
const fromPc = join(folder, 'user-data', 'from-pc')
afterAll(() => rmSync(folder, { recursive: true, force: true }))

// The folder is read only when `systemFolder` is called, so it does not matter that vitest moves
// the mocks above the constants.
vi.mock('@/host/paths', async (original) => ({
  ...(await original<object>()),
  systemFolder: () => join(folder, 'user-data'),
}))
vi.mock('@/host/projects', () => ({ openRoot: async () => join(folder, 'projects') }))

const LONG_AGO = new Date('2020-01-01')

function write(path: string, text = '', time = LONG_AGO) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text)
  // Writing a file also renews the time of its folder, and the age of a copy is the latest time
  // found in either: both are set back, the folder last.
  for (const one of [path, dirname(path)]) utimesSync(one, time, time)
}

test('of what came from the PC only that goes which nothing names any more', async () => {
  // Only names of 12 to 64 characters may be cleared, so "chat" is filled up to
  // "chat000000000000".
  const named = (name: string) => name.padEnd(16, '0')
  const [inChat, inProject, inRun] = [named('chat'), named('project'), named('run')]
  const [played, fresh, unused] = [named('played'), named('new'), named('unused')]
  const names = [inChat, inProject, inRun, played, fresh, unused]
  const film = (name: string) => join(fromPc, 'films', name, 'Film.mp4')
  for (const name of names) write(film(name), 'film', name === fresh ? new Date() : LONG_AGO)
  write(join(fromPc, 'deadbeefdeadbeef', 'voice.wav'))
  write(
    join(folder, 'projects', 'Meer', 'timeline', 'timeline_v1.json'),
    JSON.stringify({ path: film(inProject) }),
  )
  write(join(folder, 'user-data', 'pro-runs', 'a.json'), JSON.stringify({ path: film(inRun) }))
  // Its project lies on a disk that is away by now.
  keepWhatProjectsPlay()
  const record = { storage: 'external', original_path: film(played) } as never
  tellHost('mediumImported', { projectPath: '/media/stick/Film', record })
  await vi.waitFor(() => expect(readdirSync(dirname(film(played)))).toContain('.kept'))
  utimesSync(dirname(film(played)), LONG_AGO, LONG_AGO)

  // The two are the unused film and the voice, which lies directly in the folder. One film is
  // named by the text passed here, two by JSON files, one has its mark and one is too new.
  expect(await clearUnnamed([`from-pc/films/${inChat}/Film.mp4`])).toBe(2)
  expect(readdirSync(join(fromPc, 'films')).sort()).toEqual(names.filter((name) => name !== unused).sort())
  expect(readdirSync(fromPc)).not.toContain('deadbeefdeadbeef')
  // It takes a while: once a week is enough.
  write(film(unused))
  expect(await clearUnnamed([])).toBe(0)
})
