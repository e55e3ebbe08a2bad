/*
 * Judges the window by what is really on the screen: ffmpeg records the display while a test acts,
 * and the recording is reduced to a coarse grid of greys. One test demands that this grid hardly
 * changes while the window is captured, the other that it changes often while a film plays. Both
 * go through watched and share the app and its imported film.
 */
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type RunningApp, SCREEN, startApp } from './app'
import { ffmpeg, importFilm, makeFilm, onPicture, prepareTests, testFolder } from './helpers'

const folder = testFolder('visible')
const { width: WIDTH, height: HEIGHT } = SCREEN

/** Columns of the grid in which nothing moves by itself. */
const NAVIGATION = 5

let app: RunningApp
prepareTests(async () => {
  const film = join(folder, 'Strand.mp4')
  makeFilm(film, 6, { size: '640x360' })
  app = await startApp({ devPage: 'editor-window', isSeen: true })
  await (await importFilm(app, film)).click()
  await app.page.waitForSelector('[data-preview-container] video')
})

/** What people see of the screen while something runs: greys of a coarse grid, picture by picture. */
async function watched(
  run: () => Promise<unknown>,
): Promise<{ greys: Buffer; columns: number; rows: number }> {
  const path = join(folder, 'screen.mkv')
  // Grabs the app's whole display at 30 pictures a second. Further down, -qp 0 keeps the encoding
  // lossless, so that compression adds no changes of its own.
  const input = ['-f', 'x11grab', '-framerate', '30', '-video_size', `${WIDTH}x${HEIGHT}`, '-i', app.display]
  const recorder = spawn('ffmpeg', ['-v', 'error', '-y', ...input, '-preset', 'ultrafast', '-qp', '0', path])
  // Listens before anything runs, so an early exit of the recorder is not missed.
  const ended = new Promise((resolve) => recorder.once('exit', resolve))
  await run()
  // A q on its input lets ffmpeg finish the file properly; the recording is read only after the
  // process has ended.
  recorder.stdin!.end('q')
  await ended
  // One cell averages 20 by 20 pixels and becomes one byte. Picture n therefore starts at byte n *
  // columns * rows, which both tests count on.
  const [columns, rows] = [WIDTH / 20, HEIGHT / 20]
  const small = `scale=${columns}:${rows}:flags=area,format=gray`
  return { greys: ffmpeg('-i', path, '-vf', small, '-f', 'rawvideo', '-'), columns, rows }
}

test('the window stands still while pictures of it are taken', async () => {
  const { page } = app
  const { greys, columns, rows } = await watched(() =>
    page.evaluate(async () => {
      for (let i = 0; i < 8; i++) {
        const answer = await desktopApi!.displayAPI.captureWindow()
        if (!answer.success) throw new Error(answer.error)
        await new Promise((resolve) => setTimeout(resolve, 100))
      }
    }),
  )
  const size = columns * rows
  // Compares each cell with the same cell one picture later, which is why the last picture is left
  // out as a starting point. The remainder is the column, and columns from NAVIGATION on count as
  // unchanged.
  const changes = Array.from({ length: greys.length - size }, (_, at) =>
    at % columns < NAVIGATION ? Math.abs(greys[at]! - greys[at + size]!) : 0,
  )
  // Without enough pictures there would be nothing to compare, and the expectation below would
  // hold for an empty recording.
  expect(greys.length / size).toBeGreaterThan(10)
  expect(changes.reduce((most, change) => Math.max(most, change), 0)).toBeLessThan(8)
})

test('a film that is started right after the playhead was moved is seen to play', async () => {
  const { page } = app
  const [left, top] = await onPicture(page, 10, 10)
  const [right, bottom] = await onPicture(page, 90, 90)
  const { greys, columns, rows } = await watched(async () => {
    await page.keyboard.press('End')
    await page.keyboard.press('Home')
    await page.keyboard.press('Space')
    await new Promise((resolve) => setTimeout(resolve, 4000))
    await page.keyboard.press('Space')
  })
  // Turns a place in pixels into a grid index: 415 / 20 = 20.75 becomes 21.
  const cell = (at: number) => Math.round(at / 20)
  const pictures = new Set(
    Array.from({ length: greys.length / (columns * rows) }, (_, frame) => {
      const lines = Array.from({ length: cell(bottom) - cell(top) }, (_, line) => {
        const start = (frame * rows + cell(top) + line) * columns
        return greys.toString('hex', start + cell(left), start + cell(right))
      })
      return lines.join()
    }),
  )
  // Equal pictures fall together in the Set, so a film that stands still yields hardly more than
  // one, however long the recording is.
  expect(pictures.size).toBeGreaterThan(12)
})
