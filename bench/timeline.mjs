// Drawing, dragging, scrolling and zooming 1,000 clips on 20 tracks in the editor's window, each beside the same
// window at rest. Run: node bench/timeline.mjs
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { buildApp } from './app.mjs'

const CLIPS = 1000
const TRACKS = 20
const LIMITS = { firstDrawing: 1000, framesPerSecond: 50 }

const { startApp, folder, close } = await buildApp()
/**
 * Both starts get the same folders, so the second one opens the project that the first one left
 * there.
 */
const folders = { userData: join(folder, 'user-data'), projectsRoot: join(folder, 'projects') }
const timelineFile = join(folders.projectsRoot, 'Testfilm/timeline/timeline_v1.json')

const open = () => startApp({ devPage: 'editor-window', ...folders })

/**
 * 50 clips a track, 5 s apart, with each track shifted by up to 1.5 s against its neighbours: clip
 * 2 on track 3 starts at 1 + 10 + 1.5 = 12.5 s.
 */
const tracks = Array.from({ length: TRACKS }, (_, t) => ({
  id: `row-${t}`,
  name: `Spur ${t + 1}`,
  type: 'video',
  clips: Array.from({ length: CLIPS / TRACKS }, (_, c) => ({
    id: `clip-${t}-${c}`,
    title: `Clip ${t}-${c}`,
    type: 'text',
    start: 1 + c * 5 + (t % 4) / 2,
    duration: 3,
    props: { text: `Clip ${t}-${c}` },
  })),
}))

/** Frames that the page gets while something happens in it. */
async function framesPerSecond(page, act) {
  await page.evaluate(() => {
    globalThis.frames = []
    const note = (time) => {
      globalThis.frames.push(time)
      globalThis.nextFrame = requestAnimationFrame(note)
    }
    globalThis.nextFrame = requestAnimationFrame(note)
  })
  await act()
  return page.evaluate(() => {
    cancelAnimationFrame(globalThis.nextFrame)
    const times = globalThis.frames
    // Divides by the gaps between the frames and not by the frames: 121 times over 2000 ms are 60
    // frames a second.
    return Math.round((1000 * (times.length - 1)) / (times.at(-1) - times[0]))
  })
}

const pause = (ms) => new Promise((done) => setTimeout(done, ms))

async function drag(page) {
  const box = await (await page.$('[data-clip-id="clip-1-1"]')).boundingBox()
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  await page.mouse.move(x, y)
  await page.mouse.down()
  for (let step = 0; step < 120; step++) {
    // Swings up to 60 pixels to both sides, nearly twice in 120 steps. The sine starts at 0, so
    // the clip doesn't jump at first.
    await page.mouse.move(x + Math.sin(step / 10) * 60, y)
    await pause(8)
  }
  await page.mouse.up()
}

const scroll = (page) =>
  page.evaluate(
    () =>
      new Promise((done) => {
        const area = document.querySelector('.timeline-lanes').parentElement.parentElement
        // One move of 40 pixels for each frame, 121 in all since the step with 0 left moves too,
        // so up to 4840 pixels.
        const step = (left) => {
          area.scrollLeft += 40
          if (left) requestAnimationFrame(() => step(left - 1))
          else done()
        }
        step(120)
      }),
  )

async function zoom(page) {
  const box = await (await page.$('.timeline-lanes')).boundingBox()
  await page.mouse.move(box.x + 500, box.y + 50)
  await page.keyboard.down('Control')
  for (let step = 0; step < 40; step++) {
    // 20 notches one way and 20 back, with Control held and the pointer over the lanes.
    await page.mouse.wheel({ deltaY: step < 20 ? 100 : -100 })
    await pause(16)
  }
  await page.keyboard.up('Control')
}

let app
try {
  // The first start is there to have the app write a project. It is stopped before its file is
  // changed, so that the running app can't write over the clips.
  app = await open()
  await app.page.waitForSelector('[data-track-id]')
  await app.stop()
  const saved = JSON.parse(readFileSync(timelineFile, 'utf8'))
  // Replaces the tracks alone; whatever else the app saved stays as it wrote it.
  writeFileSync(timelineFile, JSON.stringify({ ...saved, tracks }))

  app = await open()
  const { page } = app
  await page.waitForSelector('[data-clip-id]')
  // Such a script runs before those of the page, but only in documents loaded later, hence the
  // reload below.
  await page.evaluateOnNewDocument(() => {
    const look = () => {
      const isThere = document.querySelector('[data-clip-id]')
      // When a clip is in the document, its frame has yet to be painted, so the time is taken in
      // the next one. performance.now counts from the start of the navigation, which makes it the
      // time of the whole load.
      requestAnimationFrame(isThere ? () => (globalThis.firstDrawing ??= performance.now()) : look)
    }
    requestAnimationFrame(look)
  })
  await page.reload()
  await page.waitForFunction(() => globalThis.firstDrawing)
  const firstDrawing = Math.round(await page.evaluate(() => globalThis.firstDrawing))
  await pause(1000)

  // Measured with nothing going on, as the measure for the three rows: a low value there speaks of
  // the machine and not of the timeline.
  const rest = await framesPerSecond(page, () => pause(1500))
  const rows = []
  for (const [name, act] of Object.entries({ drag, scroll, zoom })) {
    const fps = await framesPerSecond(page, () => act(page))
    rows.push({ what: name, 'frames/s': fps, 'at rest': rest, limit: LIMITS.framesPerSecond })
  }
  console.log(`First drawing with the whole window: ${firstDrawing} ms (limit ${LIMITS.firstDrawing} ms)`)
  console.table(rows)
} finally {
  await app?.stop()
  await close()
}
