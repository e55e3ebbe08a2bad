import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { SCREEN_COLOURS } from '@/platform/standins/screenColours'
import { type RunningApp, startApp } from './app'
import { ffmpeg, ffprobe, foldersIn, prepareTests, pressKeys, testFolder } from './helpers'

const folder = testFolder('rate')
const recording = join(folder, 'Telefon.mp4')
let app: RunningApp

prepareTests(async () => {
  // Ten pictures a second at first, then thirty: what phones record in the dark.
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=size=320x180:rate=30:duration=9']
  const uneven = ['-vf', "select='lt(t,6)*not(mod(n,3))+gte(t,6)'", '-vsync', 'vfr']
  const sound = ['-f', 'lavfi', '-i', 'sine=duration=9', '-c:a', 'aac']
  ffmpeg(...picture, ...sound, ...uneven, '-preset', 'ultrafast', ...SCREEN_COLOURS, recording)
  app = await startApp({ devPage: 'editor-window', ...foldersIn(folder) })
})

test('a clip with an uneven frame rate is made even from its menu, and stays so', async () => {
  const { page } = app
  const project = join(folder, 'projects/Testfilm')
  const record = () => {
    const { assets } = JSON.parse(readFileSync(join(project, 'assets/index.json'), 'utf8'))
    return Object.values<{ fps: number; local_path: string }>(assets)[0]!
  }
  app.chooseFiles([recording])
  await page.locator('button[title="Medien importieren"]').click()
  await page.waitForSelector('[data-media-id] [title^="Variable Frame Rate"]')
  await page.click('[data-media-id]', { button: 'right' })
  await page.locator('::-p-text(In konstante Bildrate konvertieren)').click()
  // The field offers the nearest usual rate, selected.
  await page.waitForSelector('text/Ziel-Bildrate')
  await page.keyboard.type('25')
  await page.keyboard.press('Enter')

  await vi.waitFor(() => expect(record()).toMatchObject({ fps: 25 }), 20_000)
  const converted = join(project, record().local_path)
  const rates = ffprobe(converted, 'stream=codec_name,r_frame_rate,avg_frame_rate')
  expect(rates).toBe('h264,25/1,25/1\naac,0/0,0/0')

  await pressKeys(page, 'Control+KeyS')
  const saved = () => JSON.parse(readFileSync(join(project, 'timeline/timeline_v1.json'), 'utf8')).media[0]
  await vi.waitFor(() => expect(saved()?.path).toBe(converted))
  // With the file on the disk, saving is not yet over: a window left now asks first.
  await page.waitForSelector('[role=status][title^="Gespeichert um"]')
  await page.reload()
  await page.waitForSelector('[data-media-id] img')
  await page.waitForSelector('[title^="Variable Frame Rate"]', { hidden: true })
})
