// How long people wait on the way to their work: start, sign-in, editor. Run: node bench/road.mjs [rounds]
import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { buildApp } from './app.mjs'

const ROUNDS = Number(process.argv[2]) || 5
/**
 * In the order in which the waits are worked out in each round; they are matched by position.
 */
const LIMITS = {
  'start to sign-in': 2000,
  'sign-in to project cards': 1000,
  'first opening of the editor': 3000,
}

const { startApp, folder, close } = await buildApp({ devPages: false })
const folders = { userData: join(folder, 'user-data'), projectsRoot: join(folder, 'projects') }

const footage = join(folder, 'film.mp4')
const source = ['-f', 'lavfi', '-i', 'testsrc2=s=1920x1080:r=30:d=10']
execFileSync('ffmpeg', ['-v', 'error', ...source, '-pix_fmt', 'yuv420p', '-preset', 'ultrafast', footage])

/** A project with one film cut into ten clips. */
async function makeProject(file) {
  const { projectPath: path } = await desktopApi.projectAPI.create('Bench')
  const { uuid } = await desktopApi.assetAPI.import(path, file, 'copy')
  const clips = Array.from({ length: 10 }, (_, i) => ({
    id: `c${i}`,
    type: 'video',
    title: `Clip ${i}`,
    mediaId: uuid,
    start: i,
    duration: 1,
    inPoint: i,
    outPoint: i + 1,
  }))
  const tracks = [{ id: 't1', name: 'Main Track', type: 'video', isMainTrack: true, clips }]
  await desktopApi.timelineAPI.save(path, { tracks, projectDuration: 10 })
}

const waits = Object.fromEntries(Object.keys(LIMITS).map((name) => [name, []]))
try {
  // This start isn't timed: it signs in once and leaves the project that every round then opens.
  const first = await startApp(folders)
  await first.signIn()
  await first.page.evaluate(makeProject, footage)
  await first.stop()
  for (let round = 0; round < ROUNDS; round++) {
    const times = [performance.now()]
    const app = await startApp(folders)
    const { page } = app
    const reached = async (selector) => {
      await page.waitForSelector(selector, { visible: true })
      times.push(performance.now())
    }
    await reached('#login-email')
    await page.type('#login-email', 'test@example.com')
    await page.type('#login-password', 'Geheim123')
    // Taken after typing and just before Enter, so the time spent typing falls into none of the
    // waits.
    times.push(performance.now())
    await page.keyboard.press('Enter')
    await reached('[data-project]')
    await page.click('[data-project] > button', { count: 2 })
    await page.waitForSelector('[data-clip-id]')
    // The editor counts as open once a clip is in the timeline and the preview's video has a
    // picture to show, not when its window appears.
    await page.waitForFunction(
      () => document.querySelector('[data-preview-container] video')?.readyState >= 2,
    )
    times.push(performance.now())
    await app.stop()
    const [started, form, typed, cards, editor] = times
    // Times of 0, 1500, 1800, 2500 and 5000 ms give waits of 1500, 700 and 2500; the 300 ms of
    // typing drop out.
    const found = [form - started, cards - typed, editor - cards]
    for (const [i, name] of Object.keys(LIMITS).entries()) waits[name].push(found[i])
  }
} finally {
  await close()
}

for (const [name, times] of Object.entries(waits)) {
  // Of five rounds this takes the third fastest, of four also the third, the upper of the middle
  // two. One slow round therefore hardly matters.
  const median = times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]
  const verdict = median < LIMITS[name] ? 'ok' : 'TOO SLOW'
  console.log(`${name}: ${Math.round(median)} ms of ${LIMITS[name]} (${verdict})`)
  // A median equal to its limit already fails.
  if (median >= LIMITS[name]) process.exitCode = 1
}
