/*
 * Checks which clips have too few pixels, how large they become, which part of the picture is
 * taken, and what a run over the timeline does to the project. Size and slice are tested as plain
 * calculations; clips and whole runs get the fakes of depsWith in place of disk, model and index.
 * The builders make one standard clip, seconds 5 to 15 of a film of 60, and a project around it.
 * Runs know of each other only through a shared depsWith result, so the tests of reuse call it
 * once and run several times.
 */
import { expect, it, vi } from 'vitest'
import { tenths } from '@/common/basics'
import { type EditorAction, syncedReducer } from '@/common/editing'
import { savedPictureAt, throughMatrix } from '@/common/layout'
import {
  createEditorState,
  type EditorState,
  emptyTrack,
  type MediaItem,
  type TimelineClip,
} from '@/common/project'
import { planSounds } from '@/common/timeline'
import { clipsToUpscale, passSizes, upscaleClip, upscaleNeed, upscaleTimeline, visibleSlice } from '.'
import type { UpscaleDeps } from './deps'

/**
 * timelineOf puts the same frame into the project, so sizes asked of upscaleNeed directly and
 * those of a whole run agree.
 */
const canvas = { width: 1920, height: 1080 }
/**
 * The path has to be in the file table of depsWith: otherwise identify gives null, and
 * upscaleTimeline notes no finished clip in the index.
 */
const mediumOf = (width: number, height: number, more: Partial<MediaItem> = {}): MediaItem => ({
  id: 'm',
  name: 'C0001.MP4',
  type: 'video',
  path: '/film.mp4',
  duration: 60,
  fps: 30,
  width,
  height,
  ...more,
})
/**
 * Source and timeline both span 10 s, so the clip plays at normal speed. As it begins at 5 in the
 * source but at 0 in the timeline, a mix-up of the two times shows in the results.
 */
const clipOf = (more: Partial<TimelineClip> = {}): TimelineClip => ({
  id: 'c',
  type: 'video',
  mediaId: 'm',
  start: 0,
  duration: 10,
  inPoint: 5,
  outPoint: 15,
  ...more,
})
/**
 * Percent of the picture as fitted into the frame: 1920 × 1080 at 200 needs twice its pixels.
 * Further props come last and could replace the scale.
 */
const scaled = (scale: number, props = {}) => clipOf({ props: { scale, ...props } })
const reframed = (targetAspect: string) => ({ quality: { autoReframe: { enabled: true, targetAspect } } })

// 1280 × 720 has to grow 1.5 times to fill the frame. At a scale of 50 it is shown at only 0.75 of
// its pixels, yet still gets 1.5, because its short side is below 1080. The rows with 102 and 103
// hold the tolerance from both sides, and a size of 0 has to end as a plain no instead of a
// division.
it.each<[number, number, TimelineClip, object]>([
  [1280, 720, clipOf(), { factor: 1.5, width: 1920, height: 1080, reason: 'wird 150 % groß gezeigt' }],
  [640, 360, clipOf(), { factor: 3, width: 1920, height: 1080 }],
  [1280, 720, scaled(50), { factor: 1.5, reason: 'kurze Seite 720 px < 1080 px' }],
  [1920, 1080, scaled(200), { factor: 2, reason: 'wird 200 % groß gezeigt' }],
  [1920, 1080, scaled(102), { needs: false, reason: 'scharf genug' }],
  [1920, 1080, scaled(103), { needs: true }],
  // Of the picture a square of 864 pixels is left, which is as high as the frame.
  [1920, 1080, scaled(100, reframed('1:1')), { factor: 1.25, reason: 'wird 125 % groß gezeigt' }],
  [0, 0, clipOf(), { needs: false, reason: 'Größe der Quelle unbekannt' }],
])('a clip of %i × %i gets the pixels that it needs', (width, height, clip, expected) => {
  // Compares just the fields that a row names, so a row without a width says nothing about it.
  expect(upscaleNeed(clip, mediumOf(width, height), canvas)).toMatchObject(expected)
})

it.each<[string, Partial<MediaItem>]>([
  ['through which others are seen', { traits: { hasAlpha: true } as MediaItem['traits'] }],
  ['with more light than an enlarged film has', { traits: { hdr: 'hlg' } as MediaItem['traits'] }],
  ['that show an enlarged part already', { source: 'ai-upscaled' }],
])('leaves clips alone %s', (_, more) => {
  // The plain medium needs pixels, as its short side of 966 is below 1080. Hence the refusal in
  // the next line can only come from the added field.
  expect(upscaleNeed(clipOf(), mediumOf(966, 1080), canvas)).toMatchObject({ needs: true })
  expect(upscaleNeed(clipOf(), mediumOf(966, 1080, more), canvas)).toMatchObject({ needs: false })
})

it('doubles as often as needed', () => {
  // Object.values follows the order of the keys, so each text reads: size that goes in, doubled
  // size, size that comes out. Other key order in passSizes would break the comparison.
  const texts = (w: number, h: number) =>
    passSizes({ source: { w, h }, width: 1920, height: 1080 }).map((pass) => Object.values(pass).join(' '))
  expect(texts(1280, 720)).toEqual(['1280 720 2560 1440 1920 1080'])
  // One doubling of 640 × 360 gives 1280 × 720, still too small, so that becomes the input of a
  // second pass. The second overshoots to 2560 × 1440 and is brought down to 1920 × 1080.
  expect(texts(640, 360)).toEqual(['640 360 1280 720 1280 720', '1280 720 2560 1440 1920 1080'])
})

it('takes only the part that the frame shows, and puts it back where it was', () => {
  const medium = mediumOf(1920, 1080)
  const sliceOf = (clip: TimelineClip) =>
    visibleSlice(clip, medium, canvas, upscaleNeed(clip, medium, canvas))
  // At 200 % the frame shows 960 × 540 source pixels from 480, 270. The slice takes 2 more on each
  // side, so 964 × 544 from 478, 268, and doubles them to 1928 × 1088. Fitting that into the frame
  // would shrink it by 1080 / 1088, which the scale of 100.74 makes up for.
  expect(sliceOf(scaled(200))).toEqual({
    x: 478,
    y: 268,
    w: 964,
    h: 544,
    shown: 2,
    outW: 1928,
    outH: 1088,
    props: { scale: 100.74, posX: 0, posY: 0 },
  })
  // A crop that was taken back is none.
  expect(sliceOf(scaled(200, { cropLeft: 0, splitLayout: 'none', cropW: 100 }))).toMatchObject({ x: 478 })
  // The shift counts in frame pixels, so at 200 % it moves the slice by half as many source
  // pixels: the left edge of the frame shows column 330 instead of 480, the top row 320 instead of
  // 270.
  const moved = sliceOf(scaled(200, { posX: 300, posY: -100 }))!
  // The same point of the source lies at the same point of the frame.
  const before = (x: number) => 960 + 300 + (x - 960) * 2
  // The tighter side decides how the new file fits the frame; its own scale comes on top.
  const fit = Math.min(1920 / moved.outW, 1080 / moved.outH) * (moved.props.scale / 100)
  const after = (x: number) =>
    960 + moved.props.posX + (((x - moved.x) * moved.outW) / moved.w - moved.outW / 2) * fit
  // Both mappings are linear, so if the two edges agree, so does everything between them. Zero
  // digits allow a difference of less than half a pixel.
  for (const x of [moved.x, moved.x + moved.w]) expect(after(x)).toBeCloseTo(before(x), 0)
})

// To cover 1080 × 1920 the picture grows 1920 / 1080 times, so 607.5 of its 1920 columns are seen.
// That leaves 1312.5 to choose from: fitX 50 begins at about 656, fitX 100 at about 1312.
it.each([
  ['left', 0, 0],
  ['middle', 50, 656],
  ['right', 100, 1312],
])(
  'takes the %s part of a picture that people have chosen, and shows just that, up to the edges',
  (_, fitX, x) => {
    const [medium, tall] = [mediumOf(1920, 1080), { width: 1080, height: 1920 }]
    const clip = clipOf({ props: { fitMode: 'cover', fitX } })
    const slice = visibleSlice(clip, medium, tall, upscaleNeed(clip, medium, tall))!
    expect(slice).toMatchObject({ y: 0, h: 1080 })
    expect(Math.abs(slice.x - x)).toBeLessThanOrEqual(4)
    expect(Math.abs(slice.w - 608)).toBeLessThanOrEqual(6)
    // The props of the slice go over the old ones, as in the project, so fitMode and fitX still
    // apply to the new, narrower file.
    const placed = clipOf({ props: { ...clip.props, ...slice.props } })
    expect(placed.props).toMatchObject({ fitMode: 'cover', scale: 100, posX: 0 })
    const { matrix, seen } = savedPictureAt(placed, mediumOf(slice.outW, slice.outH), tall)!
    // Frame points count from the middle, so the edges of a frame 1080 wide lie at -540 and 540.
    // The picture has to reach both, give or take a tenth of a pixel, or a gap would be seen.
    expect(throughMatrix(matrix, { x: seen.x0, y: 0 }).x).toBeLessThan(-539.9)
    expect(throughMatrix(matrix, { x: seen.x1, y: 0 }).x).toBeGreaterThan(539.9)
    // An edge that is seen has to stay where it is.
    const aside = clipOf({ props: { ...clip.props, posX: fitX > 50 ? 300 : -300 } })
    expect(visibleSlice(aside, medium, tall, { factor: 2 })).toBeNull()
  },
)

it('shows no line above a picture that was scaled to the height of an upright frame', () => {
  const [medium, tall] = [mediumOf(1920, 1080), { width: 1080, height: 1920 }]
  // Fitted to a width of 1080 the picture is 607.5 high, and 3.1605 times that is 1920.004. It
  // covers the frame by a few thousandths of a pixel, so the slightest rounding down would bare a
  // line at the top.
  const clip = scaled(316.05)
  const slice = visibleSlice(clip, medium, tall, upscaleNeed(clip, medium, tall))!
  const { matrix } = savedPictureAt({ ...clip, props: slice.props }, mediumOf(slice.outW, slice.outH), tall)!
  expect(throughMatrix(matrix, { x: 0, y: 0 }).y).toBeLessThan(-959.98)
})

// Most rows keep a scale of 200, which alone does give a slice, so it is the other setting that
// forbids it. Rows without a medium of their own get 1920 × 1080.
it.each<[string, Partial<TimelineClip>, MediaItem?]>([
  ['an odd size, whose last line is seen', { props: { fitMode: 'cover', fitY: 100 } }, mediumOf(500, 333)],
  ['another clip that leads it', { props: { scale: 200 }, parentClipId: 'leader' }],
  ['a formula', { props: { scale: 200, expressions: { posX: { type: 'wiggle' } } } }],
  ['a liquified face', { props: { scale: 200, liquifyMesh: { columns: 2, moves: [1] } } }],
  ['another format cut out', { props: { scale: 200, quality: { autoReframe: { enabled: true } } } }],
  ['a setting that nobody here knows', { props: { scale: 200, somehow: 3 } }],
  ['a crop', { props: { scale: 200, cropLeft: 30 } }],
  ['a turn', { props: { scale: 200, rotation: 90 } }],
  ['a blurred ground', { props: { scale: 200, bgBlur: { enabled: true } } } as Partial<TimelineClip>],
  ['a mask', { props: { scale: 200 }, bezierMasks: [{ id: 'm', name: 'm', vertices: [] }] }],
  [
    'a movement',
    { props: { scale: 200 }, keyframes: { posX: [{ time: 0, value: 0 }] } } as Partial<TimelineClip>,
  ],
])('takes the whole picture of a clip with %s', (_, more, medium = mediumOf(1920, 1080)) => {
  // The factor is given by hand, so null can't come from a picture that has enough pixels already.
  expect(visibleSlice(clipOf(more), medium, canvas, { factor: 2 })).toBeNull()
})

it.each([
  ['nobody', {}, true],
  ['a title', { parentClipId: 'c' }, false],
])(
  'of a clip that %s follows, enlarges what is seen only where nothing else moves',
  async (_, tie, isPart) => {
    // With parentClipId the title hangs on clip c, which makes c a leading clip, and
    // upscaleTimeline then asks for no slice.
    const title: TimelineClip = { id: 't', type: 'text', start: 0, duration: 10, ...tie }
    const state = timelineOf([scaled(200), title], [mediumOf(1920, 1080)])
    const actions = await changesOf(state, depsWith().deps)
    // New props are needed only when the file holds a part of the picture; a whole picture keeps
    // the scale that the clip has.
    expect(actions.map(({ type }) => type).includes('UPDATE_CLIP_PROPS')).toBe(isPart)
  },
)

/** What becomes of a project whose clips are made larger. */
async function changesOf(state: EditorState, deps: UpscaleDeps, projectPath = '/project') {
  // Each finished clip dispatches its own list; joined in order, they can be reduced over the
  // project. The outcome of the run is dropped, so a clip that failed shows here only by its
  // missing actions.
  const actions: EditorAction[] = []
  await upscaleTimeline(state, { projectPath, deps, dispatch: (made) => actions.push(...made) })
  return actions
}

/**
 * Files, index and counter live in this call: runs that share its result build on each other, a
 * new call starts empty. Changes replace single functions, and a persist given that way no longer
 * enters its file in the table.
 */
function depsWith(changes: Partial<UpscaleDeps> = {}) {
  // What identify tells of a file. The two films differ in time and looks, so that one isn't taken
  // for the other although both media have the same name.
  const files = new Map([
    ['/film.mp4', { size: 1, time: 1, looks: 'a' }],
    ['/other.mp4', { size: 1, time: 2, looks: 'b' }],
  ])
  let index: unknown = []
  let made = 0
  // Shared by persist and cutFile, so the numbers run through both: the first file made is
  // /project/1.mp4. Without its entry in the table, identify would treat the result as gone.
  const save = () => {
    const path = `/project/${++made}.mp4`
    files.set(path, { size: made, time: made, looks: path })
    return { id: `asset${made}`, path, url: `local-media://${made}` }
  }
  // The fakes are still checked against UpscaleDeps, but the cast then claims the whole type. What
  // isn't listed, such as upscaleStream, is undefined at run time, so a test that needs it has to
  // pass it in.
  const deps = {
    extractVideoClip: vi.fn(async () => ({
      success: true as const,
      base64: 'AA',
      durationS: 1,
      cropped: true,
    })),
    upscaleVideo: vi.fn(async () => ({ url: 'data:video/mp4;base64,AA' })),
    releaseGpu: async () => {},
    probe: async () => null,
    // Leads upscaleClip to the road by pieces, with extractVideoClip and upscaleVideo.
    upscaleAvailable: async () => false,
    persist: async () => save(),
    saveTemp: vi.fn(async (_: string, name: string) => `/tmp/${name}`),
    deleteTemp: vi.fn(async () => {}),
    identify: async (path: string) => files.get(path) ?? null,
    // Ignores the project path, so a project at another path reads the same index, as a copy
    // would.
    readIndex: async () => index,
    writeIndex: async (_: string, entries: readonly unknown[]) => {
      // A copy, as a file on disk would be: later changes to the caller's list don't reach it.
      index = structuredClone(entries)
    },
    cutFile: vi.fn(async () => save()),
    joinChunks: vi.fn(async () => ({ success: true as const, path: '/tmp/joined.mp4' })),
    ...changes,
  } satisfies Partial<UpscaleDeps> as unknown as UpscaleDeps & {
    upscaleVideo: ReturnType<typeof vi.fn>
    cutFile: ReturnType<typeof vi.fn>
    deleteTemp: ReturnType<typeof vi.fn>
  }
  return { deps, files }
}

it('cuts a long clip into pieces that fit into memory, and leaves none behind', async () => {
  const { deps } = depsWith()
  const media = mediumOf(1280, 720)
  const made = await upscaleClip({ clip: clipOf(), media, canvas, projectPath: '/project', deps })
  expect(deps.extractVideoClip).toHaveBeenCalledTimes(3)
  // The pieces are joined in their order, while the sound is named as seconds 5 to 15 of the
  // source film, the span of the clip.
  expect(deps.joinChunks).toHaveBeenCalledWith(['/tmp/c-0', '/tmp/c-1', '/tmp/c-2'], {
    audioPath: '/film.mp4',
    startS: 5,
    endS: 15,
  })
  // The joined file is temporary, too, and goes last, after the pieces it was made from.
  expect(deps.deleteTemp.mock.calls.flat()).toEqual(['/tmp/c-0', '/tmp/c-1', '/tmp/c-2', '/tmp/joined.mp4'])
  // The new file holds just the 10 s of the clip, so 5 to 15 in the old source becomes 0 to 10 in
  // the new one.
  expect(made!.actions).toMatchObject([
    { type: 'ADD_MEDIA', payload: { name: 'C0001.MP4 (1920×1080)', width: 1920, duration: 10 } },
    { type: 'REPLACE_CLIP_SOURCE', payload: { clipId: 'c', newInPoint: 0, newOutPoint: 10 } },
  ])
})

it('removes its pieces when a later one fails', async () => {
  // The first piece succeeds and each later call is rejected, so trying again wouldn't help.
  const upscaleVideo = vi
    .fn()
    .mockResolvedValueOnce({ url: 'data:video/mp4;base64,AA' })
    .mockRejectedValue(new Error('out of memory'))
  const { deps } = depsWith({ upscaleVideo })
  const options = { clip: clipOf(), media: mediumOf(1280, 720), canvas, projectPath: '/project', deps }
  await expect(upscaleClip(options)).rejects.toThrow('out of memory')
  // Only the first piece was saved before the error, so only that one has to go. The error itself
  // still reaches the caller.
  expect(deps.deleteTemp.mock.calls).toEqual([['/tmp/c-0']])
})

it('takes the quick road, and the other one when that breaks off', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The first call delivers a file and each later one fails, so the same options take the quick
  // road once and the other road the second time.
  const upscaleStream = vi
    .fn()
    .mockResolvedValueOnce({ path: '/tmp/stream.mp4' })
    .mockRejectedValue(new Error('no card'))
  const { deps } = depsWith({ upscaleAvailable: async () => true, upscaleStream })
  const options = { clip: scaled(200), media: mediumOf(1920, 1080), canvas, projectPath: '/project', deps }
  const { actions } = (await upscaleClip(options))!
  // The crop reads width, height, x, y and is the slice that 200 % gives above. Its doubled size
  // is already the wanted one, so the single pass ends where the doubling does.
  expect(upscaleStream.mock.lastCall![0]).toEqual({
    src: '/film.mp4',
    start: 5,
    end: 15,
    crop: '964:544:478:268',
    in_size: '964:544',
    passes: ['1928:1088:1928:1088'],
    fps: 30,
  })
  expect(actions.at(-1)).toMatchObject({ type: 'UPDATE_CLIP_PROPS', payload: { props: { scale: 100.74 } } })
  // Has to come before the second run, which does call it.
  expect(deps.upscaleVideo).not.toHaveBeenCalled()
  await upscaleClip(options)
  expect(deps.upscaleVideo).toHaveBeenCalled()
  vi.restoreAllMocks()
})

/**
 * Tests further up use this, too; that works because their bodies run only after the whole module
 * has been evaluated.
 */
const timelineOf = (clips: TimelineClip[], media: MediaItem[]) => ({
  ...createEditorState(),
  media,
  canvasSettings: { ...createEditorState().canvasSettings, ...canvas },
  tracks: [{ ...emptyTrack({ id: 't', name: 'Video 1', type: 'video' }), clips }],
})

it('a sound that fades over into the next one still does when both clips were made larger', async () => {
  const { deps } = depsWith()
  const fade = { duration: 0.5, type: 'constantPower', beyondCut: true } as const
  // The clips touch in the timeline but not in the film, where one ends at 15 and the other begins
  // at 40. So each needs sound of its own from beyond the cut.
  const clips = [
    clipOf({ id: 'a', crossfadeOut: { ...fade, linkedClipId: 'b' } }),
    clipOf({ id: 'b', start: 10, inPoint: 40, outPoint: 50, crossfadeIn: { ...fade, linkedClipId: 'a' } }),
  ]
  const film = timelineOf(clips, [mediumOf(1280, 720)])
  const actions = await changesOf(film, deps)
  // Applies the changes in order, so the sounds are planned from the new files and no longer from
  // the film.
  const { media, ...larger } = actions.reduce(syncedReducer, film)
  const heard = planSounds({ ...larger, mediaById: new Map(media.map((item) => [item.id, item])) })
  // Each clip lasts 10 s, and half of the fade of 0.5 s lies beyond the cut: 10.25, rounded to
  // 10.3.
  expect(heard.map(({ pieces: [piece] }) => tenths(piece!.end - piece!.start))).toEqual([10.3, 10.3])
})

it('leaves clips alone that could not play a new file', () => {
  const clips = [
    clipOf({ id: 'plain' }),
    clipOf({ id: 'back', isReversed: true, reversedMediaPath: '/back.mp4' }),
    clipOf({ id: 'still', isFreezeFrame: true, freezeSourceTime: 7 }),
    clipOf({ id: 'held', locked: true }),
  ]
  // All four share a medium that is too small, so what drops three of them is how they play or
  // that they are locked.
  const found = clipsToUpscale(timelineOf(clips, [mediumOf(1280, 720)]))
  expect(found.map(({ clip }) => clip.id)).toEqual(['plain'])
})

it('uses an earlier result of the same film, never one of another film with its name', async () => {
  const { deps, files } = depsWith()
  const media = mediumOf(1280, 720)
  const run = (item = media, clip = clipOf()) =>
    upscaleTimeline(timelineOf([clip], [item]), { projectPath: '/project', deps })
  expect((await run()).done).toMatchObject([{ need: { width: 1920 } }])
  // Seconds 7 to 9 lie within the 5 to 15 made before, so a cut is enough.
  expect((await run(media, clipOf({ inPoint: 7, outPoint: 9, duration: 2 }))).done).toMatchObject([
    { reused: true },
  ])
  // Times count within the earlier file, which begins at second 5 of the film: 7 - 5 = 2, and 2 s
  // more make 4.
  expect(deps.cutFile).toHaveBeenCalledWith('/project', '/project/1.mp4', { startS: 2, endS: 4 })
  expect((await run({ ...media, path: '/other.mp4' })).done[0]).not.toHaveProperty('reused')
  // What the user has deleted is made anew.
  files.delete('/project/1.mp4')
  // The index still names the deleted file, but it can't be identified. The cut of the second run
  // was never noted there, so nothing is left to reuse.
  expect((await run()).done[0]).not.toHaveProperty('reused')
})

it('finds its results after the project was copied, and keeps the look of the medium', async () => {
  const { deps, files } = depsWith({
    persist: async () => ({ id: 'a', path: '/alt/film/assets/a.mp4', url: 'local-media://a' }),
  })
  const masterClipEffects = [{ instanceId: 'e', effectId: 'sepia' }] as MediaItem['masterClipEffects']
  const changeOf = { mediaId: 'filmed', from: 2, tool: 'bg-remove' }
  const media = { ...mediumOf(1280, 720), masterClipEffects, changeOf }
  const film = timelineOf([clipOf()], [media])
  const actions = await changesOf(film, deps, '/alt/film')
  // The new file begins at second 5 of the medium, which itself begins at 2 in the one it was made
  // from: 2 + 5 = 7.
  expect(actions[0]).toMatchObject({
    type: 'ADD_MEDIA',
    payload: { masterClipEffects, changeOf: { ...changeOf, from: 7 } },
  })
  // The index still holds the path in the old folder; the result has to be found at the same place
  // within the new one.
  files.set('/neu/film/assets/a.mp4', { size: 1, time: 1, looks: 'c' })
  // Only the time differs, as after copying; size and looks still tell that it is the same film.
  files.set('/film.mp4', { size: 1, time: 9, looks: 'a' })
  expect((await upscaleTimeline(film, { projectPath: '/neu/film', deps })).done).toMatchObject([
    { reused: true },
  ])
})

it('goes on after a clip that failed, and ends at once when it is stopped', async () => {
  const media = mediumOf(1280, 720)
  const clips = [clipOf({ id: 'bad', duration: 0 }), clipOf({ id: 'good', start: 20 })]
  // Handed over in reverse, so the order found comes from sorting by start.
  expect(clipsToUpscale(timelineOf(clips.toReversed(), [media])).map(({ clip }) => clip.id)).toEqual([
    'bad',
    'good',
  ])
  const { deps } = depsWith()
  const status = vi.fn()
  const options = { projectPath: '/project', deps, onStatus: status }
  const { done, failed } = await upscaleTimeline(timelineOf(clips, [media]), options)
  expect(failed).toMatchObject([{ clip: { id: 'bad' }, error: 'Clip hat keine Länge' }])
  expect(done).toHaveLength(1)
  // The percentage counts how far the run has come, not what succeeded, so a failed clip doesn't
  // keep it below 100.
  expect(status).toHaveBeenLastCalledWith(
    expect.stringMatching(/^KI-Hochskalierung 100 % — Abschnitt 2\/2: /),
  )
  // Unlike a failed clip, a stop is thrown again out of the loop, so the caller gets an error and
  // no result.
  const signal = AbortSignal.abort()
  await expect(upscaleTimeline(timelineOf(clips, [media]), { ...options, signal })).rejects.toThrow()
})

it('makes no clip larger that was deleted while another one was', async () => {
  const clips = [0, 20, 40].map((start) => clipOf({ id: `${start}`, start }))
  const left = new Set(clips.map(({ id }) => id))
  const { done } = await upscaleTimeline(timelineOf(clips, [mediumOf(1280, 720)]), {
    projectPath: '/project',
    deps: depsWith().deps,
    // Runs after the first clip, when all three have long been chosen. Only asking isMeant again
    // before each one leaves out the second, which then counts neither as done nor as failed.
    dispatch: () => left.delete('20'),
    isMeant: ({ id }) => left.has(id),
  })
  expect(done.map(({ clip }) => clip.id)).toEqual(['0', '40'])
})

it('stops at a full disk, on which the next clips would be lost, too', async () => {
  const persist = vi.fn().mockRejectedValue(new Error('Der Datenträger ist voll. (ENOSPC)'))
  const clips = [0, 20, 40].map((start) => clipOf({ id: `${start}`, start }))
  const made = await upscaleTimeline(timelineOf(clips, [mediumOf(1280, 720)]), {
    projectPath: '/project',
    deps: depsWith({ persist }).deps,
  })
  // The first clip fails, and those not yet begun are listed with it, so nobody takes them for
  // finished. The single call of persist shows that they weren't tried.
  expect(made.failed.map(({ clip }) => clip.id)).toEqual(['0', '20', '40'])
  expect(persist).toHaveBeenCalledOnce()
})

it('keeps earlier results that could not be read when it began', async () => {
  const earlier = { key: 'B.MP4|5', path: '/project/assets/b.mp4' }
  const writeIndex = vi.fn(async () => {})
  // The index is read twice: at the start, where this fails, and again just before writing, where
  // it works.
  const readIndex = vi.fn().mockRejectedValueOnce(new Error('EIO')).mockResolvedValue([earlier])
  const { deps } = depsWith({ readIndex, writeIndex })
  await upscaleTimeline(timelineOf([clipOf()], [mediumOf(1280, 720)]), { projectPath: '/project', deps })
  // The new entry goes behind what the second read gave. Writing only what was known at the start
  // would have wiped out the earlier result.
  expect(writeIndex).toHaveBeenCalledWith('/project', [earlier, expect.objectContaining({ a: 5, b: 15 })])
})
