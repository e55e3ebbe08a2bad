/*
 * Makes films of pictures that move by themselves or are very large, and reads the frames back
 * through FFmpeg as grey bytes. blinking() and medium() provide the sources, film() wraps tracks
 * into a payload and a request and returns the path of the finished file, and blinks holds the
 * rhythm expected of a blinking source, one entry a frame. The assertions look at brightness
 * alone, so the sources are drawn without colour.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { buildGraphicClip } from '@/common/graphics'
import { Desk, SECOND } from '@/common/graphics/testing'
import { toLocalMediaUrl } from '@/common/media/address'
import type { TimelineClip } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { makeFilm, payloadOf, requestOf } from './exports'
import { ffmpeg, prepareTests, testFolder } from './helpers'

const folder = testFolder('film-pictures')
const fps = 30
/** What films are made in too, so that FFmpeg takes the pictures of such a source. */
const HD = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709', '-color_range', 'tv']

let app: RunningApp
prepareTests(async () => {
  app = await startApp({ devPage: 'preview' })
})

const medium = (name: string, type: 'image' | 'video', width: number, height: number) => ({
  id: name,
  name,
  type,
  width,
  height,
  url: toLocalMediaUrl(join(folder, name)),
})

/** Makes a film of tracks, the upper ones first. */
async function film(
  name: string,
  tracks: object[][],
  media: object[],
  { width, height, seconds }: { width: number; height: number; seconds: number },
): Promise<string> {
  const outputPath = join(folder, `${name}.mp4`)
  const payload = payloadOf({ tracks, media, width, height, seconds, fps })
  const result = await makeFilm(app, requestOf(payload, outputPath, { jobId: name }))
  expect(result).toMatchObject({ success: true })
  return outputPath
}

/** A picture that is white and black, each for a quarter of a second. */
function blinking(name: string, ...options: string[]) {
  // geq gives even frames 230 and odd ones 20 at 4 frames a second, so the picture begins bright;
  // chroma at 128 keeps it grey.
  const picture = "color=black:s=100x100:r=4:d=2,geq=lum='if(mod(N,2),20,230)':cb=128:cr=128"
  ffmpeg('-f', 'lavfi', '-i', picture, ...options, join(folder, name))
  return medium(name, 'image', 100, 100)
}

/**
 * Frame 7 gives floor(28 / 30) = 0, bright, and frame 8 gives floor(32 / 30) = 1, dark. So frames
 * 0 to 7 and 15 to 22 are bright and the others dark.
 */
const blinks = Array.from({ length: fps }, (_, frame) => Math.floor((4 * frame) / fps) % 2 === 0)

const swinging = { posY: { type: 'custom', params: { __customCode: 'time % 1 < 0.5 ? -60 : 60' } } }

const movingSquare = () =>
  new Desk()
    .run('comp.settings', { width: 640, height: 360, background: 'transparent' })
    .run('layer.new.solid', { layerId: 'S', color: '#ffffff', size: [60, 60], position: [320, 80] })
    .run('prop.toggleAnimated', { layerId: 'S', path: 'transform/position', t: 0 })
    .run('prop.set', { layerId: 'S', path: 'transform/position', value: [320, 280], t: SECOND }).doc

/** What comes to a page later than its text. */
const LATE: [name: string, clip: object][] = [
  ['sticker', { type: 'sticker', mediaId: 'a.gif', props: { isGiphy: true, width: 100, height: 100 } }],
  ['gif', { type: 'image', mediaId: 'a.gif' }],
  ['webp', { type: 'image', mediaId: 'a.webp' }],
  ['png', { type: 'image', mediaId: 'a.png' }],
  ['title', { type: 'text', props: { text: 'MM', fontSize: 80, expressions: swinging } }],
  [
    'shape',
    { type: 'shape', props: { shapeType: 'rectangle', width: 60, height: 60, expressions: swinging } },
  ],
  ['graphic', buildGraphicClip({ doc: movingSquare() })!],
]

test('what moves by itself moves in the film, however late it begins', async () => {
  // Seven clips of a second each follow one another from 1.5 s on, which makes the film 8.5 s
  // long.
  const [width, height, first] = [640, 360, 1.5]
  const seconds = first + LATE.length
  const grey = `color=0x404040:s=${width}x${height}:r=${fps}:d=${seconds}`
  ffmpeg('-f', 'lavfi', '-i', grey, '-pix_fmt', 'yuv420p', ...HD, join(folder, 'grey.mp4'))
  const ground = { ...medium('grey.mp4', 'video', width, height), fps, duration: seconds }
  const over = LATE.map(([id, clip], i) => ({ ...clip, id, start: first + i, duration: 1 }) as TimelineClip)
  const path = await film(
    'moving',
    [over, [{ id: 'ground', type: 'video', mediaId: ground.id, start: 0, duration: seconds }]],
    [
      ground,
      blinking('a.gif'),
      blinking('a.webp', '-loop', '0', '-lossless', '1'),
      blinking('a.png', '-f', 'apng', '-plays', '0'),
    ],
    { width, height, seconds },
  )

  // Each frame shrinks to 32x18 averaged bytes, 576 in all, so the bytes at one offset in
  // successive frames follow one block of 20x20 pixels through time.
  const size = (width / 20) * (height / 20)
  const small = `scale=${width / 20}:${height / 20}:flags=area,format=gray`
  const greys = ffmpeg('-i', path, '-vf', small, '-f', 'rawvideo', '-')
  // Clip i owns the 30 frames from 45 + 30 * i. It moves if at least one block spans more than 80
  // grey levels between its darkest and its brightest frame.
  const moves = (_: unknown, i: number) => {
    const start = (first + i) * fps
    const changes = Array.from({ length: size }, (_, at) => {
      const shown = Array.from({ length: fps }, (_, frame) => greys[(start + frame) * size + at]!)
      return Math.max(...shown) - Math.min(...shown)
    })
    return Math.max(...changes) > 80
  }
  expect(LATE.filter(moves).map(([name]) => name)).toEqual(LATE.map(([name]) => name))

  // 288 + 16 = 304 is row 9, column 16 of the small frame: the block just below and to the right
  // of the centre, which the pictures cover.
  const middle = size / 2 + width / 40
  const frames = Array.from({ length: fps }, (_, frame) => frame)
  // Title, shape and graphic have no mediaId and no blinking to follow; the others must match
  // blinks frame by frame.
  for (const [i, [name, clip]] of LATE.entries())
    if ('mediaId' in clip)
      expect(
        frames.map((frame) => greys[((first + i) * fps + frame) * size + middle]! > 125),
        name,
      ).toEqual(blinks)
})

test('a moving picture behind the clips keeps the time of the film', async () => {
  const title = { type: 'text', duration: 1, props: { text: 'M', fontSize: 20 } }
  const payload = payloadOf({ tracks: [[title]], media: [], width: 320, height: 180, seconds: 1, fps })
  payload.canvasSettings.backgroundImage = blinking('behind.gif').url
  const path = join(folder, 'behind.mp4')
  expect(await makeFilm(app, requestOf(payload, path))).toMatchObject({ success: true })
  // The top left corner, away from the title, gives one byte a frame. Comparing whole lists also
  // demands that the film has exactly 30 frames.
  const greys = ffmpeg('-i', path, '-vf', 'crop=2:2:0:0,scale=1:1,format=gray', '-f', 'rawvideo', '-')
  expect([...greys].map((grey) => grey > 125)).toEqual(blinks)
})

test('a film into which a large photo is zoomed shows its single pixels', async () => {
  // One column in eight is bright. In the copy 1920 pixels wide such a column is about a quarter
  // of a pixel and blurs into grey, so the contrast below tells which file was drawn.
  const lines = "color=black:s=8000x4500,geq=lum='if(mod(X,8),20,230)':cb=128:cr=128"
  ffmpeg('-f', 'lavfi', '-i', lines, '-frames:v', '1', '-q:v', '2', join(folder, 'photo.jpg'))
  ffmpeg('-i', join(folder, 'photo.jpg'), '-vf', 'scale=1920:-1', join(folder, 'small.jpg'))
  const photo = medium('photo.jpg', 'image', 8000, 4500)
  // If 100 fills the 1920 pixels of the width, 417 makes the photo about 8006 wide, close to one
  // film pixel for each of its own 8000.
  const clip = {
    id: 'photo',
    type: 'image',
    mediaId: photo.id,
    start: 0,
    duration: 0.2,
    props: { scale: 417 },
  }
  const media = [{ ...photo, displayUrl: toLocalMediaUrl(join(folder, 'small.jpg')) }]
  const path = await film('photo', [[clip]], media, { width: 1920, height: 1080, seconds: 0.2 })
  const row = ffmpeg(
    '-i',
    path,
    '-frames:v',
    '1',
    '-vf',
    'crop=80:2:900:500,format=gray',
    '-f',
    'rawvideo',
    '-',
  )
  expect(Math.max(...row) - Math.min(...row)).toBeGreaterThan(100)
  // The first 80 bytes are the upper of the two rows and hold ten bright columns. Fewer than 25
  // bright pixels leaves room for columns two pixels wide, but not three.
  expect(row.subarray(0, 80).filter((grey) => grey > 100).length).toBeLessThan(25)
})
