/*
 * Exports one-second timelines through the app in many formats and measures what comes out. The
 * source film carries its frame number as a grey, so a colour read back tells which frame was
 * shown. Usually timelineOf builds the payload, render exports it, insists on success and returns
 * the path, and streamsOf or coloursAt read the file with ffprobe and ffmpeg. The last test
 * compares exported pictures with screenshots of the preview. All files land in one shared folder,
 * so names must differ wherever an older file could be mistaken for a new one.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { WysiwygExportRequest } from '@/common/export'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ExportTimelinePayload, TimelineClip, TimelineTrack } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { makeFilm, payloadOf, requestOf } from './exports'
import { ffmpeg, ffprobe } from './helpers'
import './preview-page'

let app: RunningApp
let folder: string
let numbered: string

const FPS = 30
const SIZE = { width: 320, height: 180 }

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  // Tests talk to the preview object of the page, so none may begin before it exists.
  await app.page.waitForFunction('globalThis.preview')
  folder = join(app.projectsRoot, 'film')
  mkdirSync(folder, { recursive: true })
  numbered = join(folder, 'numbered.mp4')
  // Luma is 20 + 4 × (N mod 50), which runs from 20 to 216 and stays within video range; frame 50
  // starts again at 20. Drawing at 32 × 18 and enlarging afterwards spares the slow calculation
  // for each pixel, and a colourless plane loses nothing by it.
  const grey = "color=black:s=32x18:r=30:d=6,geq=lum='20+4*mod(N,50)':cb=128:cr=128,scale=320x180"
  ffmpeg('-f', 'lavfi', '-i', grey, '-f', 'lavfi', '-i', 'sine=f=440:d=6', '-pix_fmt', 'yuv420p', numbered)
})
afterAll(() => app?.stop())

/** A second of a film whose frames show their numbers, as a small picture in the middle, with its sound. */
function timelineOf(fps = FPS): ExportTimelinePayload {
  // The clip begins one second into the source, so picture 0 shows frame 30. At half size it
  // covers 160 × 90 in the middle: the place (160, 90) lies on it, while (5, 5) sees the blue
  // ground.
  const clip = {
    id: 'c',
    type: 'video',
    mediaId: 'm',
    duration: 1,
    inPoint: 1,
    props: { scale: 50, text: '' },
  }
  const media = [{ id: 'm', name: 'm', type: 'video', fps: 30, duration: 6, url: toLocalMediaUrl(numbered) }]
  return payloadOf({ tracks: [[clip]], media, ...SIZE, fps, seconds: 1, background: '#0000ff' })
}

async function render(name: string, changes: Partial<WysiwygExportRequest> = {}, fps = FPS) {
  const outputPath = join(folder, name)
  // Where the changes name no encoder, the ending of the file's name settles the format, as the
  // .webm and .mxf cases below show.
  const result = await makeFilm(app, requestOf(timelineOf(fps), outputPath, changes))
  expect(result).toMatchObject({ success: true })
  return outputPath
}

/** Codec, frames and picture format of each stream. */
const streamsOf = (path: string) =>
  ffprobe(path, 'stream=codec_name,nb_read_packets,pix_fmt', '-count_packets').split('\n').filter(Boolean)

/**
 * The cue lies inside the single second that the film lasts.
 */
const SRT = '1\n00:00:00,500 --> 00:00:00,900\nHallo\n'

test.each<[string, Partial<WysiwygExportRequest>, string[]]>([
  ['a.webm', { subtitles: [{ text: SRT }] }, ['vp9,yuv420p,30', 'opus', 'webvtt']],
  [
    'b.mp4',
    {
      encoder: { codecWord: 'h265', hdrMode: 'hdr10' },
      subtitles: [{ text: SRT, language: 'de' }, { text: SRT }],
    },
    ['hevc,yuv420p10le,30', 'aac', 'mov_text', 'mov_text'],
  ],
  ['c.mov', { encoder: { codecWord: 'prores' } }, ['prores,yuv422p10le,30', 'pcm_s24le']],
  ['f.mxf', {}, ['mpeg2video,yuv422p,30', 'pcm_s24le']],
])('%s with %o has %j', async (name, changes, streams) => {
  const found = streamsOf(await render(name, changes))
  // Only beginnings are compared, because sound has a number of packets that is of no interest
  // here. A stream too few or too many makes the lists differ in length and fails as well.
  expect(found.map((stream, i) => stream.startsWith(streams[i]!))).toEqual(streams.map(() => true))
})

test.each(['tv.mp4', 'tv.mov', 'tv.mxf'])('%s has the rate that television means by 29.97', async (name) => {
  const film = await render(name, {}, 29.97)
  const facts = ffprobe(film, 'stream=r_frame_rate,nb_read_packets', '-select_streams', 'v', '-count_packets')
  // 30000/1001 is about 29.97003, not exactly the 29.97 that was asked for. One second at that
  // rate is 29.97 pictures, which makes 30.
  expect(facts).toContain('30000/1001,30')
})

/** Red, green, blue and alpha of a place in each picture of a file. */
function coloursAt(path: string, x: number, y: number, decoder: string[] = []): number[][] {
  // Conversion to RGBA comes before the crop, since a single pixel can not be cut exactly from
  // planes with halved colour. With passthrough no picture is repeated or dropped, so the list has
  // one entry for each stored picture.
  const place = [
    '-vf',
    `format=rgba,crop=1:1:${x}:${y}`,
    '-fps_mode',
    'passthrough',
    '-f',
    'rawvideo',
    '-pix_fmt',
    'rgba',
    '-',
  ]
  // A decoder is an option of the input and only counts if it stands before -i.
  const bytes = ffmpeg(...decoder, '-i', path, ...place)
  return Array.from({ length: bytes.length / 4 }, (_, i) => [...bytes.subarray(i * 4, i * 4 + 4)])
}

/** What a frame of the source shows everywhere. */
const greyOf = (frame: number) => Math.round(((20 + 4 * (frame % 50) - 16) * 255) / 219)

/** How far each picture is from the frame that belongs there; the next frame is 5 away. */
const offs = (colours: number[][], frameOf: (i: number) => number) =>
  Math.max(...colours.map(([red], i) => Math.abs(red! - greyOf(frameOf(i)))))

test.each([
  ['see-through.webm', ['-c:v', 'libvpx-vp9']],
  ['see-through.mov', []],
])('%s can lie over other films', async (name, decoder) => {
  const encoder = { codecWord: name.endsWith('.mov') ? 'prores' : 'vp9' }
  const film = await render(name, { transparent: true, encoder })
  // ffmpeg's own VP9 decoder leaves out the alpha plane, which is why the WebM case names
  // libvpx-vp9. Without it the corner would seem opaque.
  const places = (x: number, y: number) => coloursAt(film, x, y, decoder).map(([, , , alpha]) => alpha! > 250)
  expect(places(5, 5)).toEqual(Array(30).fill(false))
  expect(places(160, 90)).toEqual(Array(30).fill(true))
})

test.each([
  ['', 320],
  [' of another shape', 240],
])(
  'a film whose width was rounded is as bright at its edges, also where a clip dissolves into one%s',
  async (_, width) => {
    // 320 × 180 brought to a height of 120 would be 213.33 wide, and the film gets 214. A picture
    // scaled to the exact width would leave the last column partly uncovered and darker.
    const payload = timelineOf()
    const path = join(folder, `${width}.mp4`)
    ffmpeg('-i', numbered, '-vf', `crop=${width}:180`, '-crf', '1', path)
    payload.media.push({ ...payload.media[0]!, id: 'n', url: toLocalMediaUrl(path) })
    const clip = { type: 'video', duration: 0.5 }
    const transitionIn = { type: 'dissolve', duration: 1 }
    // Both clips show the same source frame at any moment: at 0.5 s the first would be at 1 + 0.5
    // and the second is at 1.5. The dissolve therefore mixes equal greys, and a difference between
    // edge and middle can only come from the scaling.
    payload.tracks[0]!.clips = [
      { ...clip, id: 'a', mediaId: 'm', start: 0, inPoint: 1 },
      { ...clip, id: 'b', mediaId: 'n', start: 0.5, inPoint: 1.5, transitionIn },
    ] as TimelineClip[]
    const encoder = { codecWord: 'h265', crf: 12 }
    const film = await render(`rounded${width}.mp4`, {
      payload,
      encoder,
      scaleTo: { width: 214, height: 120 },
    })
    const middle = coloursAt(film, 107, 60)
    // Beside the narrower one there is only half of the other.
    const edges = [[107, 119] as const, ...(width === SIZE.width ? [[213, 60] as const] : [])]
    for (const [x, y] of edges)
      for (const [i, [red]] of coloursAt(film, x, y).entries())
        expect(Math.abs(red! - middle[i]![0]!)).toBeLessThan(4)
  },
)

test('players are told the chapters of a film', async () => {
  const chapters = [
    { startMs: 0, endMs: 400, title: 'Am Meer' },
    { startMs: 400, endMs: 1000, title: 'Im Wald; danach' },
  ]
  // A semicolon has a meaning of its own in ffmpeg's metadata files, so the second title must come
  // back whole. The captions are there because they are a text track too, next to the chapters.
  const film = await render('chapters.mp4', { chapters, subtitles: [{ text: SRT }] })
  const found = ffprobe(film, 'chapter=start_time:chapter_tags=title')
  expect(found.split('\n')).toEqual(['0.000000,Am Meer', '0.400000,Im Wald; danach'])
})

test('a picture that changes slowly does not count as one that stands still', async () => {
  // Up to source frame 49, each picture is only about 5 of 255 brighter than the one before.
  const result = await makeFilm(app, requestOf(timelineOf(), join(folder, 'slow.webm')))
  expect(result).toMatchObject({ success: true, movingFrames: 11 })
})

test('an animation shows the frames of its own times, and lasts as long as the film', async () => {
  const gif = await render('g.gif', {}, 15)
  const middle = coloursAt(gif, 160, 90)
  expect(middle.length).toBe(15)
  // At 15 pictures a second each step skips one source frame: picture 3 belongs to frame 36. A
  // neighbouring frame is already about 5 away and fails.
  expect(offs(middle, (i) => 30 + 2 * i)).toBeLessThan(5)
  // GIF counts delays in hundredths of a second, and 1/15 s is 6.67 of them. Fifteen delays of 7
  // would last 1.05 s, so the rounding has to even out over the film.
  expect(Number(ffprobe(gif, 'format=duration'))).toBeCloseTo(1, 1)
})

test.each<[string, Partial<WysiwygExportRequest>, number[]]>([
  ['png', { transparent: true }, [0, 0, 0, 0]],
  ['exr', {}, [0, 0, 255, 255]],
])('an archive of %s pictures with %o has every frame, on its ground', async (kind, changes, ground) => {
  // The names of the changes are part of the file's name, for instance pngtransparent.zip.
  const archive = await render(`${kind}${Object.keys(changes)}.zip`, {
    ...changes,
    encoder: { codecWord: kind },
  })
  const unpacked = join(folder, `${kind}${Object.keys(changes)}`)
  execFileSync('unzip', ['-q', archive, '-d', unpacked])
  expect(readdirSync(unpacked).length).toBe(30)
  const pictures = join(unpacked, `frame_%05d.${kind}`)
  expect(coloursAt(pictures, 5, 5)[20]).toEqual(ground)
  // Frame 30 has luma 140, which is grey 144 on a screen. Counted as light that is 255 × (144 /
  // 255)^2.2, about 73. The limit of 3 for the other format is less than the distance to the next
  // frame.
  const middle = coloursAt(pictures, 160, 90)
  // This format counts light; the others what a screen is sent.
  if (kind === 'exr') expect(Math.abs(middle[0]![0]! - 255 * (greyOf(30) / 255) ** 2.2)).toBeLessThan(6)
  else expect(offs(middle, (i) => 30 + i)).toBeLessThan(3)
})

test('a pass for other programs shows where surfaces look, also in a film', async () => {
  const payload = { ...timelineOf(), renderPass: 'normal' as const }
  const flash = { id: 'w', type: 'effect' as const, effectId: 'white-flash', start: 0, duration: 1 }
  // The effect lies on the first track, over everything and for the whole second. The expected
  // colours contain nothing of it, since a pass describes surfaces and not looks.
  payload.tracks = [{ id: 'looks', name: 'looks', type: 'effect', clips: [flash] }, ...payload.tracks]
  const video = await render('normal.mp4', { payload })
  // Compression shifts colours a little, so the film gets a tolerance of 5; the pictures in the
  // archive below must match exactly.
  for (const [x, y, blue] of [
    [5, 5, 255],
    [160, 90, 0],
  ] as const)
    for (const colour of coloursAt(video, x, y))
      for (const [i, expected] of [128, 128, blue].entries())
        expect(Math.abs(colour[i]! - expected)).toBeLessThan(5)
  const film = await render('normal.zip', { payload })
  const picture = join(folder, 'normal.png')
  // With -p, unzip writes the one named picture to its output instead of unpacking the archive.
  writeFileSync(picture, execFileSync('unzip', ['-p', film, 'frame_00001.png']))
  expect(coloursAt(picture, 5, 5)).toEqual([[128, 128, 255, 255]])
  expect(coloursAt(picture, 160, 90)).toEqual([[128, 128, 0, 255]])
})

test.each(['in the film', 'in a composition'])('passes tell of shadows and depth %s', async (where) => {
  const made = timelineOf()
  const [clip] = made.tracks[0]!.clips
  const params = { offsetX: 60, offsetY: 0, blur: 0, opacity: 100 }
  // The constant sepia stands further down, which works because this body runs only after the
  // whole module was evaluated. Only its general form is used here; effect and parameters are
  // replaced.
  const effectInstances = [{ ...sepia, effectId: 'dropShadow', params }]
  const tracks = [
    { ...made.tracks[0]!, clips: [{ ...clip!, effectInstances, props: { scale: 50, translateZ: 500 } }] },
  ]
  const inner = {
    ...clip!,
    id: 'n',
    type: 'precomp' as const,
    compositionId: 'inner',
    mediaId: undefined,
    props: {},
  }
  const about = { duration: 1, resolution: SIZE, frameRate: FPS, backgroundColor: '#000000' }
  const compositions = [{ id: 'inner', name: 'inner', tracks, ...about }]
  // The same tracks are either the film itself or the content of a composition that one clip
  // shows. Both must give the same greys.
  const shown = where === 'in the film' ? tracks : [{ ...made.tracks[0]!, clips: [inner] }]
  const film = {
    ...made,
    tracks: shown,
    editorState: { ...made.editorState, compositions },
  } as ExportTimelinePayload
  for (const [renderPass, greys] of [
    ['shadow', [255, 0, 0, 255]],
    ['depth', [191, 191, 0, 0]],
  ] as const) {
    const archive = await render(`${renderPass} ${where}.zip`, { payload: { ...film, renderPass } })
    const picture = join(folder, `${renderPass}.png`)
    writeFileSync(picture, execFileSync('unzip', ['-p', archive, 'frame_00001.png']))
    // The shadow is moved 60 to the right. 100 lies on the clip but left of the shadow, 200 on
    // both, 280 only on the shadow, and 310 beside both, so the two passes must differ at 100 and
    // 280 in just this way.
    expect([100, 200, 280, 310].map((x) => coloursAt(picture, x, 90)[0]![0])).toEqual(greys)
  }
})

/**
 * The drawing has to be encoded, because a bare # would end the data and begin a fragment.
 */
const picture = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="320" height="180"><rect width="320" height="180" fill="#468"/><circle cx="120" cy="90" r="60" fill="#fc8"/></svg>',
)}`
/**
 * Handles of zero length make the edges between corners straight.
 */
const corner = (x: number, y: number) => ({ x, y, inX: 0, inY: 0, outX: 0, outY: 0 })
const triangle = {
  id: 'k',
  name: 'k',
  closed: true,
  vertices: [corner(10, 10), corner(90, 50), corner(10, 90)],
}
const shape = { shapeType: 'star', width: 120, height: 120 }
const sepia = { instanceId: 'e', effectId: 'sepia', name: 'Sepia', enabled: true, params: {}, keyframes: {} }
const inner = { id: 'i', type: 'image', mediaId: 'p', start: 0, duration: 9, props: { rotation: 30 } }

/** One clip of each kind and way to draw it. */
const KINDS: Partial<TimelineClip>[] = [
  { type: 'video', mediaId: 'm' },
  { type: 'image', mediaId: 'p', props: { scale: 70, rotation: 12, opacity: 80 } },
  { type: 'text', props: { text: 'Am Meer', fontSize: 60, color: '#ffee88' } },
  { type: 'shape', props: { shape, fill: { type: 'solid', color: '#ff4466' } } },
  { type: 'solid', props: { solidColor: '#22aa66', scale: 50 } },
  { type: 'sticker', props: { emoji: '🌊', fontSize: 90 } },
  { type: 'precomp', compositionId: 'nested' },
  { type: 'image', mediaId: 'p', bezierMasks: [triangle] },
  { type: 'image', mediaId: 'p', blendMode: 'difference' },
  { type: 'image', mediaId: 'p', effectInstances: [sepia] },
  {
    type: 'image',
    mediaId: 'p',
    props: { posX: -60 },
    keyframes: { posX: [0, 1].map((time) => ({ id: `${time}`, time, value: time * 200 - 60 })) },
  },
]

/** Likeness of two pictures, 1 for equal ones. */
function likeness(one: string, other: string): number {
  // ffmpeg reports the likeness on its error output, so that has to be captured here.
  const { stderr } = spawnSync('ffmpeg', ['-i', one, '-i', other, '-lavfi', 'ssim', '-f', 'null', '-'], {
    encoding: 'utf8',
  })
  // Without a result this is NaN, which is not above any limit, so a failed comparison counts as
  // unlike.
  return Number(/All:([\d.]+)/.exec(stderr)?.[1])
}

test('every kind of clip looks in the film as in the preview', async () => {
  const payload = timelineOf()
  const length = 0.2
  // Each kind gets 0.2 s, that is 6 frames, one after another on a single track.
  const clips = KINDS.map((clip, i) => ({ id: `k${i}`, start: i * length, duration: length, ...clip }))
  // The ground shows through wherever a clip is small, masked or half transparent, and gives the
  // blend mode something to mix with.
  const ground = { id: 'g', type: 'solid', start: 0, duration: 9, props: { solidColor: '#335577' } }
  const track = (id: string, clips: object[]) => ({ id, name: id, type: 'video', clips }) as TimelineTrack
  const nested = {
    id: 'nested',
    name: 'n',
    duration: 9,
    frameRate: 30,
    backgroundColor: '#222222',
    resolution: SIZE,
    tracks: [track('i', [inner])],
  }
  const end = KINDS.length * length
  // timelineOf is made for one second, so its end has to move too, or most kinds would be cut off.
  Object.assign(payload, { tracks: [track('t', clips), track('g', [ground])], endSec: end, durationSec: end })
  payload.media.push({
    id: 'p',
    name: 'p',
    type: 'image',
    url: picture,
    ...SIZE,
  } as (typeof payload.media)[0])
  Object.assign(payload.editorState, { duration: end, compositions: [nested] })
  const archive = await render('kinds.zip', { payload })

  const state = { ...payload.editorState, tracks: payload.tracks, media: payload.media, previewZoom: 100 }
  await app.page.evaluate((state) => preview.show(state as Parameters<typeof preview.show>[0], true), state)
  const alike: number[] = []
  for (const i of KINDS.keys()) {
    // This is the frame in the middle of each kind's time, away from the cuts: 3 for the first, 9
    // for the second.
    const frame = Math.round((i + 0.5) * length * FPS)
    // The order matters: a screenshot taken before the page has settled and painted could still
    // show the time before.
    await app.page.evaluate(async (time) => {
      preview.seek(time)
      await preview.api.settle()
      await preview.onScreen()
    }, frame / FPS)
    const [shown, filmed] = [join(folder, `shown${i}.png`), join(folder, `filmed${i}.png`)]
    const canvas = (await app.page.$('[data-preview-container]'))!
    await canvas.screenshot({ path: shown as `${string}.png` })
    // The archive counts from 1, so frame 3 is in frame_00004.png.
    const name = `frame_${`${frame + 1}`.padStart(5, '0')}.png`
    writeFileSync(filmed, execFileSync('unzip', ['-p', archive, name]))
    alike.push(likeness(shown, filmed))
  }
  // Unlike kinds are listed with their number and value, so one run names all of them instead of
  // stopping at the first.
  expect(alike.map((value, i) => (value > 0.98 ? 'alike' : `${KINDS[i]!.type} ${i}: ${value}`))).toEqual(
    KINDS.map(() => 'alike'),
  )
})
