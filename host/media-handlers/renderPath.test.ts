import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { runHandler, type Sender } from '@/host/handlers'
import { registerRenderPathHandler, renderName } from './renderPath'

const start = new Date('2026-03-03T14:05:09.5Z')

test.each([
  ['Teil 1/2: Ende', 'Teil 1_2_ Ende'],
  ['   ', 'ki_schnitt'],
  ['..', 'ki_schnitt'],
  [null, 'ki_schnitt'],
  ['x'.repeat(200), 'x'.repeat(120)],
])('a render of %j', (name, base) => {
  expect(renderName(name, start)).toBe(`2026-03-03_14-05-09_${base}.mp4`)
})

test('a film whose project takes nothing gets a place all the same', async () => {
  const home = mkdtempSync(join(tmpdir(), 'zq-renders-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  vi.stubEnv('HOME', home)
  vi.stubEnv('XDG_CONFIG_HOME', home)
  for (const project of ['ganz', 'voll']) mkdirSync(join(home, project))
  writeFileSync(join(home, 'voll/Renders'), '')
  registerRenderPathHandler()
  const folderFor = async (project: string) => {
    const answer = await runHandler({} as Sender, 'export:renderPath', ['Film', join(home, project)])
    return dirname((answer as { path: string }).path)
  }
  expect(await folderFor('ganz')).toBe(join(home, 'ganz/Renders'))
  expect(await folderFor('voll')).toBe(join(home, 'Downloads'))
  expect(await folderFor('weg')).toBe(join(home, 'Downloads'))
  expect(existsSync(join(home, 'weg')), 'its disk has to find its place free').toBe(false)
})
