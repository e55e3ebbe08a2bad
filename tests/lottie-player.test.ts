/*
 * Compares the editor's own drawing of an animation with that of lottie-web, in both directions:
 * graphics written here and played there, and files as other programs write them. The page plays
 * each case at one moment and shows both pictures, one above the other; `strayPixels` photographs
 * them and counts the pixels that do not match. The helpers in the second half build small Lottie
 * files out of layers and shapes. All tests draw in the same page, so they depend on running one
 * after another.
 */
import { execFileSync } from 'node:child_process'
import { createRequire } from 'node:module'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { LottieAnimation } from '@/common/graphics/lottie'
import type { ClipProps, TimelineClip } from '@/common/project'
import { type RunningApp, startApp } from './app'

/**
 * The size is that of one picture; the page shows two of them, from its top left corner down.
 */
interface Played {
  width: number
  height: number
  warnings: string[]
}

/**
 * These are types only, and the functions must exist in the page. `var` is needed, since `let` and
 * `const` would not become properties of `globalThis`.
 */
declare global {
  var playWritten: (name: string, seconds: number) => Promise<Played>
  var playClip: (clip: TimelineClip, same: TimelineClip, seconds: number) => Promise<Played>
  var playForeign: (animation: LottieAnimation, seconds: number) => Promise<Played>
}

let app: RunningApp
beforeAll(async () => {
  app = await startApp({ devPage: 'graphics-sheet' })
  await app.page.waitForSelector('figure canvas')
  // A font that is still loading would be replaced by another with other widths, and the texts
  // would not match.
  await app.page.evaluate(() => document.fonts.load('700 30px Inter'))
  // The player is put into the page as a plain script, from the file that Node finds for the
  // installed package.
  await app.page.addScriptTag({ path: createRequire(import.meta.url).resolve('lottie-web') })
})
afterAll(() => app.stop())

/** Letters that stand one by one are some hundredths of a pixel apart from those of a word. */
const FEW = 25
/**
 * Steps in both directions, so a pixel is compared with the 5 × 5 pixels around its place.
 */
const AROUND = [-2, -1, 0, 1, 2]

/**
 * How many pixels of the player's picture look like none of those around them in the editor's: both draw the edges of
 * letters a little differently.
 */
async function strayPixels({ width, height }: Played): Promise<{ drawn: number; stray: number }> {
  const png = await app.page.screenshot({ clip: { x: 0, y: 0, width, height: height * 2 } })
  // One grey byte per pixel, so that a place in the buffer is simply row × width + column. The
  // picture goes in and out through pipes, without a file.
  const input = ['-v', 'error', '-f', 'png_pipe', '-i', '-', '-f', 'rawvideo', '-pix_fmt', 'gray', '-']
  // Node's default limit for output is 1 MiB, which larger pictures would exceed; this allows 64
  // MiB.
  const all = execFileSync('ffmpeg', input, { input: png, maxBuffer: 2 ** 26 })
  const [ours, theirs] = [all.subarray(0, width * height), all.subarray(width * height)]
  // A value passes if it lies no more than 24 outside the range of its neighbours: between 100 and
  // 130, everything from 76 to 154 does. A neighbour before the start or after the end of the
  // buffer is replaced by the value itself, which then passes.
  const looksLike = (value: number, at: number) => {
    const near = AROUND.flatMap((dy) => AROUND.map((dx) => ours[at + dy * width + dx] ?? value))
    return value >= Math.min(...near) - 24 && value <= Math.max(...near) + 24
  }
  const stray = theirs.reduce((count, value, at) => count + (looksLike(value, at) ? 0 : 1), 0)
  // The first pixel is taken as background, and whatever differs from it counts as drawn. The
  // tests demand more than 500 of those, because two empty pictures would match perfectly.
  return { drawn: theirs.filter((value) => value !== theirs[0]).length, stray }
}

test.each([
  ['Bauchbinde', 0.5],
  ['Bauchbinde', 1.5],
  ['Zeilen', 0],
  ['Absatz', 0],
  ['Großbuchstaben', 0],
  ['Wachsende Zeilen', 1],
  ['Schiefe Spur', 0],
  ['Umgekehrte Maske', 0],
  ['Bogen', 0.7],
])('%s is played elsewhere as it is seen here, at %s s', async (name, seconds) => {
  const played = await app.page.evaluate((n, t) => playWritten(n, t), name, seconds)
  expect(played.warnings).toEqual([])
  const { drawn, stray } = await strayPixels(played)
  expect(drawn).toBeGreaterThan(500)
  expect(stray).toBeLessThan(FEW)
})

/**
 * From 0 at the start to 200 at 2 seconds; the test looks at 1 second, halfway, where the scale is
 * 100.
 */
const grows = [0, 2].map((time) => ({ time, value: time * 100 }))

// The last column is the same triangle with the change already worked into its points. With a
// width of 400 and both flips, the corner -40, -40 becomes 160, 40. In the last row the growing
// scale is 100 at that moment, so only the doubled width shows.
test.each<[string, ClipProps, TimelineClip['keyframes'], string]>([
  ['is pulled larger', { scale: 200 }, {}, 'M-80 -80 L80 80 L-80 80 Z'],
  [
    'is mirrored and stretched',
    { scaleX: 400, flipH: true, flipV: true },
    {},
    'M160 40 L-160 -40 L160 -40 Z',
  ],
  ['grows', { scaleX: 200 }, { scale: grows }, 'M-80 -40 L80 40 L-80 40 Z'],
])('a shape that %s is seen elsewhere as large', async (_, props, keyframes, pathData) => {
  const path = (data: string): TimelineClip => ({
    id: 'c',
    type: 'shape',
    start: 0,
    duration: 4,
    props: { shape: { shapeType: 'path', pathData: data } },
  })
  const plain = path('M-40 -40 L40 40 L-40 40 Z')
  // Only this clip carries the changes; the one it is compared with is plain.
  const clip = { ...plain, props: { ...plain.props, ...props }, keyframes }
  const played = await app.page.evaluate((c, s, t) => playClip(c, s, t), clip, path(pathData), 1)
  expect(played.warnings).toEqual([])
  const { drawn, stray } = await strayPixels(played)
  expect(drawn).toBeGreaterThan(500)
  expect(stray).toBeLessThan(FEW)
})

/**
 * Lottie's form for a value that does not move; `a: 1` with a list of keyframes is the moving one.
 */
const still = (k: unknown) => ({ a: 0, k })
/**
 * Common ground of all foreign files: 100 pictures at 25 a second, so 4 seconds.
 */
const ANIMATION = { v: '5.7.4', fr: 25, ip: 0, op: 100, w: 480, h: 270, ddd: 0, assets: [] }
const TIME = { ip: 0, op: 100, st: 0, sr: 1, bm: 0 }
const FONTS = { list: [{ fName: 'Inter-Regular', fFamily: 'Inter', fStyle: 'Regular', ascent: 71 }] }
/**
 * Everything but the position is neutral. `p` must already be in Lottie's form, so that it can be
 * a still value or a moving one.
 */
const placed = (p: object) => ({
  p,
  a: still([0, 0, 0]),
  s: still([100, 100, 100]),
  r: still(0),
  o: still(100),
})
/**
 * `more` comes last and so replaces the defaults or adds to them, such as a frame's size `sz`,
 * which makes the text wrap.
 */
const text = (t: string, x: number, y: number, more = {}) => {
  const s = { s: 30, f: 'Inter-Regular', t, j: 0, tr: 0, lh: 36, ls: 0, fc: [1, 1, 1], ...more }
  const ks = placed(still([x, y, 0]))
  return {
    ty: 5,
    ind: 1,
    ...TIME,
    ks,
    t: { d: { k: [{ s, t: 0 }] }, p: {}, m: { g: 1, a: still([0, 0]) }, a: [] },
  }
}
/**
 * Without skew, since the repeater uses it too and adds its opacities; `shape` adds the skew
 * itself.
 */
const END = { ty: 'tr', p: still([0, 0]), a: still([0, 0]), s: still([100, 100]), r: still(0), o: still(100) }
/**
 * The transform has to stand in the group with its shapes. `more` goes to the layer, for marks
 * such as `td`.
 */
const shape = (ind: number, p: object, it: object[], more = {}) => {
  const group = { ty: 'gr', nm: 'Gruppe', it: [...it, { ...END, sk: still(0), sa: still(0) }] }
  return { ty: 4, ind, ...TIME, ks: placed(p), shapes: [group], ...more }
}
/**
 * Colour channels run from 0 to 1, and the fourth is the opacity.
 */
const fill = (...colour: number[]) => ({
  ty: 'fl',
  nm: 'Fläche',
  c: still([...colour, 1]),
  o: still(100),
  r: 1,
})
const box = (w: number, h: number) => ({
  ty: 'rc',
  nm: 'Kasten',
  d: 1,
  s: still([w, h]),
  p: still([0, 0]),
  r: still(0),
})
const MIDDLE = still([240, 135, 0])

/** A box on its way from the left to the right. */
const moving = (to: number[], ti: number[]) => {
  const ease = { o: { x: 0.333, y: 0 }, i: { x: 0.667, y: 1 } }
  // `to` is measured from the first point and `ti` from the second. With handles along the line
  // the way stays straight and only the pace changes; -90 in y bends it upwards, as y grows
  // downwards.
  const k = [
    { t: 0, s: [40, 135, 0], to, ti, ...ease },
    { t: 100, s: [440, 135, 0] },
  ]
  return { layers: [shape(1, { a: 1, k }, [box(40, 40), fill(1, 0.5, 0)])] }
}
const corners = [
  [-80, 0],
  [0, -80],
  [80, 0],
]
const none = corners.map(() => [0, 0])

/** A square that goes round one way or the other. */
const square = (size: number, isInner = false) => {
  // In this order the points go clockwise on screen. The inner square goes the other way, so that
  // the two cancel out under the nonzero fill rule and leave a hole. The handles are all zero and
  // need no reversing.
  const v = [
    [-size, -size],
    [size, -size],
    [size, size],
    [-size, size],
  ]
  const none = v.map(() => [0, 0])
  return { ty: 'sh', nm: 'Pfad', ks: still({ c: true, v: isInner ? v.toReversed() : v, i: none, o: none }) }
}

/** Another text from the 20th picture on. */
const changing = text('Eins', 60, 80)
// The test looks at 1 second, which is picture 25, so the second text is the one to be seen.
changing.t.d.k.push({ ...text('Zwei groß', 60, 80, { s: 60, fc: [1, 0.8, 0] }).t.d.k[0]!, t: 20 })

/** As other programs write them. */
const FOREIGN: Record<string, object> = {
  'a name in its bar': {
    fonts: FONTS,
    layers: [text('Jörg Weiß', 60, 200), shape(2, still([200, 190, 0]), [box(300, 44), fill(0.1, 0.4, 0.9)])],
  },
  'three lines': { fonts: FONTS, layers: [text('Eins\rzwei\rdrei', 60, 80)] },
  'a text in a frame': {
    fonts: FONTS,
    layers: [text('Ein Absatz im Rahmen, der umbricht', 60, 40, { sz: [200, 180], ps: [0, 10] })],
  },
  'a text that changes its size': { fonts: FONTS, layers: [changing] },
  'a trail of frames': {
    layers: [
      shape(1, MIDDLE, [
        box(90, 60),
        { ty: 'st', nm: 'Linie', c: still([1, 1, 1, 1]), o: still(100), w: still(4), lc: 1, lj: 1 },
        fill(1, 0.5, 0),
        {
          ty: 'rp',
          nm: 'Spur',
          c: still(4),
          o: still(0),
          m: 1,
          tr: { ...END, p: still([40, 15]), so: still(100), eo: still(20) },
        },
      ]),
    ],
  },
  'a straight way': moving([66.667, 0, 0], [-66.667, 0, 0]),
  'a straight way with uneven handles': moving([20, 0, 0], [-200, 0, 0]),
  'a bent way': moving([0, -90, 0], [0, -90, 0]),
  'an outline of the first files': {
    v: '4.0.0',
    layers: [
      shape(1, MIDDLE, [
        { ty: 'sh', closed: true, ks: still({ v: corners, i: [[0, -60], ...none.slice(1)], o: none }) },
        { ty: 'st', c: still([255, 255, 0, 255]), o: still(100), w: still(8), lc: 1, lj: 1 },
      ]),
    ],
  },
  'a composition behind a matte': {
    assets: [{ id: 'c', layers: [shape(1, still([100, 60, 0]), [box(200, 60), fill(1, 0, 0.4)])] }],
    layers: [
      shape(1, MIDDLE, [box(90, 90), fill(1, 1, 1)], { td: 1 }),
      { ty: 0, ind: 2, ...TIME, tt: 1, refId: 'c', w: 200, h: 120, ks: placed(still([140, 75, 0])) },
    ],
  },
  'a letter with a hole': {
    layers: [
      shape(1, MIDDLE, [square(80), square(40, true), { ty: 'mm', nm: 'Eins', mm: 1 }, fill(1, 1, 1)]),
    ],
  },
  'the first half of a frame': {
    layers: [
      shape(1, MIDDLE, [
        box(200, 120),
        { ty: 'tm', nm: 'Teil', s: still(0), e: still(45), o: still(0), m: 1 },
        { ty: 'st', nm: 'Linie', c: still([1, 1, 1, 1]), o: still(100), w: still(8), lc: 1, lj: 1 },
      ]),
    ],
  },
  'a dashed part of a star': {
    layers: [
      shape(1, MIDDLE, [
        {
          ty: 'sr',
          nm: 'Stern',
          sy: 1,
          d: 1,
          pt: still(5),
          p: still([0, 0]),
          r: still(0),
          ir: still(45),
          is: still(0),
          or: still(100),
          os: still(0),
        },
        { ty: 'tm', nm: 'Teil', s: still(10), e: still(80), o: still(0), m: 1 },
        {
          ty: 'st',
          nm: 'Linie',
          c: still([0.2, 0.9, 0.6, 1]),
          o: still(100),
          w: still(10),
          lc: 2,
          lj: 2,
          d: [
            { n: 'd', nm: 'dash', v: still(20) },
            { n: 'g', nm: 'gap', v: still(14) },
            { n: 'o', nm: 'offset', v: still(0) },
          ],
        },
      ]),
    ],
  },
}

test.each(Object.keys(FOREIGN))('%s looks here as it does elsewhere', async (name) => {
  // The entry comes last, so its own `v` and `assets` replace the common ones. The one marked
  // 4.0.0 also has colours from 0 to 255 and its `closed` beside the path instead of inside it.
  const animation = { ...ANIMATION, ...FOREIGN[name] } as LottieAnimation
  const played = await app.page.evaluate((a, t) => playForeign(a, t), animation as never, 1)
  expect(played.warnings).toEqual([])
  const { drawn, stray } = await strayPixels(played)
  expect(drawn).toBeGreaterThan(500)
  expect(stray).toBeLessThan(FEW)
})
