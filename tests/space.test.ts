/*
 * Draws tracks in the preview page of a running app and judges the result by its pixels. A test
 * builds clips, `frame` hands them to the page, moves to a time, waits for the drawing and has
 * FFmpeg turn a screenshot into bytes, which are then read at single places or compared as whole
 * pictures. The tests share one app and one picture file, so they have to run one after another.
 * The last test replaces that app with one that shows the editor window, where `frame` no longer
 * works.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { EditorState, TimelineClip, TimelineTrack } from '@/common/project'
import { CUBE_FILES, loadModelFromFile } from '@/ui/editor/space/testing'
import { type RunningApp, startApp } from './app'
import { click, ffmpeg, testFolder } from './helpers'
import './preview-page'

const folder = testFolder('space')
let app: RunningApp

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
})
// `app` is still unset if the start itself failed, hence the question mark.
afterAll(() => app?.stop())

/**
 * Reads `app` at each call, so it also works after the last test has put another app there.
 */
const photograph = async () => {
  const picture = await app.page.$('[data-preview-container]')
  return Buffer.from(await picture!.screenshot())
}
/** Red, green and blue bytes of a picture in the size of these tests. */
const pixelsOf = (file: string) =>
  ffmpeg('-i', file, '-vf', `scale=${size.width}:${size.height}`, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')

/**
 * Both the project's canvas and the size to which screenshots are scaled, so a position in the
 * project is the same position in the bytes, however large the window shows it. A picture has 640
 * * 360 * 3 = 691200 bytes.
 */
const size = { width: 640, height: 360 }
const trackOf = (clip: TimelineClip): TimelineTrack => ({
  id: `t-${clip.id}`,
  name: clip.id,
  type: 'video',
  clips: [clip],
})
const plane = (id: string, solidColor: string, props: object) =>
  trackOf({ id, type: 'solid', start: 0, duration: 4, enable3D: true, props: { solidColor, ...props } })

/** The picture at a time, in the film or while editing, as red, green and blue bytes. */
async function frame(
  tracks: TimelineTrack[],
  time: number,
  isFilm: boolean,
  media: EditorState['media'] = [],
): Promise<Buffer> {
  const state: Partial<EditorState> = {
    fps: 30,
    canvasWidth: size.width,
    canvasHeight: size.height,
    tracks,
    media,
  }
  // The order counts: the tracks must be there before the seek, and the picture is only taken once
  // the page has settled and the result is on the screen. Earlier, the screenshot could still hold
  // the picture before.
  await app.page.evaluate(
    async (state, time, isFilm) => {
      preview.show(state, isFilm)
      preview.seek(time)
      await preview.api.settle()
      await preview.onScreen()
    },
    ...([state, time, isFilm] as const),
  )
  // Each call overwrites the same file, so two calls must not run at once; callers await one
  // picture before they ask for the next.
  const file = join(folder, 'frame.png')
  writeFileSync(file, await photograph())
  return pixelsOf(file)
}

/**
 * Three bytes a pixel, row after row: the place 320, 180 begins at byte (180 * 640 + 320) * 3 =
 * 346560.
 */
const at = (picture: Buffer, x: number, y: number) => [
  ...picture.subarray((y * size.width + x) * 3).subarray(0, 3),
]
/** Share of the places that differ visibly. */
const difference = (one: Buffer, other: Buffer) =>
  one.reduce((sum, value, i) => sum + (Math.abs(value - other[i]!) > 8 ? 1 : 0), 0) / one.length

/** Share of the places where only one of them shows something. */
const differentCover = (one: Buffer, other: Buffer) =>
  one.reduce((sum, value, i) => sum + (value > 8 === other[i]! > 8 ? 0 : 1), 0) / one.length

const RED = [255, 0, 0]
const GREEN = [0, 255, 0]

test.each([true, false])('two planes cut each other where they meet (film: %s)', async (isFilm) => {
  const tilted = plane('tilted', '#ff0000', { rotationY: 45, scale: 50 })
  const flat = plane('flat', '#00ff00', { translateZ: 60, scale: 50 })
  // Both orders of the tracks must give the same picture. If the order decided instead of the
  // depth, one plane would cover the other on both sides of the seam.
  for (const tracks of [
    [tilted, flat],
    [flat, tilted],
  ]) {
    const picture = await frame(tracks, 1, isFilm)
    // They meet 60 pixels to the left of the middle, and 60 before the film: 64 in the picture.
    for (const y of [110, 180, 250]) {
      // Seen from 896 away (448 is half the way in the mask test), 60 becomes 60 * 896 / (896 -
      // 60), about 64. The places lie 4 pixels to either side of that seam, at 252 and 260, so its
      // smoothed edge does not count.
      expect(at(picture, 320 - 64 - 4, y)).toEqual(RED)
      expect(at(picture, 320 - 64 + 4, y)).toEqual(GREEN)
    }
  }
})

test('a film that is larger than its project shows a room as sharply as all else', async () => {
  // The returned bytes are not needed; the call leaves the room standing in the page, where its
  // canvas is measured.
  await frame([plane('tilted', '#ff0000', { rotationY: 45 }), plane('flat', '#00ff00', {})], 1, true)
  const [room, film] = await app.page.evaluate(() => [
    document.querySelector<HTMLCanvasElement>('[data-testid="space"]')!.width,
    document.querySelector('[data-preview-container]')!.getBoundingClientRect().width,
  ])
  // Without this the next check would say little: were the film shown at 640 pixels, a canvas of
  // the project's size would pass too.
  expect(film).toBeGreaterThan(size.width * 1.5)
  expect(Math.abs(room! - film!)).toBeLessThan(2)
})

test('a tilted plane stays where it is when others come into its room', async () => {
  const tilted = plane('tilted', '#ff0000', {
    rotationY: 50,
    rotationX: 20,
    translateZ: -80,
    posX: 60,
    scale: 60,
  })
  const alone = await frame([tilted], 1, true)
  // At a scale of 1 percent the companion covers about 6 by 4 pixels, far less than the limit
  // below. What differs beyond that comes from the tilted plane itself having moved or changed.
  const accompanied = await frame([tilted, plane('small', '#000000', { posX: -300, scale: 1 })], 1, true)
  // Two empty pictures would be equal as well, so the plane has to be seen first.
  expect(at(alone, 380, 180)).toEqual(RED)
  expect(difference(alone, accompanied)).toBeLessThan(0.004)
})

/**
 * The rectangle lies off the centre, so a shift, a crop or another colour changes the picture. The
 * encoding is needed because a bare # in the address would end its data.
 */
const half = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="640" height="360"><rect width="640" height="360" fill="#808080"/><rect x="200" y="90" width="100" height="90" fill="#c04020"/></svg>',
)}`

test.each<[string, Partial<TimelineClip>]>([
  ['of another temperature', { props: { simpleColor: { adjust: { color: { temperature: 60 } } } } }],
  ['cropped', { props: { cropLeft: 30, cropTop: 10 } }],
  [
    'with another format cut out',
    { props: { quality: { autoReframe: { enabled: true, targetAspect: '1:1' } } } },
  ],
  [
    'held steady',
    {
      stabilization: {
        status: 'applied',
        ...size,
        corrections: [{ time: 0, translateX: 40, translateY: 10, rotation: 5, scaleX: 1, scaleY: 1 }],
        cropRect: { x: 0.1, y: 0.1, width: 0.8, height: 0.8 },
      } as unknown as TimelineClip['stabilization'],
    },
  ],
  ['faded at its edges', { props: { vignette: 60 } }],
  ['of glass', { props: { refractionIndex: 3 } }],
  [
    'a colour, cropped',
    { type: 'solid', mediaId: undefined, props: { solidColor: '#3366cc', cropRight: 40 } },
  ],
])('a tilted picture looks the same when others come into its room: %s', async (_, { props, ...extra }) => {
  // `extra` comes after the defaults, so a case can change the type or drop the medium, but its
  // `props` are merged on their own: spread with the rest, they would replace the tilt and the
  // scale.
  const subject = trackOf({
    id: 'subject',
    type: 'image',
    mediaId: 'm',
    start: 0,
    duration: 4,
    enable3D: true,
    ...extra,
    props: { rotationY: 30, scale: 80, ...props },
  })
  const media: EditorState['media'] = [{ id: 'm', name: 'm', type: 'image', url: half, ...size }]
  const company = plane('small', '#000000', { posX: -300, posY: -170, scale: 1 })
  const alone = await frame([subject], 1, true, media)
  const accompanied = await frame([subject, company], 1, true, media)
  expect(difference(alone, accompanied)).toBeLessThan(0.01)
  // The same clip without what the case adds. It must differ from `alone` in more than 2 percent
  // of the bytes; otherwise an effect that is missing from both pictures would count as looking
  // the same.
  const plain = { ...subject.clips[0]!, props: { rotationY: 30, scale: 80 }, stabilization: undefined }
  expect(difference(alone, await frame([trackOf(plain)], 1, true, media))).toBeGreaterThan(0.02)
})

test.each([true, false])(
  'a picture keeps its light whatever is done to its layer (film: %s)',
  async (isFilm) => {
    const media: EditorState['media'] = [{ id: 'm', name: 'm', type: 'image', url: half, ...size }]
    // The red byte at 360, 220, a place right of and below the middle where the picture is plain
    // grey, away from its coloured rectangle. One byte is enough there, and a change of light
    // shows as a change of this number.
    const greyOf = async (acceptsLights: boolean, { props, ...more }: Partial<TimelineClip> = {}) => {
      const clip: TimelineClip = { id: 'lit', type: 'image', mediaId: 'm', start: 0, duration: 4, ...more }
      const all = { enable3D: true, rotationY: 30, scale: 80, acceptsLights, ...props }
      return at(await frame([trackOf({ ...clip, props: all })], 1, isFilm, media), 360, 220)[0]!
    }
    const lit = await greyOf(true)
    // Shows that the light does darken this place. If it did nothing, the comparisons below would
    // hold without proving anything.
    expect(await greyOf(false)).toBeGreaterThan(lit + 20)
    // Each change leaves the measured place itself uncovered. The transition lasts 1.2 seconds and
    // is looked at after 1, so it is still under way, five sixths through.
    const changes: Partial<TimelineClip>[] = [
      { props: { vignette: 20 } },
      { props: { mask: { enabled: true, presetId: 'circle' } } },
      { transitionIn: { type: 'wipe-left', duration: 1.2 } },
    ]
    for (const change of changes) expect(Math.abs((await greyOf(true, change)) - lit)).toBeLessThan(4)

    // The same grey as a solid colour, with its own reference value below. The props are merged by
    // hand, since those of `more` would otherwise replace the colour.
    const wall = (more: Partial<TimelineClip> = {}) =>
      greyOf(true, { type: 'solid', ...more, props: { solidColor: '#808080', ...more.props } })
    const litWall = await wall()
    const blur = {
      instanceId: 'b',
      effectId: 'gaussianBlur',
      name: 'b',
      enabled: true,
      order: 0,
      keyframes: {},
    }
    for (const change of [
      { props: { vignette: 20 } },
      { effectInstances: [{ ...blur, params: { radius: 3 } }] },
    ])
      expect(Math.abs((await wall(change)) - litWall)).toBeLessThan(4)
  },
)

test('a rough mirror shows a soft picture, without sand, also where a page draws nothing before it', async () => {
  // Empties the page, so that the frame below is the first thing it draws. The global is gone with
  // the old page and has to be awaited again.
  await app.page.reload()
  await app.page.waitForFunction('globalThis.preview')
  const stripes = `data:image/svg+xml,${encodeURIComponent(
    '<svg xmlns="http://www.w3.org/2000/svg" width="640" height="360"><pattern id="p" width="40" height="40" patternUnits="userSpaceOnUse"><path fill="#fff" d="M0 0h20v40H0z"/></pattern><rect width="640" height="360"/><rect width="640" height="360" fill="url(#p)"/></svg>',
  )}`
  const media: EditorState['media'] = [{ id: 'm', name: 'm', type: 'image', url: stripes, ...size }]
  const place = { scale: 60, posY: -20, translateZ: -33 }
  const fence = trackOf({
    id: 'fence',
    type: 'image',
    mediaId: 'm',
    start: 0,
    duration: 4,
    enable3D: true,
    props: place,
  })
  // Lies almost flat under the standing picture and is black, so brightness found on it comes from
  // the mirror image.
  const floor = { rotationX: 78, posY: 110, scale: 180, reflectivity: 80, roughness: 50 }
  for (const [standing, light] of [
    [plane('standing', '#ffffff', place), 60],
    [fence, 30],
  ] as const) {
    const picture = await frame([standing, plane('floor', '#000000', floor)], 1, true, media)
    // The red bytes of 50 rows with 100 places each, from 270, 300 on, which lies on the floor in
    // front of the standing picture.
    const mirrored = Array.from({ length: 50 }, (_, y) =>
      Array.from({ length: 100 }, (_, x) => at(picture, 270 + x, 300 + y)[0]!),
    )
    // A floor that mirrors nothing would be perfectly smooth, so some light has to arrive first.
    // Half of the fence is black, hence its lower limit.
    expect(Math.max(...mirrored.flat())).toBeGreaterThan(light)
    // Steps between neighbours in a row: `slice(1)` shifts the row by one, so `row[i]` is the
    // place to the left of `value`. That gives 99 steps a row and 4950 in all; grain would raise
    // their mean, while a soft blur keeps it low.
    const steps = mirrored.flatMap((row) => row.slice(1).map((value, i) => Math.abs(value - row[i]!)))
    expect(steps.reduce((sum, step) => sum + step, 0) / steps.length).toBeLessThan(1.5)
  }
})

test('a mask goes with a picture that comes nearer or is tilted', async () => {
  const media: EditorState['media'] = [{ id: 'm', name: 'm', type: 'image', url: half, ...size }]
  const still: TimelineClip = { id: 'c', type: 'image', mediaId: 'm', start: 0, duration: 4 }
  const draw = (more: Partial<TimelineClip>) => frame([trackOf({ ...still, ...more })], 1, true, media)
  const mask = { enabled: true, presetId: 'circle' }
  const whole = await draw({ props: { mask } })
  // Half the way to the viewer, it is seen twice as large.
  const near = { enable3D: true, translateZ: 448, scale: 50 }
  // Half the size seen twice as large must cover just what the flat picture covers. Only the cover
  // is compared, as light changes the brightness but not the outline.
  for (const acceptsLights of [false, true])
    expect(differentCover(whole, await draw({ props: { ...near, mask, acceptsLights } }))).toBeLessThan(0.01)
  const corners = [
    { x: 0, y: 0 },
    { x: 100, y: 0 },
    { x: 100, y: 100 },
    { x: 0, y: 100 },
  ]
  // This mask spans the whole picture and so must hide nothing. If it did not follow the tilt, it
  // would cut off parts of the picture, and the covers would differ.
  const bezierMasks = [{ id: 'all', name: 'Alles', vertices: corners, closed: true }]
  const props = { enable3D: true, rotationY: 40, scale: 80 }
  expect(differentCover(await draw({ props }), await draw({ props, bezierMasks }))).toBeLessThan(0.01)
})

test('fog thickens towards the far end of a tilted picture', async () => {
  const blue = `data:image/svg+xml,${encodeURIComponent(
    '<svg xmlns="http://www.w3.org/2000/svg" width="640" height="360"><rect width="640" height="360" fill="#00f"/></svg>',
  )}`
  const fog = { instanceId: 'e', effectId: 'fog-3d', name: 'Nebel', enabled: true, keyframes: {} }
  const ground = trackOf({
    id: 'ground',
    type: 'image',
    mediaId: 'm',
    start: 0,
    duration: 4,
    enable3D: true,
    props: { rotationX: 60 },
    effectInstances: [{ ...fog, params: { fogColor: '#ff0000' } }],
  })
  const picture = await frame([ground], 1, true, [{ id: 'm', name: 'm', type: 'image', url: blue, ...size }])
  // The picture has no red and the fog is pure red, so this byte tells how thick the fog is. The
  // top edge is tilted away; from there the values must fall twice by more than 10, which an even
  // haze would not do.
  const [far, middle, near] = [120, 180, 260].map((y) => at(picture, 320, y)[0]!)
  expect(far! - middle!).toBeGreaterThan(10)
  expect(middle! - near!).toBeGreaterThan(10)
})

test('a turning cube looks the same from each kind of file, while editing and in the film', async () => {
  // The files are read here in the test, and the finished model data goes to the page as part of
  // the clip.
  const cubes = await Promise.all(
    Object.entries(CUBE_FILES).map(async ([name, content]) => {
      const modelData = await loadModelFromFile({ name, content: new Blob([content]) })
      // Two keyframes, 0 at the start and 120 at second 4, so the cube stands differently at the
      // two times looked at.
      const turn = [0, 4].map((time) => ({ id: `k${time}`, time, value: time * 30 }))
      return trackOf({
        id: name,
        type: '3dModel',
        start: 0,
        duration: 4,
        modelData,
        props: { rotationX: 20, materialColor: '#4488cc' },
        keyframes: { rotationY: turn },
      })
    }),
  )
  const seen: Buffer[] = []
  for (const time of [0.5, 2]) {
    const pictures: Buffer[] = []
    for (const cube of cubes)
      for (const isFilm of [true, false]) pictures.push(await frame([cube], time, isFilm))
    // The film is larger than its project here, and has finer edges.
    for (const picture of pictures) expect(difference(picture, pictures[0]!)).toBeLessThan(0.004)
    seen.push(pictures[0]!)
  }
  const [blue] = [at(seen[1]!, 330, 180)]
  // The material #4488cc has 68 red and 204 blue, three times as much. Twice leaves room for the
  // shading, but a cube without its colour would fail.
  expect(blue![2]).toBeGreaterThan(blue![0]! * 2)
  // A cube that stands still would agree between all files too; this makes sure that it turns.
  expect(difference(seen[0]!, seen[1]!)).toBeGreaterThan(0.05)
})

test('a model file becomes a clip that is turned by hand', async () => {
  // The other tests need the preview page, so this one has to come last. The new app goes into the
  // shared variable, and `afterAll` stops it.
  await app.stop()
  app = await startApp({ devPage: 'editor-window' })
  const { page } = app
  const model = join(folder, 'Würfel.glb')
  writeFileSync(model, CUBE_FILES['Würfel.glb'])
  await page.waitForSelector('text/Noch keine Medien')
  app.chooseFiles([model])
  await click(page, 'button[title="Medien importieren"]')
  await click(page, '.track-drop-target [data-clip-id]')
  const turn = (await page.waitForSelector('input[aria-label="Drehen"]'))!
  // The mouse clicks at a place in the window, so the slider must be in view before its box is
  // measured.
  await turn.evaluate((input) => input.scrollIntoView({ block: 'center' }))
  const { x, y, width, height } = (await turn.boundingBox())!
  await page.mouse.click(x + width * 0.6, y + height / 2)
  const seen = join(folder, 'Vorschau.png')
  // Nothing here tells when the editor has drawn, so pictures are taken until one fits. At 50
  // pixels left and right of the middle, a turned cube shows two sides of unlike brightness.
  await vi.waitFor(async () => {
    writeFileSync(seen, await photograph())
    const picture = pixelsOf(seen)
    const sides = [270, 370].map((x) => at(picture, x, 180)[0]!)
    expect(sides[1]! - sides[0]!).toBeGreaterThan(30)
  })
})
