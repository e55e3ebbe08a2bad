// Pictures that a dragged playhead shows, and how soon a click in the ruler shows its frame, with ever more clips.
// Run: node bench/scrub.mjs [name of one case]
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { buildApp } from './app.mjs'
import { makeProject } from './project.mjs'

/**
 * The first is a floor and the second a ceiling: a case fails with fewer than 30 new pictures a
 * second, or when the median click takes longer than 150 ms.
 */
const LIMITS = { pictures: 30, clickMs: 150 }
const SECONDS = 60
const DRAG_SECONDS = 4
/** Pixels a second; the ruler shows 50 for each second of film, so this asks for 48 pictures. */
const DRAG_SPEED = 80
const { startApp, folder, close } = await buildApp()
const ffmpeg = (...args) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args])

/** Real pictures; two grey fields in their middle tell the number of the frame. */
const film = join(folder, 'film.mp4')
/**
 * The number of the frame is kept modulo 256 as two digits of base 16, the low one left of X = 30
 * and the high one right of it, each as luma 24 + 12 * digit. Frame 300 is 44, so 12 on the left
 * (168) and 2 on the right (48). Scaling by nearest neighbour keeps the border between the fields
 * hard.
 */
const digits =
  "geq=lum='24+12*if(lt(X,30),mod(N,16),mod(floor(N/16),16))':cb=128:cr=128,scale=240:120:flags=neighbor"
const inputs = [
  `testsrc2=s=1920x1080:r=30:d=${SECONDS},noise=alls=6:allf=t`,
  `color=s=60x30:r=30:d=${SECONDS},${digits}`,
]
/**
 * The patch is 240x120, so at 840:480 its middle lies on 960:540, the middle of the film, where
 * numberOf looks.
 */
const graph = ['-filter_complex', '[0][1]overlay=840:480,format=yuv420p']
const encode = ['-preset', 'veryfast', '-g', '250']
ffmpeg(...inputs.flatMap((input) => ['-f', 'lavfi', '-i', input]), ...graph, ...encode, film)
const upright = join(folder, 'upright.mp4')
ffmpeg('-i', film, '-c', 'copy', '-metadata:s:v', 'rotate=90', upright)

/** Notes on every frame of the screen which picture is shown, and which one should be. */
function watch() {
  // It is read back on every frame of the screen, which willReadFrequently makes cheap by keeping
  // the canvas in main memory.
  const surface = new OffscreenCanvas(240, 120).getContext('2d', { willReadFrequently: true })
  const numberOf = (source) => {
    const [width, height] = [source.videoWidth ?? source.width, source.videoHeight ?? source.height]
    if (!width) return null
    // An eighth of the longer side, 240 pixels of 1920, is cut from the middle and drawn at
    // 120x120. The patch then fills the rows from 30 to 90, with its digits centred at x = 30 and
    // x = 90.
    const size = (240 / 1920) * Math.max(width, height)
    surface.drawImage(source, (width - size) / 2, (height - size) / 2, size, size, 0, 0, 120, 120)
    const { data } = surface.getImageData(0, 0, 120, 120)
    // Undoes the luma in the film: limited range becomes (24 - 16) * 255 / 219 = 9.3 for digit 0,
    // and each step of 12 becomes 13.97. A red value of 79 gives (79 - 9.3) / 13.97, so digit 5.
    const digit = (x, y) => Math.round((data[(y * 120 + x) * 4] - 9.3) / 13.97) & 15
    // The upright film is turned against the clock: its left is below.
    return width > height ? digit(30, 60) + 16 * digit(90, 60) : digit(60, 90) + 16 * digit(60, 30)
  }
  // The list lives on the page's global object because a later evaluate has to fetch it, and each
  // call of watch starts it anew.
  globalThis.shown = []
  const note = () => {
    const frame = document.querySelector('[data-preview-container]')
    const layer = [...frame.querySelectorAll('[data-clip-id]')].findLast(
      (one) => getComputedStyle(one).visibility !== 'hidden',
    )
    const pictures = [...(layer?.querySelectorAll('canvas, video') ?? [])]
    const top = pictures.findLast((one) => getComputedStyle(one).visibility !== 'hidden')
    const time = document.querySelector('[data-testid=monitor-timecode]').textContent
    const [h, m, s, f] = time.split(':').map(Number)
    // Taken modulo 256 like the number in the picture: 00:00:10:12 is frame 312, so 56.
    const wanted = (((h * 60 + m) * 60 + s) * 30 + f) % 256
    if (top) globalThis.shown.push({ at: performance.now(), wanted, number: numberOf(top) })
    globalThis.watching = requestAnimationFrame(note)
  }
  note()
}

const pause = (ms) => new Promise((done) => setTimeout(done, ms))

async function drag(page) {
  const box = await (await page.$('[data-testid=timeline-ruler]')).boundingBox()
  const [from, y] = [box.x + 30, box.y + box.height / 2]
  await page.mouse.move(from, y)
  await page.mouse.down()
  await page.evaluate(watch)
  const began = performance.now()
  // The position follows the clock and not the number of steps, so a slow move makes the next one
  // jump further and the speed stays the same.
  for (let passed = 0; passed < DRAG_SECONDS; passed = (performance.now() - began) / 1000) {
    await page.mouse.move(from + passed * DRAG_SPEED, y)
    await pause(8)
  }
  const shown = await page.evaluate(() => {
    cancelAnimationFrame(globalThis.watching)
    return globalThis.shown
  })
  await page.mouse.up()
  // Keeps pictures at most 4 frames from the playhead, also across the wrap at 256: number 1 with
  // 254 wanted gives 1 - 254 + 260 = 7, which is 3 frames ahead.
  const near = shown.filter(({ number, wanted }) => ((number - wanted + 260) & 255) <= 8)
  // A picture that stays for several frames of the screen counts once, when its number differs
  // from that of the entry before.
  const changes = near.filter(({ number }, i) => number !== near[i - 1]?.number).length
  const moments = new Set(shown.map(({ wanted }) => wanted)).size
  return {
    asked: moments / DRAG_SECONDS,
    pictures: changes / DRAG_SECONDS,
    right: near.length / shown.length,
  }
}

async function click(page, share) {
  const box = await (await page.$('[data-testid=timeline-ruler]')).boundingBox()
  await page.evaluate(watch)
  await pause(300)
  // Asked of the page, since the notes carry the page's clock, which starts at another moment than
  // that of Node.
  const at = await page.evaluate(() => performance.now())
  await page.mouse.click(box.x + 30 + 600 * share, box.y + box.height / 2)
  await pause(1200)
  const shown = await page.evaluate(() => {
    cancelAnimationFrame(globalThis.watching)
    return globalThis.shown
  })
  // After the pause the timecode has come to rest, so its last value is the frame that the click
  // asked for.
  const last = shown.at(-1).wanted
  // Timecode and picture must both have arrived. If that never happens, the click counts as 9999
  // ms and so exceeds the limit.
  return (
    (shown.find((one) => one.at > at && one.wanted === last && one.number === last)?.at ?? at + 9999) - at
  )
}

const ALL_CASES = [
  ['one clip', film, 1, {}],
  ['200 clips', film, 200, {}],
  ['1,000 clips', film, 1000, {}],
  ['an upright film', upright, 1, {}],
]
const CASES = ALL_CASES.filter(([name]) => !process.argv[2] || name === process.argv[2])
let isSlow = false
let copies = 0
try {
  const app = await startApp({ devPage: 'editor-window' })
  const { page } = app
  for (const [name, file, count, changes] of CASES) {
    await page.waitForFunction(() => localStorage.getItem('dev_editor_project'))
    await page.evaluate(makeProject, file, count, SECONDS, changes)
    await page.reload()
    await page.waitForFunction(
      () => document.querySelector('[data-preview-container] video')?.readyState >= 2,
    )
    // Each project makes its own light copy of the film.
    copies++
    const made = () => app.output().split('Proxy generated successfully').length - 1
    // The output holds the messages of all cases so far, so the count has to reach the number of
    // cases begun. After about 120 s the case goes on without the copy.
    for (let i = 0; i < 120 && made() < copies; i++) await pause(1000)
    await pause(3000)
    const { asked, pictures, right } = await drag(page)
    const clicks = []
    for (const share of [0.2, 0.7, 0.35, 0.9, 0.5]) clicks.push(await click(page, share))
    // The third of five sorted times is the median, so one slow click doesn't decide the case.
    const clickMs = clicks.toSorted((a, b) => a - b)[2]
    isSlow ||= pictures < LIMITS.pictures || clickMs > LIMITS.clickMs
    const share = `${Math.round(right * 100)} % of all moments near the playhead`
    console.log(
      `${name}: ${pictures.toFixed(1)} of ${asked.toFixed(1)} pictures/s, ${share}, a click after ${Math.round(clickMs)} ms`,
    )
    if (process.env.PICTURES) await page.screenshot({ path: join(process.env.PICTURES, `scrub ${name}.png`) })
  }
  await app.stop()
} finally {
  await close()
}
if (isSlow) process.exitCode = 1
