/*
 * Sets up a Piper voice from an empty start and has it speak a text, then measures the sound file
 * that lands in the project's media folder.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { button, click, ffprobe, foldersIn, prepareTests, testFolder, VOICE_ENV } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('voices')
let app: RunningApp
prepareTests()

test('a free voice is set up with progress, and speaks a text with two roles into the project', async () => {
  app = await startApp({
    devPage: 'editor-window',
    ...foldersIn(folder),
    env: VOICE_ENV,
  })
  const { page } = app
  await click(page, 'text/Stimmen')
  await page.waitForSelector('text/Keine Stimme für diese Sprache')
  await click(page, '::-p-xpath(//li[contains(., "Piper")]//button)')
  await page.waitForSelector('text/bereit', { timeout: PATIENCE })
  // The second line opens with a name and a colon, which gives the text its second role beside the
  // narrating first line.
  await (await page.waitForSelector('textarea[aria-label="Text"]'))!.type(
    'Es war einmal ein König.\nAnna: Guten Tag!',
  )
  await click(page, button('Sprechen'))
  // The folder may be read only after this message, as it tells that the recording has been
  // stored.
  await page.waitForSelector('text/Die Aufnahme liegt bei den Medien.', { timeout: PATIENCE })
  const sounds = join(foldersIn(folder).projectsRoot, 'Testfilm/assets/media/audio')
  const [sound = ''] = readdirSync(sounds)
  expect(Number(ffprobe(join(sounds, sound), 'format=duration'))).toBeGreaterThan(2)
})
