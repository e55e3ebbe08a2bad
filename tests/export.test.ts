/*
 * Renders whole films and measures the files: the number in each picture, the likeness of
 * pictures, the edges of the sound. The footage carries a number that counts from 0 to 49 and
 * starts again, so a lost, doubled or misplaced frame shows up in `numbersIn`. Requests are built
 * from timelines by `requestOf`, rendered through `render` and read back from `outputPath`. The
 * fields of the result, such as `reusedFrames` or `undrawnEffects`, tell how a film was made,
 * which the pictures alone can't show.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { WysiwygExportRequest } from '@/common/export'
import { toLocalMediaUrl } from '@/common/media/address'
import type { TimelineClip } from '@/common/project'
import { ffmpeg } from './helpers'
import { lengthOf, numbersIn, psnr, rgbOf, soundEdges } from './measure'
import { withNumberedFilm } from './numberedFilm'

const { app, folder, numbered, timelineOf, requestOf, render, leftovers } = withNumberedFilm()

test('a film in eight pieces has every frame at its place', async () => {
  // The clip begins one second into the source, at frame 30. So the film starts with 30, reaches 0
  // at its frame 20 and ends with (30 + 599) % 50 = 29.
  const request = requestOf(timelineOf([[{ duration: 20, inPoint: 1 }]]), { shards: 8 })
  const result = await render(request)
  expect(result).toMatchObject({ success: true, shards: 8, staleFrames: 0 })
  expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 600 }, (_, frame) => (30 + frame) % 50))
  await expect.poll(() => leftovers()).toEqual([])
})

const title: Partial<TimelineClip> = {
  type: 'text',
  mediaId: undefined,
  duration: 4,
  props: { text: 'Zerquill', fontSize: 60, color: '#ffffff' },
}
/**
 * Starting at 5.5 seconds, source frame 165, the inset shows 15 where footage played from its
 * beginning shows 0, so the two can't be confused.
 */
const inset: Partial<TimelineClip> = {
  duration: 10,
  inPoint: 5.5,
  props: { scale: 30, posX: 180, posY: 90, rotation: 10 },
}

test('a film that is made again draws only what has changed', async () => {
  // The films differ only in the text of the last second. The 570 frames before it are the same in
  // both.
  const filmWith = (text: string) =>
    requestOf(
      timelineOf([
        [{ ...title, start: 19, duration: 1, props: { text, posX: 200 } }],
        [{ duration: 20, inPoint: 1 }],
      ]),
      { smartRender: true },
    )
  const [first, second] = [filmWith('Ende'), filmWith('Fin')]
  expect(await render(first)).toMatchObject({ success: true, reusedFrames: 0 })
  const result = await render(second)
  expect(result).toMatchObject({ success: true, staleFrames: 0 })
  // The check of `success` narrows the type, because a failed result has no count of frames.
  expect(result.success && result.reusedFrames).toBeGreaterThan(150)
  const numbers = Array.from({ length: 600 }, (_, frame) => (30 + frame) % 50)
  expect(numbersIn(second.outputPath)).toEqual(numbers)
  // At 19.5 seconds the title is in the picture. A likeness below 40 proves that the new text was
  // drawn and the old piece wasn't taken over.
  const [one, other] = [first, second].map(({ outputPath }) => rgbOf('-ss', '19.5', '-i', outputPath))
  expect(psnr(one!, other!)).toBeLessThan(40)
})

const gone = { instanceId: 'e', effectId: 'gone', name: 'gone', enabled: true, params: {}, keyframes: {} }

test.each<[string, Partial<TimelineClip>]>([
  ['gone', { effectInstances: [gone] }],
  ['Brandon Grotesque', { ...title, duration: 10, props: { text: 'Ende', fontFamily: 'Brandon Grotesque' } }],
])('a film that lacks %s is drawn anew when it is made again', async (lacked, clip) => {
  // This clip is disabled, so its font must not appear in `undrawnEffects`; the array has to match
  // in full.
  const hidden = { ...title, start: 10, props: { fontFamily: 'Impact' }, disabled: true }
  const payload = timelineOf([[{ duration: 10, ...clip }, hidden], [{ duration: 10 }]])
  // The second round is the one that matters: the same timeline could be reused, yet a film with
  // something lacking must again report 0 reused frames.
  for (const _ of ['first', 'again'])
    expect(await render(requestOf(payload, { smartRender: true }))).toMatchObject({
      undrawnEffects: [lacked],
      reusedFrames: 0,
    })
})

test('footage that is seen through another clip goes on', async () => {
  // A white plate as luma matte lets the footage through completely, so its numbers stay readable.
  // A matted picture that stood still would repeat one number instead of counting from 0 to 29.
  const plate = { id: 'plate', type: 'solid' as const, duration: 1, props: { solidColor: '#ffffff' } }
  const seen = { duration: 1, trackMatteSource: 'plate', trackMatteType: 'luma' as const }
  const request = requestOf(timelineOf([[plate], [seen]]))
  expect(await render(request)).toMatchObject({ success: true })
  expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 30 }, (_, frame) => frame))
})

test("windows that stood ready for a longer film don't cover the one that draws", async () => {
  // The empty timeline serves only to learn the usual size; this request is never rendered.
  const { width, height } = requestOf(timelineOf([]))
  await app().page.evaluate((size) => desktopApi!.exportAPI.prepareWysiwyg(size), { width, height })
  // Nothing reports that the windows are open, so the test gives them a fixed five seconds.
  await new Promise((opened) => setTimeout(opened, 5000))
  const request = requestOf(timelineOf([[{ ...title, duration: 1 }]]), { shards: 1 })
  expect(await render(request)).toMatchObject({ success: true, shards: 1 })
})

/** A film of footage that says which colours it has, as cameras do. */
function taggedFilm(clips: Partial<TimelineClip>[][]) {
  const tagged = join(folder(), 'tagged.mp4')
  const tags = [
    '-colorspace',
    'bt709',
    '-color_primaries',
    'bt709',
    '-color_trc',
    'bt709',
    '-color_range',
    'tv',
  ]
  // Encoded once and found again by later calls, as the path is the same. `-g 60` puts at most 60
  // frames between keyframes, two seconds at 30 fps.
  if (!existsSync(tagged)) ffmpeg('-i', numbered(), '-an', ...tags, '-g', '60', '-pix_fmt', 'yuv420p', tagged)
  const payload = timelineOf(clips)
  Object.assign(payload.media[0]!, { url: toLocalMediaUrl(tagged) })
  return requestOf(payload)
}

test('untouched pictures of a source come into the film as they are, beside drawn ones', async () => {
  // Seven and three seconds make 300 frames. The title covers the 30 from second 3 to 4, which
  // leaves 270 that can be taken over as they are.
  const request = taggedFilm([
    [{ ...title, start: 3, duration: 1 }],
    [
      { duration: 7, inPoint: 0.5, outPoint: 7.5 },
      { start: 7, duration: 3, inPoint: 12, outPoint: 15 },
    ],
  ])
  expect(await render(request)).toMatchObject({ success: true, staleFrames: 0 })
  expect(app().output()).toContain('300 frames at 30 fps, 640x360, 270 of them as they are')
  // The first clip starts at 0.5 seconds, frame 15, and runs to frame 224. The second starts at 12
  // seconds, frame 360, so the number jumps from 24 to 10 at the cut.
  const [first, second] = [
    Array.from({ length: 210 }, (_, i) => 15 + i),
    Array.from({ length: 90 }, (_, i) => 360 + i),
  ]
  expect(numbersIn(request.outputPath)).toEqual([...first, ...second].map((frame) => frame % 50))
  await expect.poll(() => leftovers()).toEqual([])
})

test('a film is made as it is asked for, whatever was expected before', async () => {
  const filmWith = (text: string) =>
    taggedFilm([[{ ...title, props: { ...title.props, text } }], [{ duration: 4, inPoint: 1 }]])
  // Announces the `expected` film, or null for none, gives the application four seconds to get
  // ready, then renders `request` and returns its picture at two seconds.
  const pictureOf = async (request: WysiwygExportRequest, expected: WysiwygExportRequest | null) => {
    await app().page.evaluate((film) => desktopApi!.exportAPI.prepareWysiwyg(film), expected)
    await new Promise((chosen) => setTimeout(chosen, expected ? 4000 : 0))
    expect(await render(request)).toMatchObject({ success: true, staleFrames: 0 })
    expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 120 }, (_, i) => (30 + i) % 50))
    return rgbOf('-ss', '2', '-i', request.outputPath, '-frames:v', '1')
  }
  const alone = await pictureOf(filmWith('Ende'), null)
  // Announcing the very film that is then made must not change its picture, so it has to be nearly
  // equal to the one made without notice.
  expect(psnr(await pictureOf(filmWith('Ende'), filmWith('Ende')), alone)).toBeGreaterThan(45)
  // Here "Ende" was announced and "Fin" asked for. If the announced film were drawn, the picture
  // would resemble `alone` and the value would be high.
  expect(psnr(await pictureOf(filmWith('Fin'), filmWith('Ende')), alone)).toBeLessThan(40)
})

test('the film looks like the preview', async () => {
  const payload = timelineOf([[title], [inset], [{ duration: 10 }]])
  const request = requestOf(payload)
  expect(await render(request)).toMatchObject({ success: true })
  expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 300 }, (_, frame) => frame % 50))

  const state = { ...payload.editorState, tracks: payload.tracks, media: payload.media, previewZoom: 100 }
  // The first, a middle and the last of 300 frames. The title lasts 120 frames, so it is in the
  // first two and gone from the last.
  for (const frame of [0, 77, 299]) {
    await app().page.evaluate(
      async (state, time) => {
        preview.show(state as Parameters<typeof preview.show>[0])
        preview.seek(time)
        // Both waits come before the screenshot, which could otherwise catch the picture of the
        // previous position.
        await preview.api.settle()
        await preview.onScreen()
      },
      state,
      frame / 30,
    )
    const shown = join(folder(), 'preview.png')
    const canvas = (await app().page.$('[data-preview-container]'))!
    await canvas.screenshot({ path: shown as `${string}.png` })
    // The frame is picked by its number, which avoids rounding a time. The backslash keeps ffmpeg
    // from reading the comma as the start of another filter.
    const inFilm = rgbOf('-i', request.outputPath, '-vf', `select=eq(n\\,${frame})`)
    expect(psnr(inFilm, rgbOf('-i', shown))).toBeGreaterThan(35)
  }
})

test('sound begins and ends with its clips, and is as long as the picture', async () => {
  // The muted clip at 20 seconds must add no edges, so four remain: 1, 3, 17.5 and 19.5. It still
  // lengthens the picture, and the sound has to last as long.
  const clips = [
    { start: 1, duration: 2 },
    { start: 17.5, duration: 2, inPoint: 3 },
    { start: 20, duration: 1, audio: { muted: true } },
  ]
  const request = requestOf(timelineOf([clips]))
  const result = await render(request)
  expect(result).toMatchObject({ success: true, audioMissing: false, audioSkipped: [] })
  const edges = soundEdges(request.outputPath)
  expect(edges).toHaveLength(4)
  for (const [i, expected] of [1, 3, 17.5, 19.5].entries())
    expect(Math.abs(edges[i]! - expected)).toBeLessThan(0.011)
  expect(Math.abs(lengthOf(request.outputPath, 'a') - lengthOf(request.outputPath, 'v'))).toBeLessThan(0.03)
})

test('clips whose sound can not be read and effects that nobody draws are told', async () => {
  const payload = timelineOf([
    [{ duration: 1, effectInstances: [gone] }],
    [{ title: 'Sprecher', mediaId: 'voice', duration: 1, type: 'audio' }],
  ])
  payload.tracks[1]!.type = 'audio'
  const url = toLocalMediaUrl(join(folder(), 'gone.wav'))
  // The file is never made, so the voice can't be read. The film still succeeds, and the clip is
  // named by its title.
  payload.media.push({ id: 'voice', name: 'voice', type: 'audio', duration: 5, url })
  expect(await render(requestOf(payload))).toMatchObject({
    success: true,
    audioSkipped: ['Sprecher'],
    undrawnEffects: ['gone'],
  })
  // With the footage muted, the unreadable voice is the only sound left, and the result must say
  // that the film has none.
  payload.tracks[0]!.muted = true
  expect(await render(requestOf(payload))).toMatchObject({ success: true, audioMissing: true })
})

test('footage that pages can not play comes into the film frame by frame', async () => {
  const camera = join(folder(), 'camera.mov')
  // ProRes is a codec that Chromium doesn't play. Three seconds are enough for a clip that reads
  // from 0.5 to 2.5.
  ffmpeg('-i', numbered(), '-t', '3', '-c:v', 'prores_ks', '-c:a', 'pcm_s16le', camera)
  const payload = timelineOf([[{ duration: 2, inPoint: 0.5 }]])
  payload.media[0]!.url = toLocalMediaUrl(camera)
  const request = requestOf(payload)
  expect(await render(request)).toMatchObject({ success: true, staleFrames: 0 })
  // Half a second in is frame 15, so the numbers run from 15 to 49 and then from 0 to 24.
  expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 60 }, (_, frame) => (15 + frame) % 50))
})
