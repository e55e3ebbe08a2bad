// A graphic of five moving, blurred layers, four of their styles among them: how it plays in the graphics editor and in
// the monitor of a film, and how long its still takes, fitted in and at 300 %, and a film of it. Run: node bench/graphics.mjs
import { join } from 'node:path'
import { buildApp, openSources } from './app.mjs'

const SECOND = 254_016_000_000
const FPS = 30
const PLAYED = 3
/** Pictures a second, and seconds until a still is whole. */
const LIMITS = { plays: 0.9 * FPS, still: 1, large: 4, film: 10 }

const wait = (seconds) => new Promise((resolve) => setTimeout(resolve, seconds * 1000))

/** In the editor's page: makes the graphic by the commands that its menus and panels give. */
function makeGraphic(SECOND) {
  const editor = globalThis.graphicWorkbench
  const documentNow = () => editor.getState().graphicDocument
  const { activeCompId: compId } = documentNow().settings
  const work = {
    run: (id, params) =>
      editor.dispatch({ type: 'GFX_COMMAND', payload: { id, params: { compId, ...params } } }),
  }
  const motionBlur = { enabled: true, shutterAngle: 180, shutterPhase: -90, samples: 16 }
  work.run('comp.settings', { duration: 4 * SECOND, background: '#20304a', motionBlur })
  const layer = (layerId, kind, params, moves) => {
    work.run(`layer.new.${kind}`, { layerId, ...params })
    for (const [name, from, to] of moves) {
      const path = `transform/${name}`
      work.run('prop.toggleAnimated', { layerId, path, t: 0 })
      work.run('prop.set', { layerId, path, value: from, t: 0 })
      work.run('prop.set', { layerId, path, value: to, t: 4 * SECOND })
    }
    work.run('layer.switch', { layerId, switch: 'motionBlur', value: true })
  }
  const style = (layerId, ...styles) => {
    for (const name of styles) work.run('style.enable', { layerIds: [layerId], style: name, enabled: true })
  }
  layer('bar', 'solid', { color: '#e0a030', size: [1920, 160] }, [['position', [-900, 900], [960, 900]]])
  layer('card', 'shape', { shape: { type: 'rect' }, size: [420, 260], fill: { color: '#c02050' } }, [
    ['position', [300, 300], [1500, 700]],
    ['rotation', 0, 180],
  ])
  layer('star', 'shape', { shape: { type: 'star' }, size: [300, 300], fill: { color: '#40c080' } }, [
    ['position', [1600, 250], [300, 400]],
    ['scale', [60, 60], [160, 160]],
  ])
  layer('title', 'text', { text: { content: 'Sommer am See', size: 170, color: '#ffffff' } }, [
    ['position', [-200, 540], [1400, 540]],
  ])
  layer('line', 'text', { text: { content: 'mit Booten und Wind', size: 80, color: '#ffe080' } }, [
    ['position', [960, 1000], [960, 100]],
  ])
  style('title', 'dropShadow', 'outerGlow')
  style('card', 'dropShadow', 'stroke')
  return documentNow()
}

/** In the page: notes when each picture of the graphic was begun, and when the page was free again. */
function watchPictures(selector) {
  const { clearRect } = CanvasRenderingContext2D.prototype
  globalThis.drawn = []
  CanvasRenderingContext2D.prototype.clearRect = function (...box) {
    clearRect.apply(this, box)
    if (!this.canvas.matches(selector)) return
    const picture = { at: performance.now() }
    globalThis.drawn.push(picture)
    setTimeout(() => {
      picture.end = performance.now()
    })
  }
}

async function plays(name, page) {
  const toggle = () => page.keyboard.press('Space')
  await page.keyboard.press('Home')
  await wait(1)
  await page.evaluate(() => {
    globalThis.drawn.length = 0
  })
  await toggle()
  await wait(PLAYED)
  await toggle()
  const times = await page.evaluate(() => globalThis.drawn.map(({ at }) => at))
  const gaps = times.slice(1).map((at, i) => at - times[i])
  const rate = (gaps.length * 1000) / (times.at(-1) - times[0])
  console.log(
    `${name.padEnd(18)} ${rate.toFixed(1)} of ${FPS} pictures a second, ${Math.max(...gaps).toFixed(0)} ms at most between two`,
  )
  return rate >= LIMITS.plays
}

async function stills(name, page, limit, change) {
  const start = await page.evaluate(() => {
    globalThis.drawn.length = 0
    return performance.now()
  })
  await change()
  let last
  do {
    last = await page.evaluate(() => globalThis.drawn.at(-1)?.end)
    await wait(1)
  } while (last === undefined || last !== (await page.evaluate(() => globalThis.drawn.at(-1)?.end)))
  const seconds = (last - start) / 1000
  console.log(`${name.padEnd(18)} ${seconds.toFixed(2)} s (limit ${limit})`)
  return seconds <= limit
}

const size = { width: 1920, height: 1080 }

const filmOf = (clip, outputPath) => ({
  jobId: 'graphics',
  outputPath,
  fps: FPS,
  ...size,
  payload: {
    version: 2,
    tracks: [{ id: 't1', type: 'video', clips: [clip] }],
    media: [],
    unresolvedMedia: [],
    canvasSettings: { ...size, fps: FPS, aspectRatio: '16:9', backgroundColor: '#000000' },
    editorState: { canvasWidth: size.width, canvasHeight: size.height, fps: FPS, duration: 4 },
    startSec: 0,
    endSec: 4,
    durationSec: 4,
  },
})

const { startApp, folder, close } = await buildApp()
const passed = []
let doc

try {
  const editor = await startApp({ devPage: 'graphic-editor' })
  try {
    const { page } = editor
    const picture = '[data-gfx-picture] canvas'
    await page.waitForSelector(picture)
    doc = await page.evaluate(makeGraphic, SECOND)
    await wait(3)
    await page.evaluate(watchPictures, picture)
    const step = () => page.keyboard.press('ArrowRight')
    const middle = await page.$eval('[data-gfx-viewport]', (view) => {
      const { x, y, width, height } = view.getBoundingClientRect()
      return [x + width / 2, y + height / 2]
    })
    await page.mouse.move(...middle)
    passed.push(await plays('editor', page))
    passed.push(await stills('still, fitted in', page, LIMITS.still, step))
    const zoom = await page.$eval(picture, (canvas) => canvas.getBoundingClientRect().width / 1920)
    await page.keyboard.down('Control')
    const enlarge = () => page.mouse.wheel({ deltaY: -Math.log(3 / zoom) / Math.log(1.0015) })
    passed.push(await stills('still at 300 %', page, LIMITS.large, enlarge))
    await page.keyboard.up('Control')
    passed.push(await stills('the next', page, LIMITS.large, step))
    passed.push(await plays('editor at 300 %', page))
  } finally {
    await editor.stop()
  }

  const sources = await openSources()
  const { buildGraphicClip } = await sources.ssrLoadModule('/common/graphics/index.ts')
  const clip = buildGraphicClip({ doc, duration: 4, canvas: size })
  await sources.close()
  const film = await startApp({ devPage: 'graphic-window' })
  try {
    const { page } = film
    await page.waitForFunction('globalThis.graphicWorkbench')
    await page.evaluate((clip) => {
      const { id } = graphicWorkbench.getState().tracks.find(({ type }) => type === 'video')
      graphicWorkbench.dispatch({
        type: 'BATCH_UPDATE_TRACKS',
        payload: { updates: { [id]: { clips: [clip] } } },
      })
    }, clip)
    await page.waitForSelector('[data-graphic-clip] canvas')
    await wait(3)
    await page.evaluate(watchPictures, '[data-graphic-clip] canvas')
    passed.push(await plays('monitor', page))
    const started = performance.now()
    const result = await page.evaluate(
      (request) => desktopApi.exportAPI.wysiwyg(request),
      filmOf(clip, join(folder, 'film.mp4')),
    )
    if (!result.success) throw new Error(result.error)
    const seconds = (performance.now() - started) / 1000
    console.log(`${'film of 4 s'.padEnd(18)} ${seconds.toFixed(1)} s (limit ${LIMITS.film})`)
    passed.push(seconds <= LIMITS.film)
  } finally {
    await film.stop()
  }
} finally {
  await close()
}
if (passed.includes(false)) process.exitCode = 1
