import { readFileSync, writeFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { type RunningApp, startApp } from './app'
import { click, foldersIn, prepareTests, pressKeys, saveProject, testFolder, timelineFileIn } from './helpers'

const folder = testFolder('nested')
const folders = foldersIn(folder)
const timelineFile = timelineFileIn(folder)
let app: RunningApp
prepareTests()

const open = async () => {
  app = await startApp({ devPage: 'editor-window', ...folders })
}
const saved = () => JSON.parse(readFileSync(timelineFile, 'utf8'))
const onTrack = (id: string) => `.track-drop-target [data-clip-id="${id}"]`
const clipIds = () =>
  app.page.$$eval('.track-drop-target [data-clip-id]', (clips) =>
    clips.map((clip) => clip.getAttribute('data-clip-id')),
  )
const seeClips = (...ids: string[]) => vi.waitFor(async () => expect(await clipIds()).toEqual(ids))

const solid = (id: string, start: number) => ({
  id,
  type: 'solid',
  title: id,
  start,
  duration: 4,
  props: { solidColor: '#336699' },
  keyframes: {},
})

test('a change inside a nested composition survives a killed host, and so does the main timeline', async () => {
  await open()
  await app.page.waitForSelector('text/Noch keine Medien')
  await app.stop()
  const timeline = saved()
  timeline.tracks[0].clips = [
    solid('first', 0),
    { ...solid('nested', 4), type: 'precomp', compositionId: 'comp-1' },
  ]
  const inner = {
    id: 'comp-1-t1',
    name: 'Main Track',
    type: 'video',
    clips: [solid('inner 1', 0), solid('inner 2', 4)],
  }
  const resolution = { width: 1920, height: 1080 }
  const composition = {
    id: 'comp-1',
    name: 'Vorspann',
    tracks: [inner],
    duration: 8,
    resolution,
    frameRate: 30,
  }
  writeFileSync(
    timelineFile,
    JSON.stringify({ ...timeline, editorExtensions: { compositions: [composition] } }),
  )

  await open()
  await seeClips('first', 'nested')
  await app.page.click(onTrack('nested'), { count: 2 })
  await seeClips('inner 1', 'inner 2')
  await pressKeys(app.page, 'Control+KeyE')
  await app.page.waitForSelector('[role=dialog] ::-p-text(geöffnete Komposition „Vorspann“)')
  await app.page.keyboard.press('Escape')
  await app.page.waitForSelector('[role=dialog]', { hidden: true })
  await app.page.click(onTrack('inner 1'))
  await app.page.keyboard.press('Delete')
  await seeClips('inner 2')
  await pressKeys(app.page, 'Control+KeyZ')
  await seeClips('inner 1', 'inner 2')
  await app.page.click(onTrack('inner 2'))
  await app.page.keyboard.press('Delete')
  await seeClips('inner 1')
  await saveProject(app.page, folder)
  await app.crash()
  await open()
  await seeClips('inner 1')
  await app.page.locator('[role=tab] ::-p-text(Main Composition)').click()
  await seeClips('first', 'nested')
  await app.page.keyboard.press('End')
  await app.page.waitForSelector('[data-testid=monitor-timecode]::-p-text(00:00:08:00)')
  await app.page.click(onTrack('nested'), { count: 2 })
  await seeClips('inner 1')
})

test('the pipette takes the colour of a clip that has no file', async () => {
  const { page } = app
  await click(page, onTrack('inner 1'))
  await page.locator('aside ::-p-text(Styles)').click()
  await click(page, 'aside [aria-label=Pipette]')
  await click(page, '[aria-label="Farbe im Bild aufnehmen"]')
  const hue = () =>
    page.$$eval('aside input[aria-label=Farbton]', (inputs) => (inputs.at(-1) as HTMLInputElement).value)
  await vi.waitFor(async () => expect(await hue()).toBe('210'))
})
