/*
 * Kills the running app with app.crash() in the middle of its work and starts it again on the same
 * folders, to see whether what lies on disk still fits together. One test breaks off imports and
 * compares the audio files with the project's index, the other breaks off after writes to
 * localStorage and reads the last one back. Both wait for a sign on disk before they kill, so the
 * moment doesn't rest on guessed timing alone.
 */
import { randomBytes } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { startApp } from './app'
import { foldersIn, prepareTests, testFolder } from './helpers'

const folder = testFolder('interrupted')
prepareTests()
const KILLS = Number(process.env.ZRQ_KILLS ?? 3)

test('a host that is killed while it imports leaves no file without a record', async () => {
  const start = () => startApp({ ...foldersIn(folder), env: { ZRQ_START_PAGE: '/dev.html' } })
  const sound = join(folder, 'Ton.wav')
  writeFileSync(sound, randomBytes(40_000_000))
  let app = await start()
  const project = await app.page.evaluate(async () => {
    const made = await desktopApi!.projectAPI.create('Film')
    return made.success ? made.projectPath : ''
  })
  const media = join(project, 'assets/media/audio')
  const placed = () => readdirSync(join(project, 'assets')).filter((name) => name.endsWith('.importing'))
  let seen = 0
  for (let kill = 0; kill < KILLS; kill++) {
    await app.page.evaluate(
      (path, file) => {
        // Nothing awaits these twelve imports, so evaluate returns while they are under way. The
        // empty catch keeps a failed one from becoming an unhandled rejection.
        for (let n = 0; n < 12; n++) void desktopApi!.assetAPI.import(path, file).catch(() => {})
      },
      project,
      sound,
    )
    await expect.poll(placed, { interval: 5 }).not.toEqual([])
    // Shifts the kill by 0, 40, 80 ms and so on up to 360 ms, then starts again at 0 after ten
    // rounds.
    await sleep((kill % 10) * 40)
    // At least once some have arrived, however slow the machine is.
    if (kill === KILLS - 1 && seen === 0) await expect.poll(() => readdirSync(media)).not.toEqual([])
    await app.crash()
    seen += readdirSync(media).length
    app = await start()
    const records = () =>
      Object.keys(JSON.parse(readFileSync(join(project, 'assets/index.json'), 'utf8')).assets).sort()
    const files = () =>
      readdirSync(media)
        .map((name) => name.replace('.wav', ''))
        .sort()
    await expect.poll(placed).toEqual([])
    expect(files()).toEqual(records())
  }
  // Files of earlier rounds are counted again in each sum. That does no harm, as it just has to
  // prove that the lists weren't empty throughout.
  expect(seen).toBeGreaterThan(0)
  await app.stop()
}, 1_800_000)

test('a kill right after a long chat was kept takes away nothing that was said since', async () => {
  const start = () => startApp({ ...foldersIn(folder), env: { ZRQ_START_PAGE: '/dev.html' } })
  const kept = join(foldersIn(folder).userData, 'browser/Default/Local Storage/leveldb')
  const isOnDisk = (text: string) =>
    readdirSync(kept).some((name) => name.endsWith('.log') && readFileSync(join(kept, name)).includes(text))
  const keep = (name: string, text: string) =>
    app.page.evaluate((...entry) => localStorage.setItem(...entry), name, text)
  let app = await start()
  await keep('long', randomBytes(1_000_000).toString('hex'))
  await keep('first', 'said at first')
  await expect.poll(() => isOnDisk('said at first')).toBe(true)
  await keep('last', 'said at last')
  // Killed any earlier, the app might not have written the text yet, and its loss would prove
  // nothing.
  await expect.poll(() => isOnDisk('said at last')).toBe(true)
  await app.crash()
  app = await start()
  expect(await app.page.evaluate(() => localStorage.getItem('last'))).toBe('said at last')
})
