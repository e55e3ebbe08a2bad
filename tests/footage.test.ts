import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  type AssetRecord,
  type ExportTimelinePayload,
  type MediaItem,
  mediaItemOfAsset,
  type TimelineTrack,
} from '@/common/project'
import { buildExportTimelinePayload } from '@/ui/export/exportPayload'
import { type RunningApp, startApp } from './app'
import { heicOf } from './heic'
import { ffmpeg } from './helpers'
import './preview-page'

const [WIDTH, HEIGHT, FPS, SECONDS] = [640, 360, 30, 1]
const COLOURS = ['0x40c040', '0xc04040', '0x4040c0', '0x808080', '0xe0a080']
/** Frames of each clip in the film, beginning with the source's first. */
const SHOWN = 18

interface Kind {
  name: string
  /** From the pictures with their sound, as a file without a loss. */
  options: string[]
  /** How far colours may be off: small films that don't name theirs are shown in those of old television. */
  steps?: number
  /** Its pictures begin a moment after its sound, or some are missing. */
  isUncounted?: true
  input?: string[]
  /** Seconds at which it is heard. */
  beep?: number
}

const x264 = ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '12']
const plain = [...x264, '-pix_fmt', 'yuv420p']
const x265 = (pixels: string, more = '') => [
  ...['-c:v', 'libx265', '-preset', 'ultrafast', '-crf', '12', '-pix_fmt', pixels],
  ...['-tag:v', 'hvc1', '-x265-params', `log-level=none${more}`],
]
const hdr = (transfer: string) => [
  '-vf',
  `scale=out_color_matrix=bt709:out_range=tv,format=yuv444p,zscale=tin=bt709:pin=bt709:min=bt709:rin=tv:t=${transfer}:p=bt2020:m=bt2020nc:npl=203:r=tv,format=yuv420p10le`,
  ...x265('yuv420p10le', `:colorprim=bt2020:transfer=${transfer}:colormatrix=bt2020nc`),
]
const vpx = (codec: string) => [
  ...['-pix_fmt', 'yuv420p'],
  '-c:v',
  codec,
  '-crf',
  '12',
  '-b:v',
  '3M',
  '-deadline',
  'realtime',
  '-cpu-used',
  '8',
  '-threads',
  '1',
]
const HALVES = ['-vf', 'tinterlace=interleave_top,fieldorder=tff', '-flags', '+ilme+ildct']
const fast60 = ['-vf', 'fps=60', '-c:v', 'ffv1']

const SEE_THROUGH = `format=yuva444p10le,geq=lum='lum(X,Y)':cb='cb(X,Y)':cr='cr(X,Y)':a='if(lt(X,${(WIDTH / 5) * 4}),1023,0)'`

const kinds: Kind[] = [
  { name: 'h264.mp4', options: plain },
  { name: 'Größe 100% #1 [neu] & „alt“; 2?.mp4', options: plain },
  {
    name: 'upright.mp4',
    options: ['-c', 'copy', '-metadata:s:v', 'rotate=90'],
    input: ['-vf', 'transpose=clock', ...plain],
  },
  {
    name: 'variable.mp4',
    isUncounted: true,
    options: ['-vf', "select='not(between(n,4,7))'", '-vsync', 'vfr', ...plain],
  },
  { name: 'open-groups.mp4', options: [...plain, '-x264-params', 'open-gop=1:keyint=6:scenecut=0'] },
  { name: '444.mp4', options: [...x264, '-pix_fmt', 'yuv444p'] },
  { name: 'odd.mov', options: ['-vf', 'scale=641:361', '-c:v', 'png'] },
  { name: 'hevc.mp4', options: x265('yuv420p') },
  { name: 'ten-bit.mp4', options: x265('yuv420p10le') },
  { name: 'pq.mov', options: hdr('smpte2084'), steps: 14 },
  { name: 'hlg.mov', options: hdr('arib-std-b67'), steps: 14 },
  { name: 'av1.mp4', options: ['-c:v', 'libsvtav1', '-preset', '12', '-crf', '20', '-pix_fmt', 'yuv420p'] },
  { name: 'vp9.webm', options: [...vpx('libvpx-vp9'), '-c:a', 'libopus'] },
  { name: 'vp8.webm', options: [...vpx('libvpx'), '-c:a', 'libvorbis'] },
  {
    name: 'prores.mov',
    steps: 14,
    options: ['-c:v', 'prores_ks', '-pix_fmt', 'yuv422p10le', '-c:a', 'pcm_s24le'],
  },
  {
    name: 'see-through.mov',
    steps: 14,
    options: ['-vf', SEE_THROUGH, '-c:v', 'prores_ks', '-profile:v', '4444'],
  },
  { name: 'animation.mov', options: ['-c:v', 'qtrle', '-pix_fmt', 'argb'] },
  { name: 'dnxhr.mov', options: ['-c:v', 'dnxhd', '-profile:v', 'dnxhr_hq', '-pix_fmt', 'yuv422p'] },
  { name: 'tape.mxf', options: ['-c:v', 'mpeg2video', '-q:v', '2', '-pix_fmt', 'yuv422p', '-r', '30'] },
  { name: 'camera.mts', options: [...plain, '-c:a', 'ac3'] },
  { name: 'disc.mpg', options: ['-c:v', 'mpeg2video', '-q:v', '2', '-c:a', 'mp2'] },
  {
    name: 'windows.wmv',
    steps: 14,
    isUncounted: true,
    options: ['-c:v', 'wmv2', '-q:v', '2', '-c:a', 'wmav2'],
  },
  { name: 'old.avi', steps: 14, isUncounted: true, options: ['-c:v', 'mpeg4', '-q:v', '2', '-c:a', 'mp3'] },
  {
    name: 'camera.avi',
    steps: 14,
    options: ['-c:v', 'mjpeg', '-q:v', '2', '-pix_fmt', 'yuvj422p', '-c:a', 'pcm_s16le'],
  },
  {
    name: 'flash.flv',
    steps: 14,
    options: ['-c:v', 'flv', '-q:v', '2', '-c:a', 'mp3', '-ar', '44100'],
  },
  { name: 'halves.mp4', options: [...HALVES, ...plain], input: fast60 },
  { name: 'halves.mpg', options: [...HALVES, '-c:v', 'mpeg2video', '-q:v', '2'], input: fast60 },
  {
    name: 'analogue.avi',
    steps: 14,
    // It says nowhere that these are halves.
    options: [
      '-vf',
      'tinterlace=interleave_top,setfield=prog',
      '-c:v',
      'mjpeg',
      '-q:v',
      '2',
      '-pix_fmt',
      'yuvj422p',
      '-c:a',
      'pcm_s16le',
    ],
    input: fast60,
  },
  { name: 'wide-pixels.mp4', options: ['-vf', 'scale=480:360,setsar=4/3', ...plain] },
  { name: 'recording.mkv', options: [...plain, '-c:a', 'aac'] },
  {
    name: 'fragments.mp4',
    options: [...plain, '-bf', '2', '-movflags', 'frag_keyframe+empty_moov'],
    // Nothing in such a file takes back that its coders delay pictures more than sound: all players hear it so early.
    beep: 0.255,
  },
  { name: 'late-start.mkv', options: [...plain, '-output_ts_offset', '1.4'] },
]
const photos = ['photo.png', 'photo.jpg', 'photo.tif', 'photo.bmp', 'photo.webp', 'photo.heic', 'tiles.heic']

let app: RunningApp
let film: string
let filmPictures: Buffer
let payload: ExportTimelinePayload
let media: MediaItem[]

const isPhoto = (name: string) => photos.includes(name)
const startOf = (i: number) => (i * SHOWN) / FPS

beforeAll(async () => {
  app = await startApp({ devPage: 'preview', env: { ZRQ_GPU: 'no-zero-copy' } })
  await app.page.waitForFunction('globalThis.preview')
  const folder = join(app.projectsRoot, 'Quellen')
  mkdirSync(folder, { recursive: true })
  const source = join(folder, 'source.mkv')
  const stripe = `s=${WIDTH / COLOURS.length}x${HEIGHT - 60}:r=${FPS}:d=${SECONDS}`
  ffmpeg(
    ...COLOURS.flatMap((colour) => ['-f', 'lavfi', '-i', `color=${colour}:${stripe},format=gbrp`]),
    ...['-f', 'lavfi', '-i', `color=black:s=16x2:r=${FPS}:d=${SECONDS},format=gbrp`],
    ...['-f', 'lavfi', '-i', `aevalsrc='between(t,0.3,0.4)*sin(3000*t)':s=48000:d=${SECONDS}`],
    ...[
      '-filter_complex',
      `hstack=5[c];[5]geq=r='30+7*N':g='30+7*N':b='30+7*N',scale=${WIDTH}:60:flags=neighbor,setsar=1[n];[n][c]vstack`,
    ],
    ...['-c:v', 'ffv1', '-c:a', 'pcm_s16le', source],
  )
  const matrix = ['-colorspace', 'smpte170m', '-color_primaries', 'bt709', '-color_trc', 'bt709']
  for (const { name, options, input = [] } of kinds) {
    const first = join(folder, 'first.mkv')
    if (input.length) ffmpeg('-i', source, ...input, first)
    const labels = /hdr|pq|hlg/.test(name) ? [] : matrix
    ffmpeg('-i', input.length ? first : source, ...labels, ...options, join(folder, name))
  }
  for (const name of photos)
    if (!name.endsWith('.heic')) ffmpeg('-i', source, '-frames:v', '1', '-q:v', '1', join(folder, name))
  heicOf(join(folder, 'photo.png'), join(folder, 'photo.heic'))
  heicOf(join(folder, 'photo.png'), join(folder, 'tiles.heic'), { columns: 2, rows: 2 })

  const names = [...kinds.map(({ name }) => name), ...photos]
  const projectPath = await app.page.evaluate(async () => {
    const project = await desktopApi!.projectAPI.create('Film')
    if (!project.success) throw new Error(project.error)
    return project.projectPath
  })
  const ids: string[] = []
  for (const name of names) {
    const path = join(folder, name)
    const answer = await app.page.evaluate(
      (project, path) => desktopApi!.assetAPI.import(project, path, 'copy'),
      ...([projectPath, path] as const),
    )
    if (!answer.success) throw new Error(`${name}: ${answer.error}`)
    ids.push(answer.uuid)
  }
  let assets: AssetRecord[] = []
  do {
    await new Promise((resolve) => setTimeout(resolve, 1000))
    const list = await app.page.evaluate((project) => desktopApi!.assetAPI.list(project), projectPath)
    assets = ids.map((id) => (list.assets as Record<string, AssetRecord>)[id]!)
  } while (assets.some(({ needs_proxy, proxy_available }) => needs_proxy && !proxy_available))
  media = assets.map((asset) => mediaItemOfAsset(asset.uuid, asset, projectPath, undefined))
  const duration = SHOWN / FPS
  const clips = media.map(({ id, type }, i) => ({
    id: `c${i}`,
    type,
    mediaId: id,
    start: startOf(i),
    duration,
  }))
  const tracks = [{ id: 't', name: 't', type: 'video', clips }] as TimelineTrack[]
  const canvasSettings = { width: WIDTH, height: HEIGHT, fps: FPS } as never
  payload = buildExportTimelinePayload({
    tracks,
    media,
    fps: FPS,
    canvasWidth: WIDTH,
    canvasHeight: HEIGHT,
    canvasSettings,
  })
  film = join(folder, 'film.mp4')
  const request = { jobId: 'footage', payload, outputPath: film, width: WIDTH, height: HEIGHT, fps: FPS }
  // One question that is open for minutes would be given up.
  await app.page.evaluate((request) => {
    void desktopApi!.exportAPI.wysiwyg(request).then((result) => Object.assign(globalThis, { result }))
  }, request)
  const result = await (await app.page.waitForFunction('globalThis.result', { timeout: 300_000 })).jsonValue()
  expect(result).toMatchObject({ success: true })
  const wanted = LOOKED_AT.map((frame) => `eq(mod(n\\,${SHOWN})\\,${frame})`).join('+')
  filmPictures = picturesOf(film, [`select=${wanted}`])
}, 900_000)
afterAll(async () => {
  await app?.stop()
})

/** Frames of each clip that are looked at. */
const LOOKED_AT = [1, 10]

/** Pictures of a film or a photo, one behind the other. */
const picturesOf = (path: string, filters: readonly string[] = []) =>
  ffmpeg(
    ...['-i', path, '-vf', [...filters, `scale=${WIDTH}:${HEIGHT}`].join(), '-vsync', 'passthrough'],
    ...['-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'],
  )

/** The colours of the stripes, and the number that the frame shows. */
function readPicture(pictures: Buffer, index = 0) {
  const from = index * WIDTH * HEIGHT * 3
  const at = (x: number, y: number) => {
    const pixel = from + (y * WIDTH + x) * 3
    return [...pictures.subarray(pixel, pixel + 3)]
  }
  const stripes = COLOURS.map((_, i) => at(((i + 0.5) * WIDTH) / COLOURS.length, 220))
  return { stripes, number: Math.round((at(WIDTH / 2, 30)[1]! - 30) / 7) }
}

const furthest = (one: number[][], other: number[][]) =>
  Math.max(...one.flat().map((code, i) => Math.abs(code - other.flat()[i]!)))

test.for(
  [...kinds, ...photos.map((name): Kind => ({ name, options: [] }))].map(
    (kind, i) => [kind.name, i, kind] as const,
  ),
)('%s', async ([name, i, { steps = 8, isUncounted }]) => {
  for (const [look, frame] of LOOKED_AT.entries()) {
    const state = { ...payload.editorState, tracks: payload.tracks, media, previewZoom: 100 }
    await app.page.evaluate(
      async (state, time) => {
        preview.show(state as unknown as Parameters<typeof preview.show>[0])
        preview.seek(time)
        await preview.api.settle()
        await preview.onScreen()
      },
      state,
      startOf(i) + frame / FPS,
    )
    const path = join(app.projectsRoot, 'preview.png')
    await (await app.page.$('[data-preview-container]'))!.screenshot({ path: path as `${string}.png` })
    const shown = readPicture(picturesOf(path))
    const filmed = readPicture(filmPictures, i * LOOKED_AT.length + look)
    const text = `preview ${JSON.stringify(shown)}, film ${JSON.stringify(filmed)}`
    const wanted = COLOURS.map((colour) =>
      [2, 4, 6].map((at) => Number.parseInt(colour.slice(at, at + 2), 16)),
    )
    if (name === 'see-through.mov') wanted[4] = [0, 0, 0]
    expect(furthest(shown.stripes, filmed.stripes), text).toBeLessThan(7)
    expect(furthest(filmed.stripes, wanted), text).toBeLessThan(steps)
    expect(Math.abs(filmed.number - shown.number), text).toBeLessThan(isUncounted ? 2 : 1)
    if (!isPhoto(name) && !isUncounted) expect(filmed.number, text).toBe(frame)
  }
})

test('every beep is heard where it belongs', () => {
  const samples = new Int16Array(
    new Uint8Array(ffmpeg('-i', film, '-ac', '1', '-ar', '8000', '-f', 's16le', '-')).buffer,
  )
  const late = kinds.flatMap(({ name, isUncounted, beep = 0.3 }, i) => {
    const from = Math.round(startOf(i) * 8000)
    const at =
      samples.subarray(from, from + (SHOWN / FPS) * 8000).findIndex((level) => Math.abs(level) > 3000) / 8000
    return Math.abs(at - beep) < (isUncounted ? 2 : 1) / FPS ? [] : [`${name}: ${at.toFixed(3)}`]
  })
  expect(late).toEqual([])
})
