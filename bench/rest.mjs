// What each screen costs while nobody does anything, and what playing costs. Run: node bench/rest.mjs [seconds] [seconds to settle]
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { buildApp } from './app.mjs'

const SECONDS = Number(process.argv[2]) || 8
/** Until the sound graph sleeps: whoever moves the playhead will probably play next. */
const SETTLE = Number(process.argv[3]) || 65
/** Until the work of a start is done. */
const STARTED = 20
/** Percent of a core; pictures a second of each layer. */
const RESTING = 2
/**
 * The limits hold while playing: `most` for the load, `least` for the slowest layer. Three layers
 * have no `most`, so their load is printed but not judged.
 */
const PROJECTS = {
  'one clip': { layers: 1, effects: [], most: 60, least: 30 },
  'three layers': { layers: 3, effects: [], least: 30 },
  'three effects': { layers: 1, effects: ['gaussianBlur', 'sepia', 'vignette'], least: 28 },
}

/** A button, tab or menu entry by its name, whatever icon stands beside it. */
const named = (name) => `::-p-aria([name="${name}"])`
/**
 * Two clicks in order: the first opens the menu in which the second finds its entry.
 */
const inMenu = (words) => ['button[title="Einstellungen"]', `::-p-text(${words})`]
/** Screens of the editor that may stay open for hours: what opens them, and the seconds until they are made. */
const SCREENS = {
  scopes: { open: ['button[title^="Scopes einblenden"]'] },
  mixer: { open: [named('Mixer')] },
  chat: { open: [named('KI-Chat')] },
  'media analysis': { open: [named('Projekt')] },
  'effects browser': { open: [named('Effekte')] },
  'canvas settings': { open: inMenu('Canvas-Einstellungen') },
  'render queue': { open: inMenu('Render Queue') },
  'multicam setup': { open: inMenu('Multicam-Sequenz') },
  // A browser starts for the film that is probably made next.
  'export dialog': { open: ['button[title^="Exportieren"]'], settle: 45 },
}
/** From the home page. */
const GRAPHIC_EDITOR = [named('Grafiken'), '[title="Neue Grafik anlegen"]', named('Erstellen')]

const { startApp, folder, close } = await buildApp()
/**
 * Both starts below share these folders, so the second one works on what the first has stored.
 */
const folders = { userData: join(folder, 'user-data'), projectsRoot: join(folder, 'projects') }
const footage = join(folder, 'film.mp4')
/**
 * The film has to outlast the 2 s of run-in and SECONDS of playing, or the playhead reaches its
 * end while being measured.
 */
const source = ['-f', 'lavfi', '-i', 'testsrc2=s=1920x1080:r=30:d=40,noise=alls=6:allf=t']
execFileSync('ffmpeg', ['-v', 'error', ...source, '-pix_fmt', 'yuv420p', '-preset', 'veryfast', footage])

const importFilm = async (file) =>
  (await desktopApi.assetAPI.import(localStorage.getItem('dev_editor_project'), file, 'copy')).uuid

/**
 * Runs in the page. The last layer is the main track in full size; those before it are small and
 * set apart: of three layers, the first lies at -300 and the second at 0.
 */
async function makeProject(uuid, layers, effects) {
  const path = localStorage.getItem('dev_editor_project')
  const effectInstances = effects.map((effectId, order) => ({
    instanceId: `e${order}`,
    effectId,
    name: effectId,
    enabled: true,
    params: {},
    keyframes: {},
    order,
  }))
  const tracks = Array.from({ length: layers }, (_, i) => ({
    id: `t${i + 1}`,
    name: i === layers - 1 ? 'Main Track' : `V${i}`,
    type: 'video',
    clips: [
      {
        id: `c${i}`,
        type: 'video',
        title: `Clip ${i}`,
        mediaId: uuid,
        start: 0,
        duration: 40,
        props: i === layers - 1 ? {} : { scale: 40, posX: 300 * i - 300 },
        effectInstances,
      },
    ],
  }))
  await desktopApi.timelineAPI.save(path, { tracks, projectDuration: 40 })
}

/** Processor seconds so far of the host and everything that it started. */
function processorTime(root) {
  const all = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((pid) => {
      // A process may end between the listing and this read; it is then left out.
      try {
        const stat = readFileSync(`/proc/${pid}/stat`, 'utf8')
        // The name in parentheses may itself hold spaces or brackets, so splitting starts after
        // the last one. From "42 (my app) S 7 ..." fields[0] is S and fields[1] the parent, 7;
        // fields 11 to 14 are user and system time, its own and that of ended children.
        const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
        return [
          // With that of children which have ended.
          {
            pid: Number(pid),
            parent: Number(fields[1]),
            ticks: fields.slice(11, 15).reduce((a, b) => a + +b, 0),
          },
        ]
      } catch {
        return []
      }
    })
  // Adds up the tree below a process, and 0 for one that isn't in the list.
  const sum = (pid) =>
    all.filter(({ parent }) => parent === pid).reduce((total, child) => total + sum(child.pid), 0) +
    (all.find((one) => one.pid === pid)?.ticks ?? 0)
  // Linux counts these ticks in hundredths of a second: 250 are 2.5 s.
  return sum(root) / 100
}

const wait = (seconds) => new Promise((resolve) => setTimeout(resolve, seconds * 1000))

/**
 * Has to run before the page's own scripts, or they may hold on to the uncounted function. It
 * counts requests, not frames: two loops at 60 a second make 120.
 */
const countFrames = () => {
  const ask = globalThis.requestAnimationFrame
  globalThis.askedFrames = 0
  globalThis.requestAnimationFrame = (run) => {
    globalThis.askedFrames++
    return ask(run)
  }
}
const pictures = () =>
  [...document.querySelectorAll('[data-preview-container] video')]
    .filter((video) => !video.paused)
    .map((video) => {
      const { totalVideoFrames, droppedVideoFrames } = video.getVideoPlaybackQuality()
      return totalVideoFrames - droppedVideoFrames
    })

let hasFailed = false
/**
 * The counters run on from earlier, so only the difference between two readings counts. The page
 * must have been loaded with countFrames in place.
 */
async function measure(name, app, { most, least } = {}) {
  const { page, host } = app
  const [before, frames, shown] = [
    processorTime(host.pid),
    await page.evaluate('askedFrames'),
    await page.evaluate(pictures),
  ]
  const began = performance.now()
  await wait(SECONDS)
  // Divides by the time that really passed, since a timer may fire late.
  const took = (performance.now() - began) / 1000
  // 4 s of processor time within 8 s are 50 %. Several busy cores can add up to more than 100 %.
  const load = ((processorTime(host.pid) - before) / took) * 100
  const asked = ((await page.evaluate('askedFrames')) - frames) / took
  // Videos are matched by their place in the list, and one without an earlier count starts from 0.
  const rates = (await page.evaluate(pictures)).map((count, i) => (count - (shown[i] ?? 0)) / took)
  const moving = await page.evaluate(() =>
    document
      .getAnimations()
      .filter(({ playState }) => playState === 'running')
      .map(({ animationName, transitionProperty }) => animationName ?? transitionProperty),
  )
  // A limit that isn't given is passed. `least` leaves one picture of slack, so 29.1 is enough for
  // 30. The length is checked because the minimum of an empty list is Infinity, which would pass
  // although nothing plays.
  const isGood = (!most || load < most) && (!least || (rates.length > 0 && Math.min(...rates) > least - 1))
  hasFailed ||= !isGood
  const facts = [
    `${load.toFixed(1)} % of a core${most ? ` of ${most}` : ''}`,
    `${asked.toFixed(1)} animation frames/s`,
    moving.length ? `running animations: ${moving.join(', ')}` : '',
    rates.length ? `pictures/s ${rates.map((rate) => rate.toFixed(1)).join(', ')}` : '',
  ]
  console.log(`${name}: ${facts.filter(Boolean).join(', ')}${isGood ? '' : ' TOO MUCH'}`)
}

/** A window whose page is left with unsaved work closes. */
async function saveAll(page) {
  await page.keyboard.down('Control')
  await page.keyboard.press('s')
  await page.keyboard.up('Control')
  await wait(2)
}

async function click(page, selectors) {
  // Each element is awaited only after the click before it, as that click may be what makes it
  // appear.
  for (const selector of selectors) await (await page.waitForSelector(selector, { visible: true })).click()
}

async function measureScreens(app) {
  const { page } = app
  for (const [name, { open, settle = 10 }] of Object.entries(SCREENS)) {
    await click(page, open)
    await wait(settle)
    await measure(`editor with ${name}`, app, { most: RESTING })
    if (process.env.PICTURES) await page.screenshot({ path: join(process.env.PICTURES, `${name}.png`) })
    // Closes the screen, so that its cost doesn't go into the next one's figures.
    await page.keyboard.press('Escape')
    await wait(1)
  }
}

try {
  const first = await startApp(folders)
  await first.page.evaluateOnNewDocument(countFrames)
  // The counter is only put into documents that load from now on, hence the reload.
  await first.page.reload()
  await first.page.waitForSelector('#login-email', { visible: true })
  await wait(STARTED)
  await measure('sign-in', first, { most: RESTING })
  await first.signIn()
  await first.page.evaluate(() => desktopApi.projectAPI.create('Bench'))
  await first.page.reload()
  await first.page.waitForSelector('[data-project]', { visible: true })
  await wait(STARTED)
  await measure('home', first, { most: RESTING })
  await (await first.page.waitForSelector('::-p-text(Einstellungen)')).click()
  await wait(5)
  await measure('settings', first, { most: RESTING })
  await first.page.keyboard.press('Escape')
  await click(first.page, GRAPHIC_EDITOR)
  await wait(STARTED)
  await measure('graphic editor', first, { most: RESTING })
  if (process.env.PICTURES) await first.page.screenshot({ path: join(process.env.PICTURES, 'graphic.png') })
  // Stopped before the second start, which uses the same folders.
  await first.stop()

  const app = await startApp({ ...folders, devPage: 'editor-window' })
  const { page } = app
  // Takes effect with the reload in the loop below, before anything is measured.
  await page.evaluateOnNewDocument(countFrames)
  await page.waitForFunction(() => localStorage.getItem('dev_editor_project'))
  const uuid = await page.evaluate(importFilm, footage)
  for (const [name, { layers, effects, ...limits }] of Object.entries(PROJECTS)) {
    // Comes before the new project is written: saved afterwards, the open timeline could overwrite
    // it.
    await saveAll(page)
    await page.evaluate(makeProject, uuid, layers, effects)
    await page.reload()
    await page.waitForFunction(
      () => document.querySelector('[data-preview-container] video')?.readyState >= 2,
    )
    // Waits before it asks for the first time, as the queue may still be empty right after
    // loading.
    do await wait(5)
    while ((await page.evaluate(() => desktopApi.proxyAPI.getQueue())).queue.length > 0)
    await wait(SETTLE)
    await measure(`${name}, paused`, app, { most: RESTING })
    await page.keyboard.press('Space')
    await wait(2)
    await measure(`${name}, playing`, app, limits)
    if (process.env.PICTURES) await page.screenshot({ path: join(process.env.PICTURES, `${name}.png`) })
    // Pauses again, so that the next save or the screens after the loop start at rest.
    await page.keyboard.press('Space')
  }
  await wait(SETTLE)
  await measureScreens(app)
  await app.stop()
} finally {
  await close()
}
if (hasFailed) process.exitCode = 1
