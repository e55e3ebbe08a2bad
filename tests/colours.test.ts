/*
 * Checks that the preview shows videos in the same colours as the exported film, whatever matrix,
 * range or label the files have. The setup makes one striped video for each kind of footage, puts
 * them one after another into a timeline and exports it once. Each test then shows one moment in
 * the preview, photographs it and compares its stripes with the same frame of the film. The last
 * test repeats this for two kinds in a second application with another graphics setting.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ExportMedia, ExportTimelinePayload, TimelineClip, TimelineTrack } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg } from './helpers'
import './preview-page'

const COLOURS = ['0x00ff00', '0xff0000', '0x0000ff', '0x808080', '0xe0a080']
/**
 * Six frames at 30 a second are 0.2 seconds, well within the 0.5 seconds that each video lasts.
 */
const FRAMES_EACH = 6
const FPS = 30

/**
 * One name serves for all three labels unless primaries or transfer are given, as PAL needs it.
 */
const labels = (matrix: string, primaries = matrix, transfer = matrix) => [
  ...['-colorspace', matrix, '-color_primaries', primaries, '-color_trc', transfer],
]
const FULL = ['-color_range', 'pc']
const VP9 = ['-c:v', 'libvpx-vp9', '-deadline', 'realtime', '-cpu-used', '8']

/**
 * The matrix is the one the pixels are really converted with, while the options hold what the file
 * says about itself. Without options the player has to judge by the picture alone. Fields in clip
 * are laid over the timeline clip.
 */
interface Footage {
  name: string
  lines: 360 | 720
  matrix: 'bt601' | 'bt709'
  pixels?: string
  options?: string[]
  clip?: Partial<TimelineClip>
}

/**
 * The position in this list decides the file name, the place in the timeline and the frame to
 * compare. The last test finds its entries by name.
 */
const footage: Footage[] = [
  { name: 'small, without a label', lines: 360, matrix: 'bt601' },
  { name: 'large, without a label', lines: 720, matrix: 'bt709' },
  { name: 'small, BT.709', lines: 360, matrix: 'bt709', options: labels('bt709') },
  { name: 'large, BT.709', lines: 720, matrix: 'bt709', options: labels('bt709') },
  { name: 'small, NTSC', lines: 360, matrix: 'bt601', options: labels('smpte170m') },
  { name: 'large, NTSC', lines: 720, matrix: 'bt601', options: labels('smpte170m') },
  { name: 'PAL', lines: 360, matrix: 'bt601', options: labels('bt470bg', 'bt470bg', 'smpte170m') },
  { name: 'half a label', lines: 720, matrix: 'bt601', options: ['-colorspace', 'smpte170m'] },
  { name: 'small, full range', lines: 360, matrix: 'bt601', pixels: 'yuvj420p', options: FULL },
  { name: 'large, full range', lines: 720, matrix: 'bt709', pixels: 'yuvj420p', options: FULL },
  {
    name: 'phone',
    lines: 720,
    matrix: 'bt601',
    pixels: 'yuvj420p',
    options: [...FULL, ...labels('smpte170m')],
  },
  { name: '10 bit', lines: 360, matrix: 'bt601', pixels: 'yuv420p10le' },
  {
    name: 'with an effect',
    lines: 360,
    matrix: 'bt601',
    clip: { props: { simpleColor: { adjust: { effects: { particles: 1 } } } } },
  },
  { name: 'mixed frames', lines: 360, matrix: 'bt601', clip: { frameBlending: 'frame-mix' } },
  { name: 'VP9', lines: 360, matrix: 'bt601', options: VP9 },
]

let app: RunningApp
let film: string
let payload: ExportTimelinePayload

function makeFootage(path: string, { lines, matrix, pixels = 'yuv420p', options = [] }: Footage) {
  // The width is shared among the stripes: 360 lines are 640 wide and give 128x360 each, 720 lines
  // give 256x720.
  const size = `${(lines * 16) / 9 / COLOURS.length}x${lines}`
  const stripes = COLOURS.flatMap((colour) => [
    ...['-f', 'lavfi', '-i', `color=${colour}:s=${size}:r=${FPS}:d=0.5,format=rgb24`],
  ])
  // The range has to fit the pixel format, since yuvj420p stands for full range.
  const range = pixels === 'yuvj420p' ? 'pc' : 'tv'
  const convert = `scale=out_color_matrix=${matrix}:out_range=${range},format=${pixels}`
  ffmpeg(...stripes, '-filter_complex', `hstack=${COLOURS.length},${convert}`, ...options, path)
}

beforeAll(async () => {
  // Without a card, or one that is imitated, videos are not shown in their colours.
  app = await startApp({ devPage: 'preview', env: { ZRQ_GPU: 'no-zero-copy' } })
  await app.page.waitForFunction('globalThis.preview')
  const folder = join(app.projectsRoot, 'colours')
  mkdirSync(folder, { recursive: true })
  const duration = FRAMES_EACH / FPS
  const media = footage.map((kind, i): ExportMedia => {
    const path = join(folder, `${i}.mp4`)
    makeFootage(path, kind)
    const size = { width: (kind.lines * 16) / 9, height: kind.lines }
    const url = toLocalMediaUrl(path)
    return { id: `m${i}`, name: kind.name, type: 'video', fps: FPS, duration: 0.5, url, ...size }
  })
  const clips = media.map(({ id }, i) => ({
    id: `c${i}`,
    type: 'video',
    mediaId: id,
    start: i * duration,
    duration,
    ...footage[i]!.clip,
  }))
  // The clips lie end to end, so the film lasts 15 × 0.2 = 3 seconds. Both sizes of footage are
  // 16:9 like the canvas, so the stripes fill it without bars.
  const [width, height, endSec] = [1280, 720, footage.length * duration]
  payload = {
    version: 2,
    media,
    unresolvedMedia: [],
    startSec: 0,
    endSec,
    durationSec: endSec,
    tracks: [{ id: 't', name: 't', type: 'video', clips }] as TimelineTrack[],
    canvasSettings: { width, height, fps: FPS, aspectRatio: '16:9', backgroundColor: '#000000' },
    editorState: { canvasWidth: width, canvasHeight: height, fps: FPS, proxyMode: 'full', duration: endSec },
  }
  film = join(folder, 'film.mp4')
  const request = { jobId: 'colours', payload, outputPath: film, width, height, fps: FPS }
  // The export runs in the page, where desktopApi lives, and gets its request as an argument.
  const result = await app.page.evaluate((request) => desktopApi!.exportAPI.wysiwyg(request), request)
  expect(result).toMatchObject({ success: true })
}, 300_000)
// If the start itself failed, app is still unset.
afterAll(() => app?.stop())

/** The colours in the middle of the stripes, as red, green and blue. */
function stripesOf(path: string, frame = 0): number[][] {
  // Takes two rows from the middle of the frame and shrinks them to one row with nine pixels for
  // each stripe. Taking the nearest pixel keeps neighbouring stripes from mixing. The comma inside
  // eq is escaped because a bare one would end the filter.
  const row = `select=eq(n\\,${frame}),crop=iw:2:0:ih/2,scale=${COLOURS.length * 9}:1:flags=neighbor`
  const codes = ffmpeg('-i', path, '-vf', row, '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')
  // Reads the fifth of the nine pixels, far from the borders. For the second stripe these are
  // bytes 39 to 41.
  return COLOURS.map((_, i) => [...codes.subarray((i * 9 + 4) * 3, (i * 9 + 5) * 3)])
}

/** The stripes of the present picture of a preview. */
async function shownStripes({ page }: RunningApp, time: number): Promise<number[][]> {
  const state = { ...payload.editorState, tracks: payload.tracks, media: payload.media, previewZoom: 100 }
  await page.evaluate(
    async (state, time) => {
      preview.show(state as Parameters<typeof preview.show>[0])
      preview.seek(time)
      // The screenshot may follow only when the sought picture is ready and on the screen,
      // otherwise it could show the one before.
      await preview.api.settle()
      await preview.onScreen()
    },
    state,
    time,
  )
  const path = join(app.projectsRoot, 'preview.png')
  await (await page.$('[data-preview-container]'))!.screenshot({ path: path as `${string}.png` })
  return stripesOf(path)
}

function expectAlike(shown: number[][], filmed: number[][]) {
  // Compares 15 codes, three for each stripe. The largest difference counts, so one wrong channel
  // is enough to fail.
  const different = shown.flat().map((code, i) => Math.abs(code - filmed.flat()[i]!))
  expect(Math.max(...different), `${shown.join(' | ')} became ${filmed.join(' | ')}`).toBeLessThan(6)
}

test.for(footage.map(({ name }, i) => [name, i] as const))('%s', async ([, i]) => {
  // The fourth of a clip's six frames keeps clear of its neighbours. For the third entry this is
  // frame 15, at 0.5 seconds.
  const frame = i * FRAMES_EACH + 3
  expectAlike(await shownStripes(app, frame / FPS), stripesOf(film, frame))
})

test('old television looks like its film where no graphics card puts pictures together', async () => {
  const { projectsRoot } = app
  // The second application shares the projects folder, because the payload points to the videos in
  // there. The film is still the one exported by the first.
  const plain = await startApp({ devPage: 'preview', projectsRoot, env: { ZRQ_GPU: 'no-compositing' } })
  try {
    await plain.page.waitForFunction('globalThis.preview')
    for (const name of ['small, NTSC', 'with an effect']) {
      const frame = footage.findIndex((kind) => kind.name === name) * FRAMES_EACH + 3
      expectAlike(await shownStripes(plain, frame / FPS), stripesOf(film, frame))
    }
  } finally {
    // afterAll stops only the shared application, so this one has to be stopped here even when a
    // comparison fails.
    await plain.stop()
  }
})
