// What an hour of cutting, undoing, playing and scrubbing leaves behind in memory. Run: node bench/hour.mjs [minutes]
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { buildApp } from './app.mjs'
import { makeProject } from './project.mjs'

/** What a person does in a minute takes this script three to four seconds. */
const MINUTES = Number(process.argv[2]) || 60
/** Until then everything has been used once; from there on nothing may grow by more than this. */
const WARM = 10
const LIMITS = { heap: 5, page: 100, graphics: 40, host: 30, nodes: 200, listeners: 50, files: 5 }
/** Seconds until the sound graph sleeps: the browser keeps every player that was heard as long as it runs. */
const LETS_GO = 70
const SECONDS = 60
const CLIPS = 40

const { startApp, folder, close } = await buildApp()
const film = join(folder, 'film.mp4')
const inputs = [`testsrc2=s=1920x1080:r=30:d=${SECONDS},noise=alls=6:allf=t`, `sine=f=300:d=${SECONDS}`]
const source = inputs.flatMap((input) => ['-f', 'lavfi', '-i', input])
execFileSync('ffmpeg', ['-v', 'error', ...source, '-pix_fmt', 'yuv420p', '-preset', 'veryfast', film])

const pause = (ms) => new Promise((done) => setTimeout(done, ms))

/** Memory of a process in MB that nobody else holds. */
function memoryOf(pid) {
  const text = readFileSync(`/proc/${pid}/status`, 'utf8')
  const kilobytes = (name) => Number(new RegExp(`${name}:\\s+(\\d+)`).exec(text)?.[1] ?? 0)
  return (kilobytes('RssAnon') + kilobytes('RssShmem')) / 1024
}

async function figures(app, session, browser) {
  await press(app.page, 'Control', 'Shift', 'a')
  await press(app.page, 'Home')
  await pause(LETS_GO * 1000)
  for (let i = 0; i < 3; i++) {
    await session.send('HeapProfiler.collectGarbage')
    await pause(300)
  }
  const { metrics } = await session.send('Performance.getMetrics')
  const of = (name) => metrics.find((metric) => metric.name === name).value
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo')
  const largest = (type) =>
    Math.max(...processInfo.filter((one) => one.type === type).map(({ id }) => memoryOf(id)))
  return {
    heap: of('JSHeapUsedSize') / 2 ** 20,
    page: largest('renderer'),
    graphics: largest('GPU'),
    host: memoryOf(app.host.pid),
    nodes: of('Nodes'),
    listeners: of('JSEventListeners'),
    files: readdirSync(`/proc/${app.host.pid}/fd`).length,
  }
}

async function press(page, ...keys) {
  for (const key of keys.slice(0, -1)) await page.keyboard.down(key)
  await page.keyboard.press(keys.at(-1))
  for (const key of keys.slice(0, -1)) await page.keyboard.up(key)
  await pause(40)
}

/** Cuts at four places, a clip removed and brought back, a drag through the film, a look at it. */
async function workForMinute(page, minute) {
  const ruler = await (await page.$('[data-testid=timeline-ruler]')).boundingBox()
  const [left, y] = [ruler.x + 30, ruler.y + ruler.height / 2]
  const places = [0.13, 0.37, 0.61, 0.83].map((share) => (share + minute * 0.017) % 1)
  for (const place of places) {
    await page.mouse.click(left + 600 * place, y)
    await pause(60)
    await press(page, 'Control', 'k')
  }
  await press(page, 'd')
  await press(page, 'Delete')
  for (let i = 0; i <= places.length; i++) await press(page, 'Control', 'z')
  await page.mouse.move(left, y)
  await page.mouse.down()
  for (let x = 0; x < 600; x += 15) {
    await page.mouse.move(left + x, y)
    await pause(8)
  }
  await page.mouse.up()
  await page.mouse.click(left + 600 * places[0], y)
  await press(page, 'Space')
  await pause(1000)
  await press(page, 'Space')
}

const line = (minute, now) =>
  console.log(
    `${String(minute).padStart(3)} min: ${Object.entries(now)
      .map(([name, value]) => `${name} ${value.toFixed(name === 'heap' ? 1 : 0)}`)
      .join(', ')}`,
  )

try {
  const app = await startApp({ devPage: 'editor-window' })
  const { page } = app
  await page.waitForFunction(() => localStorage.getItem('dev_editor_project'))
  await page.evaluate(makeProject, film, CLIPS, SECONDS)
  await page.reload()
  await page.waitForFunction(() => document.querySelector('[data-preview-container] video')?.readyState >= 2)
  for (let i = 0; i < 120 && !app.output().includes('Proxy generated successfully'); i++) await pause(1000)
  await pause(3000)
  // Whoever watches the network has the page keep up to 200 MB of what it loads.
  await page._client().send('Network.disable')
  const session = await page.createCDPSession()
  const browser = await app.browser.target().createCDPSession()
  await session.send('Performance.enable')
  let warm = await figures(app, session, browser)
  line(0, warm)
  let last = warm
  for (let minute = 1; minute <= MINUTES; minute++) {
    await workForMinute(page, minute)
    if (minute % 10 !== 0 && minute !== MINUTES) continue
    last = await figures(app, session, browser)
    line(minute, last)
    if (minute === WARM) warm = last
  }
  const grown = Object.keys(LIMITS).filter((name) => last[name] - warm[name] > LIMITS[name])
  if (grown.length > 0) {
    console.log(`Grown since minute ${WARM}: ${grown.join(', ')}`)
    process.exitCode = 1
  }
  await app.stop()
} finally {
  await close()
}
