/*
 * Tries the tools of the viewer on a film made by ffmpeg, in which a wall moves and turns in a
 * known way. wallAt works out where a point of that wall must be at a given time, and what the
 * tools made is compared with it, read from the saved timeline file. Places are given in pixels of
 * a 1920x1080 film and turned into places on the screen just before the mouse goes there. The
 * first test makes the film and writes three more clips into the project; the later tests go on
 * with these in the same running app, so their order matters.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { keyframeValueAt } from '@/common/keyframes'
import type { Point, TimelineClip, TimelineTrack } from '@/common/project'
import { type RunningApp, startApp } from './app'
import {
  ffmpeg,
  foldersIn,
  importFilm,
  onPicture,
  prepareChain,
  pressKeys,
  testFolder,
  timelineFileIn,
} from './helpers'

const folder = testFolder('viewer-tools')
const folders = foldersIn(folder)
const timelineFile = timelineFileIn(folder)
/**
 * Length of the film and of the wall's whole movement. The ffmpeg filters and wallAt both take it
 * from here and so stay in step.
 */
const SECONDS = 4
let app: RunningApp
prepareChain()

/**
 * Each start uses the same folders, so the second one finds the timeline that was written after
 * the first one stopped.
 */
const open = async () => {
  app = await startApp({ devPage: 'editor-window', isSeen: true, ...folders })
}
const saved = () => JSON.parse(readFileSync(timelineFile, 'utf8'))
/**
 * The old stamp is read before the keys are pressed, and the wait ends when the file carries
 * another. Without it the next reader could get the state from before the save. A read that fails
 * while the file is being written is simply tried again.
 */
const save = async () => {
  const before = saved().saved_at
  await pressKeys(app.page, 'Control+KeyS')
  await vi.waitFor(() => expect(saved().saved_at).not.toBe(before))
}
/**
 * Saves first, so that the answer holds what was just done in the app. An id that is in none of
 * the saved tracks gives undefined.
 */
const clipNow = async (id: string): Promise<TimelineClip> => {
  await save()
  return saved()
    .tracks.flatMap(({ clips }: TimelineTrack) => clips)
    .find((clip: TimelineClip) => clip.id === id)
}
/**
 * The clip is looked for inside the track area because the preview has elements with the same
 * data-clip-id.
 */
const choose = async (id: string, entry: string) => {
  await app.page.locator(`.track-drop-target [data-clip-id=${id}]`).click({ button: 'right' })
  await app.page.locator(`[role^=menuitem]::-p-text(${entry})`).click()
}
/** In pixels of the film. */
const placeOf = ({ x, y }: Point) => onPicture(app.page, x / 19.2, y / 10.8)

/**
 * The button stays down over all places of the way, so several of them make one stroke with
 * corners.
 */
async function drag(from: Point, ...way: Point[]) {
  const { mouse } = app.page
  await mouse.move(...(await placeOf(from)))
  await mouse.down()
  for (const place of way) await mouse.move(...(await placeOf(place)), { steps: 4 })
  await mouse.up()
}

/** Where a point of the wall, from its middle, is seen: it moves by 200 pixels and turns by 10° in 4 seconds. */
function wallAt({ x, y }: Point, time: number): Point {
  // After 2 seconds the share is 0.5: the middle has come to x = 1100 and the turn is 5°. A point
  // 200 to the right of the middle is then at about 1100 + 199.2 = 1299.2 and 540 + 17.4 = 557.4.
  // As y grows downwards, a positive turn is clockwise, like that of the ffmpeg filter.
  const share = time / SECONDS
  const turn = (share * 10 * Math.PI) / 180
  return {
    x: 1000 + 200 * share + x * Math.cos(turn) - y * Math.sin(turn),
    y: 540 + x * Math.sin(turn) + y * Math.cos(turn),
  }
}
/**
 * Clockwise from the top left, the order in which the tool's corners are dragged and their
 * keyframes are named below. All four lie within the wall's 800x500 pixels.
 */
const CORNERS = [
  { x: -200, y: -120 },
  { x: 220, y: -130 },
  { x: 210, y: 110 },
  { x: -230, y: 130 },
]

test('a picture lies on a moving wall in every frame', async () => {
  const film = join(folder, 'Wand.mp4')
  const wall = 'mandelbrot=size=800x500:maxiter=200:start_scale=0.6:end_scale=0.6:rate=30'
  // The wall's diagonal is about 943 pixels, so a square of 1000 holds it at every angle. Overlaid
  // at x = 500 and y = 40, the middle of that square lies at 1000 and 540, which is where wallAt
  // begins.
  const turned = `[1]format=rgba,rotate=a='t/${SECONDS}*10*PI/180':ow=1000:oh=1000:c=none[wall]`
  ffmpeg(
    ...[
      '-f',
      'lavfi',
      '-i',
      `testsrc2=size=1920x1080:rate=30:duration=${SECONDS}`,
      '-f',
      'lavfi',
      '-i',
      wall,
    ],
    ...['-filter_complex', `${turned};[0][wall]overlay=x='500+200*t/${SECONDS}':y=40:format=gbrp`],
    ...[
      '-t',
      `${SECONDS}`,
      '-c:v',
      'libx264',
      '-preset',
      'ultrafast',
      '-crf',
      '16',
      '-pix_fmt',
      'yuv420p',
      film,
    ],
  )
  await open()
  await (await importFilm(app, film)).click()
  await app.page.waitForSelector('.track-drop-target [data-clip-id]')
  await save()
  // The file is changed while no app is running, so no save can write over the new clips, and the
  // next start reads them.
  await app.stop()
  const timeline = saved()
  const clip = (id: string, more: Partial<TimelineClip>) =>
    ({ id, type: 'shape', title: id, start: 0, duration: SECONDS, ...more }) as TimelineClip
  const fill = { type: 'solid', color: '#ffff00' }
  const shape = { shapeType: 'rectangle', width: 320, height: 180 }
  const textPath = { pathData: 'M0,0 C100,-100 300,-100 400,0 C500,100 700,100 800,0' }
  const clips = [
    clip('bild', { props: { shape, fill, posX: -600, posY: 300 } }),
    clip('ebene', {
      type: 'solid',
      enable3D: true,
      props: { solidColor: '#ff00ff', scale: 20, posX: 700, posY: -400 },
    }),
    clip('titel', { type: 'text', props: { text: 'Am Fluss entlang', fontSize: 60, textPath, posY: -300 } }),
  ]
  // Each clip gets a track of its own, since all three last as long as the film and would overlap
  // on a shared one.
  timeline.tracks.unshift(
    ...clips.map((own) => ({ id: `spur-${own.id}`, name: own.id, type: 'video', clips: [own] })),
  )
  // An empty second composition, to which a later test switches while something is still being
  // removed from the film.
  const scene = { id: 'szene', name: 'Szene', tracks: [{ id: 'leer', name: 'V1', type: 'video', clips: [] }] }
  timeline.editorExtensions = { ...timeline.editorExtensions, compositions: [scene] }
  writeFileSync(timelineFile, JSON.stringify(timeline))
  await open()
  await app.page.waitForSelector('[data-preview-container] video')

  // Opening the tool and leaving it again must not change anything in the clip, so the whole clip
  // is compared.
  const before = await clipNow('bild')
  await choose('bild', 'Auf eine Fläche im Film heften')
  await app.page.waitForSelector('[data-testid=plane-tool]')
  await app.page.keyboard.press('Escape')
  await app.page.waitForSelector('[data-testid=plane-tool]', { hidden: true })
  expect(await clipNow('bild')).toEqual(before)

  await choose('bild', 'Auf eine Fläche im Film heften')
  await app.page.waitForSelector('[data-testid=plane-tool]')
  // The drags below grab the corners where the tool first shows them, a fifth of the film to each
  // side of its middle: at 576 and 1344 across, at 324 and 756 down.
  const [w, h] = [0.2 * 1920, 0.2 * 1080]
  const first = [
    { x: 960 - w, y: 540 - h },
    { x: 960 + w, y: 540 - h },
    { x: 960 + w, y: 540 + h },
    { x: 960 - w, y: 540 + h },
  ]
  // A corner that is given up is found where it was.
  const { mouse } = app.page
  await mouse.move(...(await placeOf(first[0]!)))
  await mouse.down()
  await mouse.move(...(await placeOf({ x: 960, y: 540 })), { steps: 4 })
  await pressKeys(app.page, 'Escape')
  await mouse.up()
  // The corners are laid on the wall as it stands at time 0 only. Where they are in later frames
  // has to come from following the film.
  for (const [i, corner] of CORNERS.entries()) await drag(first[i]!, wallAt(corner, 0))
  await app.page.locator('button::-p-text(Clip darauf heften)').click()
  await app.page.waitForSelector('text/liegt jetzt auf dieser Fläche')

  const pinned = await clipNow('bild')
  const names = ['TL', 'TR', 'BR', 'BL']
  // Distance in film pixels between each pinned corner and the true one, for frames 0 to 118. The
  // keyframes hold percentages of the frame, so an X of 50 becomes 50 * 19.2 = 960.
  const misses = Array.from({ length: 30 * SECONDS - 1 }, (_, frame) =>
    CORNERS.map((corner, i) => {
      const at = (axis: 'X' | 'Y') =>
        Number(keyframeValueAt(pinned.keyframes, `cornerPin${names[i]}${axis}`, frame / 30, 0))
      const wanted = wallAt(corner, frame / 30)
      return Math.hypot(at('X') * 19.2 - wanted.x, at('Y') * 10.8 - wanted.y)
    }),
  )
  // The mouse knows only whole pixels of the screen, which shows the film smaller.
  expect(Math.max(...misses.flat())).toBeLessThan(4)
  // What a corner misses in the first frame comes from placing it by mouse. Taken off the later
  // misses, it leaves the drift: 3 pixels at first and 4.5 later make 1.5, which is under the
  // limit of 2.
  const offset = misses[0]!.map((miss) => miss)
  expect(
    Math.max(...misses.map((frame) => Math.max(...frame.map((miss, i) => miss - offset[i]!)))),
  ).toBeLessThan(2)
})

test('a clip goes the way that was drawn while the film played', async () => {
  await pressKeys(app.page, 'Home')
  await choose('titel', 'Bewegung zeichnen')
  await app.page.waitForSelector('[data-testid=sketch-tool]')
  const { mouse } = app.page
  const at = (turn: number) => placeOf({ x: 960 + 300 * Math.cos(turn), y: 540 + 300 * Math.sin(turn) })
  // A stroke that is given up leaves nothing, and the next one begins where it began.
  await mouse.move(...(await at(1)))
  await mouse.down()
  // The press sets the film going. Once the timecode has left zero a drawing is under way, and
  // Escape has something to give up.
  await app.page.waitForSelector('[data-testid=monitor-timecode]::-p-text(00:00:00:00)', { hidden: true })
  await mouse.move(...(await at(2)))
  await pressKeys(app.page, 'Escape')
  await mouse.up()
  const middle = await placeOf({ x: 960, y: 540 })
  // The page itself notes the angle of each pointer event around the film's middle, because the
  // events that arrive tell how coarse the way was, not the moves that were asked for.
  await app.page.evaluate(([x, y]) => {
    const turns: number[] = []
    addEventListener('pointermove', (e) => turns.push(Math.atan2(e.clientY - y, e.clientX - x)))
    Object.assign(window, { turns })
  }, middle)
  await mouse.move(...(await at(0)))
  await mouse.down()
  const began = Date.now()
  // The place follows the clock and not the number of moves, so one round takes about 3 seconds on
  // a slow machine too and ends before the 4 seconds of the clip.
  for (let share = 0; share < 1; share = (Date.now() - began) / 3000)
    await mouse.move(...(await at(share * 2 * Math.PI)))
  await mouse.up()
  await app.page.waitForSelector('[data-testid=sketch-tool]', { hidden: true })
  const { keyframes } = await clipNow('titel')
  const [x, y] = [keyframes!.posX!, keyframes!.posY!]
  // The way is thinned out: a keyframe for each picture of 3 seconds would make about 90 for each
  // axis.
  expect(x.length + y.length).toBeLessThan(60)
  const times = [...x, ...y].map(({ time }) => time)
  expect(Math.min(...times)).toBeCloseTo(0)
  expect(Math.max(...times)).toBeGreaterThan(2)
  // A busy machine moves its mouse in leaps, and the clip goes straight from one place to the next.
  const turns = await app.page.evaluate(() => (window as unknown as { turns: number[] }).turns)
  // A straight line between two places on a circle comes nearest to the centre halfway, at the
  // radius times the cosine of half the angle. For a leap of 0.4 that is 300 * 0.98, so 6 pixels
  // are cut off. Where the angle jumps from π to -π the cosine turns negative, which Math.abs
  // evens out.
  const leaps = turns.slice(1).map((turn, i) => Math.cos((turn - turns[i]!) / 2))
  const cut = 300 * (1 - Math.min(...leaps.map(Math.abs)))
  for (const time of times) {
    const place = ['posX', 'posY'].map((key) => Number(keyframeValueAt(keyframes, key, time, 0)))
    expect(Math.abs(Math.hypot(...place) - 300)).toBeLessThan(15 + cut)
  }
  await pressKeys(app.page, 'Control+KeyZ')
  // One undo takes the whole drawing back. The keyframes may then be missing altogether or be left
  // as an empty list, and both will do.
  expect((await clipNow('titel')).keyframes ?? {}).not.toHaveProperty('posX.0')

  // The film plays past the clip while the hand still draws.
  await pressKeys(app.page, 'Home')
  await choose('titel', 'Bewegung zeichnen')
  await app.page.waitForSelector('[data-testid=sketch-tool]')
  await mouse.move(...(await at(0)))
  await mouse.down()
  // Goes on drawing until the tool closes by itself, with the button still down. What was drawn up
  // to then must have been kept, with at least two keyframes.
  for (let turn = 0; await app.page.$('[data-testid=sketch-tool]'); turn += 0.1)
    await mouse.move(...(await at(turn)))
  await mouse.up()
  expect((await clipNow('titel')).keyframes).toHaveProperty('posX.1')
  await pressKeys(app.page, 'Control+KeyZ')

  // Its clip is deleted before a way is drawn: the tool can be put away all the same.
  await pressKeys(app.page, 'Home')
  await choose('titel', 'Bewegung zeichnen')
  await app.page.waitForSelector('[data-testid=sketch-tool]')
  await pressKeys(app.page, 'Delete')
  await app.page.waitForSelector('[data-testid=sketch-tool]', { hidden: true })
  await pressKeys(app.page, 'Escape')
  // Undo brings the clip back, chosen as before, but must not bring back the tool that was open
  // when it was deleted.
  await pressKeys(app.page, 'Control+KeyZ')
  await app.page.waitForSelector('[data-clip-id=titel][data-selected]')
  expect(await app.page.$('[data-testid=sketch-tool]')).toBeNull()
})

test('a picture is pushed, a stroke writes itself and a line of text bends', async () => {
  await choose('titel', 'Mit dem Pinsel verformen')
  await app.page.waitForSelector('[data-testid=liquify-tool]')
  await drag({ x: 960, y: 240 }, { x: 960, y: 340 })
  await app.page.keyboard.press('Escape')
  const { cells } = (await clipNow('titel')).props!.liquifyMesh as { cells: number[] }
  expect(Math.max(...cells)).toBeGreaterThan(40)
  // In the middle of its 20 rows, since the title takes them along.
  expect(Math.floor(cells.indexOf(Math.max(...cells)) / 40)).toBeGreaterThan(8)

  await choose('titel', 'Strich, der sich schreibt')
  await app.page.waitForSelector('[data-testid=write-on-tool]')
  // What to do stands over the picture, and is in nobody's way.
  await drag({ x: 800, y: 960 }, { x: 600, y: 900 }, { x: 900, y: 700 })
  await app.page.waitForSelector('[data-testid=write-on-tool]', { hidden: true })
  const [stroke] = (await clipNow('titel')).effectInstances!
  const points = stroke!.params!.pathPoints as Point[]
  // From the middle of the title, which lies 300 pixels above the film's.
  expect(points[0]!.x).toBeCloseTo(800 - 960, -1)
  // The stroke ended at y = 700 and the title's middle is at 240, which makes 460. A precision of
  // -1 lets the value be off by less than 5.
  expect(points.at(-1)!.y).toBeCloseTo(700 - 540 + 300, -1)

  await choose('titel', 'Pfad des Textes verformen')
  await app.page.waitForSelector('[data-testid=text-path-tool] [data-mask-vertex="1"]')
  const box = (await (await app.page.$(
    '[data-testid=text-path-tool] [data-mask-vertex="1"]',
  ))!.boundingBox())!
  const middle = [box.x + box.width / 2, box.y + box.height / 2] as const
  await app.page.mouse.move(...middle)
  await app.page.mouse.down()
  await app.page.mouse.move(middle[0], middle[1] + 60, { steps: 6 })
  await app.page.mouse.up()
  const after = (await (await app.page.$(
    '[data-testid=text-path-tool] [data-mask-vertex="1"]',
  ))!.boundingBox())!
  expect(after.y - box.y).toBeCloseTo(60, -1)
  // The path was written with all its points at the same height. If only the dragged one moved,
  // its neighbour now lies about 60 pixels above it.
  const still = (await (await app.page.$(
    '[data-testid=text-path-tool] [data-mask-vertex="0"]',
  ))!.boundingBox())!
  expect(still.y).toBeLessThan(after.y - 30)

  // Whoever goes on with another clip can move that one at once.
  await app.page.waitForSelector('[data-testid=transform-tool]', { hidden: true })
  await app.page.locator('.track-drop-target [data-clip-id=ebene]').click()
  await app.page.waitForSelector('[data-testid=transform-tool]', { visible: true })
})

const become = async (ratio: string) => {
  await app.page.locator('[title="Bildformat des Projekts"]').click()
  await app.page.locator(`[role=menu] ::-p-text(${ratio})`).click()
}

test('what was painted over is cut out of all pictures of the film, also while it plays and changes its format', async () => {
  await save()
  const film = saved()
    .tracks.flatMap(({ clips }: TimelineTrack) => clips)
    .find(({ type }: TimelineClip) => type === 'video') as TimelineClip
  await choose(film.id, 'Mit dem Pinsel ausschneiden')
  await app.page.waitForSelector('[data-testid=roto-tool]')
  await drag(wallAt({ x: -200, y: 0 }, 0), wallAt({ x: 200, y: 0 }, 0))
  await app.page.waitForSelector('[data-testid=roto-tool] polygon')
  // What was painted in the wrong place is taken back, and no earlier step of the film.
  await drag(wallAt({ x: -200, y: -200 }, 0), wallAt({ x: 200, y: -200 }, 0))
  // While the tool is open, undo takes back the last stroke; the polygon from the first one stays
  // and is what gets cut out.
  await pressKeys(app.page, 'Control+KeyZ')
  await app.page.locator('button::-p-text(Ausschneiden)').click()
  // The film plays and the format changes while the mask is still being worked out. Neither may
  // disturb the result, which is checked frame by frame below.
  await pressKeys(app.page, 'KeyL')
  await become('9:16')
  await app.page.waitForSelector('text/Ausgeschnitten. Die Maske')
  await become('16:9')
  await app.page.waitForSelector('[data-testid=roto-tool]', { hidden: true })
  await pressKeys(app.page, 'KeyK')
  await pressKeys(app.page, 'Home')
  const masks = (await clipNow(film.id)).bezierMasks!
  expect(masks.map(({ id }) => id)).toEqual([expect.stringMatching(/^roto-/)])
  const paths = masks[0]!.keyframes!.vertices!
  expect(paths).toHaveLength(30 * SECONDS)
  // The mean of a mask's points stands for its middle and is compared with the middle of the wall,
  // where the stroke was painted. In frame 60 that is x = 1100 and y = 540.
  const misses = paths.map(({ vertices }, frame) => {
    const middle = (axis: 'x' | 'y') =>
      vertices.reduce((sum, vertex) => sum + vertex[axis], 0) / vertices.length
    const wanted = wallAt({ x: 0, y: 0 }, frame / 30)
    return Math.max(Math.abs(middle('x') * 19.2 - wanted.x), Math.abs(middle('y') * 10.8 - wanted.y))
  })
  expect(Math.max(...misses)).toBeLessThan(40)
  const isCut = () =>
    app.page.$eval(`[data-preview-container] [data-clip-id="${film.id}"] [data-mask-box]`, (box) =>
      (box as HTMLElement).style.maskImage.startsWith('url'),
    )
  expect(await isCut()).toBe(true)
  // What is missing is painted over in the whole picture.
  await choose(film.id, 'Mit dem Pinsel ausschneiden')
  await app.page.waitForSelector('[data-testid=roto-tool]')
  expect(await isCut()).toBe(false)
  // Pictures that are kept meanwhile are of the film as it is.
  await app.page.locator('[title^="More tools"]').click()
  await app.page.locator('[role^=menuitem]::-p-text(RAM Preview)').click()
  await vi.waitFor(async () => expect(await isCut()).toBe(true))
  // The first Escape ends only the preview and the tool is there again; the second one closes the
  // tool.
  await pressKeys(app.page, 'Escape')
  await app.page.waitForSelector('[data-testid=roto-tool]')
  await pressKeys(app.page, 'Escape')
  await app.page.waitForSelector('[data-testid=roto-tool]', { hidden: true })
  expect(await isCut()).toBe(true)
  // Taken back from the last step to the first: the return to 16:9, the mask, the change to 9:16.
  // Opening the tool again and the preview must have added no step of their own.
  for (const _ of ['16:9', 'mask', '9:16']) await pressKeys(app.page, 'Control+KeyZ')
  expect((await clipNow(film.id)).bezierMasks ?? []).toEqual([])
})

const look = async (composition: string) => {
  await app.page.locator('[title="Composition wechseln"]').click()
  await app.page.locator(`[role^=menuitem]::-p-text(${composition})`).click()
}

test('what was circled is gone from a copy of the film, which the clip plays now, whatever was opened meanwhile', async () => {
  // A second try begins where the first one ended.
  await look('Main')
  await save()
  const film = saved()
    .tracks.flatMap(({ clips }: TimelineTrack) => clips)
    .find(({ type }: TimelineClip) => type === 'video') as TimelineClip
  await choose(film.id, 'Etwas aus dem Bild entfernen')
  await app.page.waitForSelector('[data-testid=fill-tool]')
  await drag({ x: 200, y: 200 }, { x: 420, y: 190 }, { x: 430, y: 330 }, { x: 210, y: 340 })
  await app.page.waitForSelector('text/Wird entfernt')
  // It goes again by itself, maybe before the other composition is there.
  const telling = app.page.waitForSelector(
    '::-p-text(Der Clip spielt jetzt), ::-p-text(konnte nicht entfernt werden)',
  )
  // The wait for the message begins before the switch, as the message may be gone by the time the
  // other composition is open. It also accepts the text of a failure, so that a failed removal
  // shows up in the next check at once and not as a timeout.
  const [told] = await Promise.all([telling, look('Szene')])
  expect(await told!.evaluate((toast) => toast.textContent)).toContain('eine Kopie')
  await look('Main')
  const filled = await clipNow(film.id)
  // The clip points to a new medium, while the old one stays in the project's list beside it.
  expect(filled.mediaId).not.toBe(film.mediaId)
  expect(filled.duration).toBeCloseTo(film.duration, 1)
  const media: { id: string }[] = saved().media ?? []
  // Its own file is looked at, not the one that has gone.
  expect(media.every((medium) => !('missingFrom' in medium))).toBe(true)
  expect(media.map(({ id }) => id)).toEqual(expect.arrayContaining([film.mediaId, filled.mediaId]))
})

test('a clip in space is moved in the views from all sides', async () => {
  await app.page.locator('[title="Einzelne Overlays wählen"]').click()
  await app.page.locator('[role^=menuitem]::-p-text(3D-Ansichten)').click()
  const boxIn = async (view: string) => {
    const clip = await app.page.waitForSelector(`[data-space-view=${view}] [data-space-clip=ebene]`)
    const { x, y, width, height } = (await clip!.boundingBox())!
    return { x: x + width / 2, y: y + height / 2 }
  }
  // The picture's own grips would look out behind the views.
  await app.page.waitForSelector('[data-testid=transform-tool]', { hidden: true })
  const { mouse } = app.page
  // The clip's place is looked up before each pull, since the one before has moved it in all
  // views.
  const pull = async (view: string, x: number, y: number) => {
    const from = await boxIn(view)
    await mouse.move(from.x, from.y)
    await mouse.down()
    await mouse.move(from.x + x, from.y + y, { steps: 5 })
    await mouse.up()
  }
  // Seen from above, down on the screen is towards the viewer: the depth grows while the height
  // stays exactly as it was.
  await pull('top', 0, 30)
  const { posX, posY, translateZ } = (await clipNow('ebene')).props!
  expect(posY).toBe(-400)
  expect(posX).toBeCloseTo(700, 0)
  expect(translateZ).toBeGreaterThan(100)
  const before = await boxIn('camera')
  await pull('camera', -40, 20)
  const after = await boxIn('camera')
  expect(after.x - before.x).toBeCloseTo(-40, 0)
  expect(after.y - before.y).toBeCloseTo(20, 0)
  // A pull in the camera's view moves the clip by as much as the mouse went and leaves its depth
  // alone.
  expect((await clipNow('ebene')).props!.translateZ).toBe(translateZ)

  // A shape is there with its colour, not only as a frame.
  await app.page.locator('.track-drop-target [data-clip-id=bild]').click()
  await app.page.locator('button::-p-text(Verformung)').click()
  await app.page.locator('[role=switch][aria-label="Im Raum drehen"]').click()
  // The pixels lie as red, green, blue and alpha in turn, so each fourth index is a red one. Much
  // red and green with little blue is the yellow of the shape's fill. It is asked for repeatedly
  // until the view has been drawn.
  await app.page.waitForFunction(() => {
    const canvas = document.querySelector<HTMLCanvasElement>('[data-space-view=front] canvas')!
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
    return data.some((red, i) => i % 4 === 0 && red > 200 && data[i + 1]! > 200 && data[i + 2]! < 60)
  })
  // Chosen together, both go.
  await app.page.keyboard.down('Control')
  await app.page.locator('.track-drop-target [data-clip-id=ebene]').click()
  await app.page.waitForSelector('text/2 sel')
  await app.page.keyboard.up('Control')
  // The two clips are read one after the other, because each read waits for its own save. The
  // shape has no depth until it is first moved in space, which counts as 0.
  const depths = async () =>
    [await clipNow('bild'), await clipNow('ebene')].map(({ props }) => Number(props!.translateZ ?? 0))
  const [bild, ebene] = await depths()
  await pull('top', 0, 10)
  const [nextBild, nextEbene] = await depths()
  expect(nextBild! - bild!).toBeGreaterThan(10)
  expect(nextBild! - bild!).toBeCloseTo(nextEbene! - ebene!, 0)
  await app.page.keyboard.press('Escape')
  await app.page.waitForSelector('[data-testid=multi-view]', { hidden: true })
})
