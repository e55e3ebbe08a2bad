// A stretch of ten blurred clips: how long its RAM preview takes to build, how it plays, whether it shows what the live
// preview shows, and what an edit costs. Run: node bench/heavy.mjs
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { buildApp } from './app.mjs'

/**
 * The range that gets built ends at this frame, and build() waits for a bar that reads 2.0 s,
 * which is 60 frames at 30 a second. Change one and the other has to follow.
 */
const FRAMES = 60
/** Of 255, on average: both go through the same drawing, but the pictures come from different decoders. */
const SAME = 2

const { startApp, folder, close } = await buildApp()
const footage = join(folder, 'film.mp4')
const source = ['-f', 'lavfi', '-i', 'testsrc2=s=1280x720:r=30:d=6']
execFileSync('ffmpeg', ['-v', 'error', ...source, '-preset', 'veryfast', '-pix_fmt', 'yuv420p', footage])

/**
 * Runs in the page, so it can use nothing from this script but its argument.
 */
async function makeProject(file) {
  const path = localStorage.getItem('dev_editor_project')
  const { uuid } = await desktopApi.assetAPI.import(path, file, 'copy')
  // inPoint equals start, so every layer shows the film's second t at second t of the timeline.
  const clip = (id, start, duration, props) => ({
    id,
    type: 'video',
    title: id,
    mediaId: uuid,
    start,
    duration,
    inPoint: start,
    outPoint: start + duration,
    props,
    effectInstances: [{ instanceId: `b-${id}`, effectId: 'gaussianBlur', name: 'blur', enabled: true }],
  })
  const tracks = Array.from({ length: 10 }, (_, i) => {
    const isMain = i === 9
    // Nine small layers step to the right by 150 and take turns in three rows: i = 0 lies at -600,
    // -220, i = 4 at 0, 0 and i = 8 at 600, 220. The tenth is the main track and keeps its full
    // size.
    const props = isMain ? {} : { scale: 30, posX: 150 * i - 600, posY: 220 * ((i % 3) - 1) }
    // The first layer is two clips, so that one of them can go.
    const clips = i === 0 ? [clip('a', 0, 1, props), clip('b', 1, 5, props)] : [clip(`c${i}`, 0, 6, props)]
    for (const { effectInstances } of clips)
      Object.assign(effectInstances[0], { params: { radius: isMain ? 20 : 8 }, keyframes: {} })
    return { id: `t${i}`, name: isMain ? 'Main Track' : `V${i}`, type: 'video', isMainTrack: isMain, clips }
  })
  await desktopApi.timelineAPI.save(path, { tracks, projectDuration: 6 })
}

const wait = (seconds) => new Promise((resolve) => setTimeout(resolve, seconds * 1000))

/** In the page: notes each kept picture that is shown. */
function watchPictures() {
  // Looked up once, so the canvas must already be there: call this after a build, and again after
  // a reload.
  const canvas = document.querySelector('canvas[data-testid=ram-preview]')
  const { drawImage } = CanvasRenderingContext2D.prototype
  globalThis.keptPictures = []
  CanvasRenderingContext2D.prototype.drawImage = function (...input) {
    drawImage.apply(this, input)
    if (this.canvas === canvas) globalThis.keptPictures.push(input[0])
  }
}

/** In the page: how much the live picture differs from the kept one that is nearest to it, below the monitor's bar. */
async function compare() {
  const BAR = 60
  const { x, y, width, height } = document.querySelector('[data-preview-container]').getBoundingClientRect()
  const { data } = await desktopApi.displayAPI.captureWindow()
  const window = new Blob([data], { type: 'image/png' })
  // The page measures in CSS pixels, the capture is cut in device pixels: at a ratio of 2, x = 100
  // becomes 200.
  const sides = [x, y, width, height].map((side) => Math.round(side * devicePixelRatio))
  const live = await createImageBitmap(window, ...sides)
  const pixelsOf = (picture) => {
    const context = new OffscreenCanvas(live.width, live.height).getContext('2d', {
      willReadFrequently: true,
    })
    // Drawn without scaling, so a kept picture lines up with the live one only if both have the
    // same size.
    context.drawImage(picture, 0, 0)
    return context.getImageData(0, BAR, live.width, live.height - BAR).data
  }
  const shown = pixelsOf(live)
  const found = globalThis.keptPictures.map((picture, index) => {
    const kept = pixelsOf(picture)
    let sum = 0
    let most = 0
    // Runs over four values a pixel, alpha included: where both are opaque and each colour is off
    // by 4, the mean is 3.
    for (let i = 0; i < kept.length; i++) {
      const difference = Math.abs(kept[i] - shown[i])
      sum += difference
      most = Math.max(most, difference)
    }
    return { index, mean: sum / kept.length, most }
  })
  // Smallest mean first. If no picture was noted this is undefined, and taking the caller's three
  // values from it throws.
  return found.toSorted((a, b) => a.mean - b.mean)[0]
}

const app = await startApp({ devPage: 'editor-window' })
try {
  const { page } = app
  const bars = () =>
    page.$$eval('[data-testid=timeline-ruler] [title^="cached"]', (found) => found.map(({ title }) => title))
  const goTo = async (frame) => {
    await page.keyboard.press('Home')
    for (let i = 0; i < frame; i++) await page.keyboard.press('ArrowRight')
    await wait(3)
  }
  // Counts from the click on the menu until one single bar spans the whole range, to about 0.1 s.
  // Two bars are joined by a comma and so don't match.
  const build = async () => {
    const began = performance.now()
    await page.locator('button[title^="More tools"]').click()
    await page.locator('[role^=menuitem]::-p-text(RAM Preview)').click()
    while (String(await bars()) !== 'cached: 0.0s - 2.0s') await wait(0.1)
    return ((performance.now() - began) / 1000).toFixed(1)
  }
  await page.waitForFunction(() => localStorage.getItem('dev_editor_project'))
  await page.waitForSelector('[data-preview-container]')
  await page.evaluate(makeProject, footage)
  await page.reload()
  await page.waitForFunction(() => document.querySelectorAll('[data-preview-container] video').length >= 10)
  await wait(5)
  // The O key ends the range at the playhead, so the playhead has to be at frame 60 before it is
  // pressed.
  await goTo(FRAMES)
  await page.keyboard.press('KeyO')
  console.log(`${FRAMES} pictures built in ${await build()} s`)
  await goTo(0)
  await page.evaluate(watchPictures)
  await page.keyboard.press('Space')
  // Two seconds of pictures, and 0.6 s to spare for playback to start.
  await wait(2.6)
  await page.keyboard.press('KeyK')
  // Read before the playhead moves again, as that may draw further kept pictures.
  const came = await page.evaluate(() => globalThis.keptPictures.length)
  console.log(`played: ${came} of ${FRAMES} pictures`)
  await goTo(20)
  // The capture must show the live picture, so the kept one has to be gone first.
  await page.waitForSelector('[data-testid=ram-preview]', { hidden: true })
  const { mean, most, index } = await page.evaluate(compare)
  console.log(
    `kept and live picture differ by ${mean.toFixed(2)} of 255 on average, ${most} at most (the ${index + 1}th that was played, of frame 20)`,
  )

  // Clip a fills only the first second of its layer; the bars printed next tell how much of the
  // range outlived its removal.
  await page.click('.timeline-clip[data-clip-id=a]')
  await page.keyboard.press('Delete')
  await wait(2)
  console.log(`after one clip of 1 s is gone: ${await bars()}`)
  console.log(`built again in ${await build()} s`)
  // Fewer than 57 of 60 pictures fail, as does a mean above 2; the build times are only printed.
  // Setting the code instead of exiting lets the cleanup below run.
  if (came < FRAMES * 0.95 || mean > SAME) process.exitCode = 1
} finally {
  await app.stop()
  await close()
}
