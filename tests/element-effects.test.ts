/*
 * Runs the app once and checks that visual effects on clips come out as expected, by reading
 * colours at chosen pixels. A test builds an editor state from small, mostly pure red clips, then
 * shows it in the preview page and takes a screenshot, or exports it to an mp4. Both ways end in
 * raw RGB bytes of a 640 by 360 frame, so the same index sums serve for either. The tests share
 * one page and one project folder, so they have to run one after another, and exported films need
 * names of their own.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { WysiwygExportRequest } from '@/common/export'
import { buildGraphicClip } from '@/common/graphics'
import { Desk } from '@/common/graphics/testing'
import { toLocalMediaUrl } from '@/common/media/address'
import type {
  Composition,
  EditorState,
  EffectInstance,
  MediaItem,
  TimelineClip,
  TimelineTrack,
} from '@/common/project'
import { type RunningApp, startApp } from './app'
import { ffmpeg } from './helpers'
import './preview-page'

const canvas = { width: 640, height: 360 }
/** How far from the frame's middle each kind of clip lies. */
const PLACES: Record<string, [x: number, y: number]> = {
  text: [-200, -90],
  shape: [0, -90],
  solid: [200, -90],
  sticker: [-200, 90],
  graphic: [0, 90],
  precomp: [200, 90],
}

/**
 * Both are set in beforeAll, so code that runs while the tests are being collected must not read
 * them.
 */
let app: RunningApp
let film: string

beforeAll(async () => {
  // Notebooks show everything larger; a film has pixels of its own.
  const env = { ZRQ_SCREENS: '{1920x1080 devicePixelRatio=1.5}' }
  app = await startApp({ devPage: 'preview', env })
  // The page has to have put its `preview` object in place before a test calls it.
  await app.page.waitForFunction('globalThis.preview')
  const folder = join(app.projectsRoot, 'film')
  mkdirSync(folder, { recursive: true })
  film = join(folder, 'red.mp4')
  // A film is rarely as large as the frame that it fills.
  ffmpeg('-f', 'lavfi', '-i', 'color=0xff0000:s=160x90:r=30:d=2', '-pix_fmt', 'yuv420p', film)
})
afterAll(() => app.stop())

/**
 * The effect's id serves as its instance id too, so a clip that carried the same effect twice
 * would have two instances with one id.
 */
const effect = (effectId: string, params: Record<string, unknown> = {}): EffectInstance => ({
  instanceId: effectId,
  effectId,
  name: effectId,
  enabled: true,
  params,
  keyframes: {},
})

const RED_DOT = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64"><rect width="64" height="64" fill="red"/></svg>')}`

/** Everything that the page itself draws, red without effects. */
function redClips(effects: EffectInstance[]): TimelineClip[] {
  // The solid covers the whole canvas. With scale 25 below, the graphic is 160 by 90 pixels, small
  // enough to keep clear of its neighbours.
  const graphic = buildGraphicClip({
    doc: new Desk()
      .run('comp.settings', { ...canvas, background: 'transparent' })
      .run('layer.new.solid', { color: '#ff0000' }).doc,
    duration: 2,
    canvas,
  })!
  // Each key becomes the clip's id and its type, and must have a place in PLACES. The order
  // matters as well: tests that take the first clip as their title count on `text` being first.
  const kinds: Record<string, Partial<TimelineClip>> = {
    text: { props: { text: '█', color: '#ff0000', fontSize: 90 } },
    shape: {
      props: {
        shape: { shapeType: 'rectangle', width: 100, height: 100 },
        fill: { type: 'solid', color: '#ff0000' },
      },
    },
    solid: { props: { solidColor: '#ff0000', scale: 25 } },
    sticker: { props: { stickerSrc: RED_DOT, fontSize: 90 } },
    graphic: { ...graphic, props: { ...graphic.props, scale: 25 } },
    precomp: { compositionId: 'inner', props: { scale: 25 } },
  }
  // The place is written after the clip's own props so that it wins over a posX or posY among
  // them. All clips get the same effects array.
  return Object.entries(kinds).map(([kind, { props, ...clip }]) => {
    const [posX, posY] = PLACES[kind]!
    return {
      ...clip,
      id: kind,
      type: kind as TimelineClip['type'],
      start: 0,
      duration: 2,
      props: { ...props, posX, posY },
      effectInstances: effects,
    }
  })
}

/**
 * A function, because `film` has no path until beforeAll has run. The id `m` is what the clips'
 * mediaId refers to, so a test can swap in another film by keeping that id.
 */
const media = (): MediaItem[] => [
  {
    id: 'm',
    name: 'm',
    type: 'video',
    fps: 30,
    duration: 2,
    width: 160,
    height: 90,
    url: toLocalMediaUrl(film),
  } as MediaItem,
]

const VIDEO: TimelineClip = { id: 'v', type: 'video', mediaId: 'm', start: 0, duration: 2 }
/**
 * One track for each clip, since the clips overlap in time.
 */
const tracksOf = (clips: TimelineClip[]): TimelineTrack[] =>
  clips.map((clip) => ({ id: `t-${clip.id}`, name: clip.id, type: 'video', clips: [clip] }))

/** With `within` in the composition that the clips may show. */
function stateOf(clips: TimelineClip[], within = [VIDEO]): Partial<EditorState> {
  // It is as large as the canvas, so a precomp clip with scale 25 shows it at 160 by 90. By
  // default it holds just the red film and thus looks red.
  const inner = {
    id: 'inner',
    name: 'Innen',
    ...canvas,
    fps: 30,
    duration: 2,
    tracks: tracksOf(within),
  } as unknown as Composition
  // The composition goes along even when no clip shows it.
  return {
    fps: 30,
    canvasWidth: canvas.width,
    canvasHeight: canvas.height,
    tracks: tracksOf(clips),
    media: media(),
    compositions: [inner],
  }
}

/** Which of red, green and blue there are. */
type Picture = Record<string, string>

/** The frame as the preview shows it. */
async function photograph(state: Partial<EditorState>): Promise<Buffer> {
  // The order counts: the state is shown, the time moved into the clips, and the page left to
  // finish both before its box is measured. The scale says how many page pixels one pixel of the
  // canvas takes up, for instance 2 when the container is 1280 wide.
  const box = await app.page.evaluate(async (state) => {
    preview.show(state)
    preview.seek(0.5)
    await preview.api.settle()
    await preview.onScreen()
    const { left, top, width } = document.querySelector('[data-preview-container]')!.getBoundingClientRect()
    return { left, top, scale: width / 640 }
  }, state)
  // Cuts out just the preview's frame, so nothing else on the page gets into the picture.
  const clip = { x: box.left, y: box.top, width: 640 * box.scale, height: 360 * box.scale }
  const png = await app.page.screenshot({ clip })
  return ffmpegPixels(png)
}

/** The colours in the middle of each clip. */
const previewed = async (state: Partial<EditorState>) => coloursOf(await photograph(state))

/**
 * Scales the screenshot back to 640 by 360, whatever the screen's density, giving 640 * 360 * 3 =
 * 691200 bytes. The png is overwritten each time, so two photographs must not be taken at once.
 */
const ffmpegPixels = (png: Uint8Array) => {
  const file = join(app.projectsRoot, 'film', 'shot.png')
  writeFileSync(file, png)
  return ffmpeg('-i', file, '-vf', 'scale=640:360', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')
}

const coloursOf = (pixels: Buffer): Picture =>
  Object.fromEntries(
    Object.entries(PLACES).map(([kind, [x, y]]) => {
      // Places count from the middle of the frame, bytes from its top left corner. For the text at
      // [-200, -90] that is (90 * 640 + 120) * 3 = 173160, its red byte, with green and blue after
      // it. Codes above 127 count as present, which leaves room for losses in video coding: red
      // gives `r`, its inverse `gb`, and black an empty string.
      const at = ((180 + y) * 640 + 320 + x) * 3
      return [kind, [0, 1, 2].map((channel) => (pixels[at + channel]! > 127 ? 'rgb'[channel] : '')).join('')]
    }),
  )

async function filmed(state: Partial<EditorState>, name: string): Promise<string> {
  const outputPath = join(app.projectsRoot, 'film', `${name}.mp4`)
  // Only the first of the two seconds is exported, which makes 30 frames at 30 fps; tests that
  // walk through a whole film rely on that number.
  const request = {
    jobId: name,
    outputPath,
    ...canvas,
    fps: 30,
    payload: {
      version: 2,
      tracks: state.tracks,
      media: state.media,
      unresolvedMedia: [],
      canvasSettings: { ...canvas, fps: 30, aspectRatio: '16:9', backgroundColor: '#000000' },
      editorState: {
        canvasWidth: 640,
        canvasHeight: 360,
        fps: 30,
        proxyMode: 'full',
        duration: 2,
        compositions: state.compositions,
      },
      startSec: 0,
      endSec: 1,
      durationSec: 1,
    },
  } as unknown as WysiwygExportRequest
  // A film made with stale frames could still look right at the one time a test reads, so their
  // number must be zero too.
  const result = await app.page.evaluate((request) => desktopApi!.exportAPI.wysiwyg(request), request)
  expect(result).toMatchObject({ success: true, staleFrames: 0 })
  return outputPath
}

/**
 * Gives a single frame as raw bytes. A time of 0.5 means frame 15 at 30 fps.
 */
const pixelsAt = (film: string, time: number) =>
  ffmpeg('-ss', `${time}`, '-i', film, '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')

const all = (colour: string) => Object.fromEntries(Object.keys(PLACES).map((kind) => [kind, colour]))

test('every kind of clip shows its effects, in preview and film alike', async () => {
  const plain = stateOf(redClips([]))
  expect(await previewed(plain)).toEqual(all('r'))
  // Red (255, 0, 0) inverted is (0, 255, 255), hence `gb` below. An effect that was skipped would
  // leave `r`.
  const inverted = stateOf(redClips([effect('invert')]))
  expect(await previewed(inverted)).toEqual(all('gb'))
  expect(coloursOf(pixelsAt(await filmed(inverted, 'inverted'), 0.5))).toEqual(all('gb'))
})

test('a title with an effect that was cut is there in each picture of a film', async () => {
  const [title] = redClips([effect('invert')])
  // The two pieces meet at 0.5, so the export runs across the cut at frame 15.
  const pieces = [0, 0.5].map((start) => ({ ...title!, id: `title-${start}`, start, duration: 0.5 }))
  const path = await filmed(stateOf(pieces), 'pieces')
  const film = ffmpeg('-i', path, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')
  const [x, y] = PLACES.text!
  const middle = 3 * ((180 + y) * 640 + 320 + x)
  // Takes the blue byte at the title's middle from all 30 frames. Blue is there only if the title
  // is drawn and inverted: black and plain red both have none. A film with too few frames fails as
  // well, since a missing byte turns the minimum into NaN.
  const blue = Array.from({ length: 30 }, (_, frame) => film[3 * frame * 640 * 360 + middle + 2]!)
  expect(Math.min(...blue)).toBeGreaterThan(127)
})

test('the films in a composition go on being shown with its first effect, and without it again', async () => {
  const [plain, inverted] = [[], [effect('invert')]].map((effects) =>
    stateOf(redClips(effects).filter(({ id }) => id === 'precomp')),
  ) as [Partial<EditorState>, Partial<EditorState>]
  await photograph(plain)
  // Holds on to the canvas element itself. Were it replaced when the effect arrives, the colours
  // could still be right, but this handle would no longer be connected to the document.
  const shown = (await app.page.$('[data-preview-container] canvas'))!
  expect(await previewed(inverted)).toMatchObject({ precomp: 'gb' })
  expect(await shown.evaluate((canvas) => canvas.isConnected)).toBe(true)
  expect(await previewed(plain)).toMatchObject({ precomp: 'r' })
})

test('a small composition with an effect also shows a title that has one', async () => {
  const [title] = redClips([effect('invert')])
  const [nest] = redClips([effect('invert')]).filter(({ id }) => id === 'precomp')
  // Large and in the middle, so the title lies under the point where the composition's colour is
  // read.
  const within = { ...title!, props: { ...title!.props, fontSize: 400, posX: 0, posY: 0 } }
  const pieces = [0, 0.5].map((start) => ({ ...nest!, id: `nest-${start}`, start, duration: 0.5 }))
  // The title is inverted once by itself and once with the composition, so red turns to cyan and
  // back to red. If just one of the two effects were applied, the result would be `gb`.
  const state = stateOf(pieces, [within])
  expect(await previewed(state)).toMatchObject({ precomp: 'r' })
  // The first picture of the second piece.
  expect(coloursOf(pixelsAt(await filmed(state, 'both'), 0.5))).toMatchObject({ precomp: 'r' })
})

test.each(['linearWipe', 'gradientWipe'])('%s goes over what is seen of each kind of clip', async (id) => {
  const pixels = await photograph(stateOf(redClips([effect(id)])))
  // Looks at the red byte 18 pixels to either side of each middle: the left must be wiped and the
  // right still there. An upright edge laid over the whole frame would cross it at one x, and
  // could not split clips at both -200 and 200.
  const sides = Object.entries(PLACES).map(([kind, [x, y]]) => [
    kind,
    ...[-18, 18].map((way) => pixels[((180 + y) * 640 + 320 + x + way) * 3]! > 127),
  ])
  expect(sides).toEqual(Object.keys(PLACES).map((kind) => [kind, false, true]))
})

test('a composition is wiped from edge to edge, wherever the title in it stands', async () => {
  const [title] = redClips([])
  const wiped = { compositionId: 'inner', effectInstances: [effect('linearWipe', { transition: 80 })] }
  const pixels = await photograph(stateOf([{ ...VIDEO, ...wiped, type: 'precomp' }], [title!, VIDEO]))
  // 80 percent of 640 is 512, so the edge must fall between the two points. The title lies far to
  // the left and must not shift it.
  expect([480, 540].map((x) => pixels[(180 * 640 + x) * 3]! > 127)).toEqual([false, true])
})

test.each(['ccCylinder', 'ccSphere', 'optics-compensation', 'power-pin'])(
  '%s leaves each kind of clip where it stands',
  async (id) => expect(await previewed(stateOf(redClips([effect(id)])))).toEqual(all('r')),
)

test.each(['the film', 'a composition with an effect'])(
  'a shadow falls beyond a small picture, what is left of a cropped one and a cut-out, in %s',
  async (where) => {
    const shadow = effect('dropShadow', { offsetX: 40, offsetY: 0, blur: 0, color: '#00ff00', opacity: 100 })
    // Corners in percent: (0, 0), (50, 0), (50, 100), (0, 100), which is the left half of the
    // picture.
    const halves = [0, 50, 50, 0].map((x, i) => ({ x, y: i < 2 ? 0 : 100 }))
    const mask = { id: 'left', name: 'Links', vertices: halves, closed: true, mode: 'add', opacity: 100 }
    const small = (id: string, posY: number, props = {}, changes = {}) => ({
      id,
      type: 'video' as const,
      mediaId: 'm',
      start: 0,
      duration: 2,
      props: { scale: 25, posY, ...props },
      effectInstances: [shadow],
      ...changes,
    })
    // At scale 25 the whole picture reaches from -80 to 80 around the middle, and its shadow, 40
    // further right, stands alone from 80 to 120. The other two end at 0, so theirs stands alone
    // from 0 to 40. Hence the points 100 and 20; at -20 all three show the picture itself.
    const clips = [
      small('whole', -120),
      small('cropped', 0, { cropRight: 50 }),
      small('cut', 120, {}, { bezierMasks: [mask] }),
    ]
    const isNested = where !== 'the film'
    const nest = {
      ...VIDEO,
      type: 'precomp' as const,
      compositionId: 'inner',
      effectInstances: [effect('invert')],
    }
    const state = isNested ? stateOf([nest], clips) : stateOf(clips)
    /** In the middle, and as far to the right as each picture's shadow alone reaches. */
    const seen = (pixels: Buffer) =>
      [-120, 0, 120].map((y, i) =>
        [-20, i ? 20 : 100]
          .map((x) => ((180 + y) * 640 + 320 + x) * 3)
          .map((at) => [0, 1, 2].map((c) => (pixels[at + c]! > 127 ? 'rgb'[c] : '')).join('')),
      )
    // The nest inverts what it holds: the red picture becomes `gb` and the green shadow `rb`.
    const expected = Array(3).fill(isNested ? ['gb', 'rb'] : ['r', 'g'])
    expect(seen(await photograph(state))).toEqual(expected)
    expect(seen(pixelsAt(await filmed(state, `shadows-${isNested}`), 0.5))).toEqual(expected)
  },
)

test('a moving clip lies in each frame of a film where it belongs, and its masked effect with it', async () => {
  // The effect names its mask by id, so `right` has to match the mask that is put on the clip
  // below.
  const [shape] = redClips([{ ...effect('invert'), maskIds: ['right'] }]).filter(({ id }) => id === 'shape')
  const vertices = [
    [50, 0],
    [100, 0],
    [100, 100],
    [50, 100],
  ].map(([x, y]) => ({ x: x!, y: y! }))
  const mask = { id: 'right', name: 'Rechts', vertices, closed: true, mode: 'add', opacity: 100 }
  // From -300 to 300 in one second is 600 pixels, or 20 for each of the 30 frames.
  const posX = [0, 1].map((time) => ({ id: `k${time}`, time, value: -300 + 600 * time, easing: 'linear' }))
  const moving = {
    ...shape,
    bezierMasks: [mask],
    keyframes: { posX },
    props: { ...shape!.props, posY: 0 },
  } as unknown as TimelineClip
  const path = await filmed(stateOf([moving]), 'moving')
  const all = ffmpeg('-i', path, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')
  // Row 180 of each frame, which crosses the shape because its posY is set to 0.
  const rows = Array.from({ length: 30 }, (_, frame) =>
    all.subarray((frame * 360 + 180) * 640 * 3, (frame * 360 + 181) * 640 * 3),
  )
  // Where red ends and its inverse begins: in the middle of the shape.
  const edges = rows.map((row) => row.findIndex((code, i) => i % 3 === 2 && code > 127 && row[i - 2]! < 128))
  // An edge is the index of a blue byte, so taking off 2 and dividing by 3 gives the pixel. The
  // shape's middle starts at 320 - 300 = 20 and moves on by 20, up to 600 in frame 29. The
  // precision of -0.7 allows 10^0.7 / 2, about 2.5 pixels, far less than one frame's step, so a
  // picture from a neighbouring frame fails. A row without an edge gives -1 and fails too.
  expect(edges.map((edge) => (edge - 2) / 3)).toEqual(
    edges.map((_, frame) => expect.closeTo(20 + 20 * frame, -0.7)),
  )
})

test('a clip with more pixels than the film is seen whole in a composition with an effect', async () => {
  const large = join(app.projectsRoot, 'film', 'large.mp4')
  // Red on the left half and blue on the right. A corner cut out at the frame's own 640 by 360
  // pixels would be red all over, so it could not pass for the whole picture.
  const halves = 'color=0xff0000:s=1920x1080:r=30:d=2,drawbox=x=960:w=960:h=1080:color=0x0000ff:t=fill'
  ffmpeg('-f', 'lavfi', '-i', halves, '-pix_fmt', 'yuv420p', large)
  const state = stateOf([
    {
      id: 'nest',
      type: 'precomp',
      compositionId: 'inner',
      start: 0,
      duration: 2,
      effectInstances: [effect('invert')],
    },
  ])
  // Keeps the id `m`, so the film inside the composition is now the large one.
  state.media = [{ ...media()[0]!, width: 1920, height: 1080, url: toLocalMediaUrl(large) }]
  const colours = (pixels: Buffer) =>
    [0.1, 0.45, 0.55, 0.9].flatMap((x) =>
      [0.1, 0.9].map((y) => {
        // The points at 0.45 and 0.55 are columns 288 and 352, which hold the border between the
        // colours to within 32 pixels of the middle.
        const at = (Math.round(360 * y) * 640 + Math.round(640 * x)) * 3
        return [0, 1, 2].map((c) => (pixels[at + c]! > 127 ? 'rgb'[c] : '')).join('')
      }),
    )
  // The points go column by column, top and bottom, so the first four lie on the left. Inverted,
  // red gives `gb` and blue `rg`.
  expect(colours(pixelsAt(await filmed(state, 'whole'), 0.5))).toEqual([
    ...Array(4).fill('gb'),
    ...Array(4).fill('rg'),
  ])
})

test.each([
  ['arc', {}],
  ['reshape', {}],
  ['gradientRamp', { cropLeft: 25 }],
  ['linearWipe', {}],
  ['vignette', {}],
  ['power-pin', {}],
])('a small composition under %s, with %o, looks as a film in its place does', async (effectId, crop) => {
  const tones = join(app.projectsRoot, 'film', 'tones.mp4')
  ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=640x360:r=30:d=2,gblur=6', '-pix_fmt', 'yuv420p', tones)
  const props = { scale: 40, posX: 150, posY: 80, ...crop }
  const small = { props, effectInstances: [effect(effectId)] }
  const nest: TimelineClip = { ...VIDEO, id: 'nest', type: 'precomp', compositionId: 'inner', ...small }
  const pictures: Buffer[] = []
  // The same film with the same props and effect, first as a clip of its own and then through the
  // composition, which shows nothing else.
  for (const clip of [{ ...VIDEO, ...small }, nest]) {
    const state = stateOf([clip])
    state.media = [{ ...media()[0]!, width: 640, height: 360, url: toLocalMediaUrl(tones) }]
    pictures.push(await photograph(state))
  }
  // Both are photographs of the preview; `filmed` here is the picture of the film clip and hides
  // the export function of that name.
  const [filmed, nested] = pictures as [Buffer, Buffer]
  // Counts colour bytes that differ by more than 40. Fewer than one in a hundred may, that is
  // under 6912 of 691200, which forgives slight differences in scaling but not a shifted or
  // differently shaped picture.
  const unlike = filmed.reduce((sum, code, i) => sum + (Math.abs(code - nested[i]!) > 40 ? 1 : 0), 0)
  expect(unlike / filmed.length).toBeLessThan(0.01)
})

test('the next piece of a logo has its outline before its turn comes', async () => {
  const { page } = app
  const failures: string[] = []
  // Listens before the pieces are shown, so that errors thrown while they are prepared are caught
  // as well.
  page.on('pageerror', (error) => failures.push(String(error)))
  const outline = effect('stroke', { color: '#00ff00', width: 40, position: 'outside' })
  const piece = { type: 'image' as const, mediaId: 'logo', duration: 1, effectInstances: [outline] }
  const clips = [0, 1].map((start) => ({ ...piece, id: `logo-${start}`, start }))
  const logo = { id: 'logo', name: 'Logo', type: 'image', width: 64, height: 64, url: RED_DOT } as MediaItem
  // The preview stands at 0.5, in the first piece, while the second starts at 1. Both lie on one
  // track, one right after the other.
  await photograph({ ...stateOf([]), media: [logo], tracks: [{ ...tracksOf([VIDEO])[0]!, clips }] })
  // Until then it is hidden.
  await page.waitForFunction(() =>
    [...document.querySelectorAll<HTMLCanvasElement>('canvas[layoutsubtree]')].some((canvas) => {
      // Reads a single pixel to the right of the middle. Green without red is the outline: the
      // logo itself is red, and an empty canvas has no green. Hidden canvases keep their pixels,
      // so this can be read before the piece is seen.
      const { width, height } = canvas
      const [red, green] = canvas.getContext('2d')!.getImageData(0.8 * width, height / 2, 1, 1).data
      return getComputedStyle(canvas).visibility === 'hidden' && green! > 127 && red! < 128
    }),
  )
  expect(failures).toEqual([])
})
