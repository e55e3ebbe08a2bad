// How like films are to the preview, in decibels: whole pictures, and the square that differs most. The film is made
// without loss and shown by the preview as well, so that nothing counts but what the film has in another way.
// Run: node bench/equal.mjs [name,name], with names of bench/looks.mjs and bench/uses.mjs; "uses" takes all of these.
// KEEP=folder keeps the worst picture of each: preview, film, difference.
import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { buildApp, openSources } from './app.mjs'
import { createFilms } from './films.mjs'
import { likeness } from './likeness.mjs'

const AIM = 48
const wanted = process.argv[2]?.split(',')
const kept = process.env.KEEP
if (kept) mkdirSync(kept, { recursive: true })

const { startApp, folder, close } = await buildApp()
const sources = await openSources()
const { buildExportTimelinePayload } = await sources.ssrLoadModule('/common/export/payload.ts')
await sources.close()

const read = (args, input) =>
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...args], { input, maxBuffer: 2 ** 31 })
/** Pictures as films store them: what that takes from a page's picture is no difference. */
const RAW = ['-f', 'rawvideo', '-pix_fmt', 'yuv420p']
const FILMED = 'scale=out_color_matrix=bt709:out_range=tv:flags=area'

async function makeFilm(page, name, { state, fps = state.fps }) {
  const path = join(folder, 'film.mp4')
  const { canvasWidth: width, canvasHeight: height } = state
  const payload = buildExportTimelinePayload(state, { filmRate: fps })
  const encoder = { codecWord: 'h264', preset: 'veryfast', crf: 0 }
  const request = { jobId: name, payload, outputPath: path, width, height, fps, encoder }
  const result = await page.evaluate((request) => desktopApi.exportAPI.wysiwyg(request), request)
  if (!result.success) throw new Error(`${name}: ${result.error}`)
  return path
}

/** A project that only shows the film. */
function projectOf(path, { state, fps = state.fps }) {
  const { canvasWidth: width, canvasHeight: height, canvasSettings, projectDuration: duration } = state
  const url = `local-media://${encodeURIComponent(path)}`
  const clip = { id: 'film', type: 'video', mediaId: 'film', start: 0, duration }
  return {
    canvasWidth: width,
    canvasHeight: height,
    canvasSettings,
    fps,
    media: [{ id: 'film', name: 'film', type: 'video', path, url, fps, duration, width, height }],
    tracks: [{ id: 'film', name: 'film', type: 'video', clips: [clip] }],
  }
}

async function photographs(page, project, times) {
  const { canvasWidth: width, canvasHeight: height } = project
  await page.evaluate((project) => preview.show(project, true), project)
  const pictures = []
  for (const time of times) {
    await page.evaluate(async (time) => {
      preview.seek(time)
      await preview.api.settle()
      await preview.onScreen()
    }, time)
    const clip = { x: 0, y: 0, width, height }
    const picture = await page.screenshot({ clip, captureBeyondViewport: false })
    pictures.push(read(['-f', 'png_pipe', '-i', '-', '-vf', FILMED, ...RAW, '-'], picture))
  }
  return pictures
}

/** All of a frame, and what is around the square that differs most. */
function keep(name, size, pictures, { x, y }) {
  const [left, top] = [
    Math.max(0, Math.min(x - 96, size.width - 256)),
    Math.max(0, Math.min(y - 96, size.height - 256)),
  ]
  const parts = {
    part: `scale=in_color_matrix=bt709,format=rgb24,crop=256:256:${left}:${top},scale=768:768:flags=neighbor`,
    whole: 'scale=960:-2:in_color_matrix=bt709,format=rgb24',
  }
  for (const [part, filter] of Object.entries(parts)) {
    const tiled = ['-vf', `${filter},tile=3x1`, '-frames:v', '1', join(kept, `${name}-${part}.png`)]
    read([...RAW, '-s', `${size.width}x${size.height}`, '-i', '-', ...tiled], Buffer.concat(pictures))
  }
}

// Without a card, or one that is imitated, layers are mixed with more loss.
const app = await startApp({ devPage: 'preview', env: { ZRQ_GPU: 'no-zero-copy' } })
const { page } = app
const inDecibels = (value) => value.toFixed(1).padStart(5)
const rows = []
try {
  await page.waitForFunction('globalThis.preview')
  for (const [name, film] of Object.entries(createFilms(folder, wanted))) {
    const { state, parts, fps = state.fps } = film
    const size = { width: state.canvasWidth, height: state.canvasHeight }
    const path = await makeFilm(page, name, film)
    await page.setViewport(size)
    const frames = Object.values(parts).flat()
    const times = frames.map((frame) => frame / fps)
    const pagePictures = await photographs(page, state, times)
    const filmPictures = await photographs(page, projectOf(path, film), times)
    for (const [part, own] of Object.entries(parts)) {
      const found = own.map((frame) => {
        const [onPage, inFilm] = [pagePictures, filmPictures].map((all) => all[frames.indexOf(frame)])
        const { differences, ...like } = likeness(onPage, inFilm, size.width)
        return { frame, pictures: [onPage, inFilm, differences], ...like }
      })
      const [whole] = found.toSorted((one, other) => one.decibels - other.decibels)
      const [worst] = found.toSorted((one, other) => one.square.decibels - other.square.decibels)
      if (kept) keep(part.replaceAll(' ', '-'), size, worst.pictures, worst.square)
      const { x, y, decibels } = worst.square
      const square = `the worst square ${inDecibels(decibels)} dB (frame ${worst.frame} at ${x},${y})`
      const text = `${inDecibels(whole.decibels)} dB in frame ${whole.frame}, ${square}`
      console.log(`${part}: ${text}`)
      rows.push({ decibels: whole.decibels, name: part, text })
    }
  }
} finally {
  await app.stop()
  await close()
}
console.log(`\nThe least like ones first, aim ${AIM} dB`)
for (const { name, text } of rows.toSorted((one, other) => one.decibels - other.decibels))
  console.log(`${name.padEnd(24)} ${text}`)
