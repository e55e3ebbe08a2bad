/*
 * Checks what a new film may take over from an earlier one: first by fingerprints alone, then with
 * real films that FFmpeg encodes and cuts. The fingerprint tests build a payload from a few clips,
 * take one print for each second and compare two lists of prints second by second. The last test
 * remembers a finished film, asks for the parts that a changed timeline can reuse, and compares
 * their decoded pictures with those of the whole. The tests share one temporary folder, one source
 * file in it and the clips of one film, so a test spreads a clip into a copy before it changes it.
 */
import { execFile } from 'node:child_process'
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, expect, test, vi } from 'vitest'
import { surfaceMeta } from '@/common/export'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ExportTimelinePayload, TimelineClip, TimelineTrack } from '@/common/project'
import { buildPlainArgs } from '../encoding/wysiwygEncode'
import { pictureFingerprints } from './fingerprints'
import { findFinishedParts, withoutFinished } from './index'

/**
 * Made while the module loads, since the path of the source below is needed before a test runs.
 */
const folder = mkdtempSync(join(tmpdir(), 'zerquill-reuse-'))
afterAll(() => rmSync(folder, { recursive: true }))
const source = join(folder, 'film.mp4')
// Four letters of text, no real video: the prints are taken without a picture being decoded from
// it.
writeFileSync(source, 'film')

/**
 * Ten seconds long unless told otherwise, so four in a row fill the 40 seconds of the payload.
 * What is in more comes last and wins over the defaults, the type included.
 */
const clip = (id: string, start: number, more: Partial<TimelineClip> = {}) =>
  ({ id, type: 'video', mediaId: 'm', start, duration: 10, ...more }) as TimelineClip

/**
 * Makes its tracks, media and editor state anew on each call, so a test may change them in place.
 * The clips are those handed in, and stay shared.
 */
function payloadOf(clips: TimelineClip[]): ExportTimelinePayload {
  const size = { width: 1920, height: 1080 }
  return {
    version: 2,
    tracks: [{ id: 't', name: 't', type: 'video', clips }] as TimelineTrack[],
    media: [{ id: 'm', name: 'm', type: 'video', url: toLocalMediaUrl(source) }],
    unresolvedMedia: [],
    canvasSettings: { ...size, fps: 30, aspectRatio: '16:9', backgroundColor: '#000000' },
    editorState: { canvasWidth: 1920, canvasHeight: 1080, fps: 30, proxyMode: 'full', duration: 40 },
    startSec: 0,
    endSec: 40,
    durationSec: 40,
  }
}

/**
 * The change is applied before the surface is measured and the prints are taken, so both see the
 * same payload.
 */
const printsOf = (clips: TimelineClip[], change?: (payload: ExportTimelinePayload) => void) => {
  const payload = payloadOf(clips)
  change?.(payload)
  return pictureFingerprints(payload, surfaceMeta(payload))
}
const film = [0, 10, 20, 30].map((start) => clip(`c${start}`, start))

/** The seconds in which two films may differ. */
const changes = (one: string[], other: string[]) => one.flatMap((print, i) => (print === other[i] ? [] : [i]))

// The last clip begins at second 30, yet the prints differ from 25 on: the five seconds before a
// changed clip count as near by. A thumbnail is not part of the film's picture and changes no
// second.
test('a changed clip changes its own seconds and those near by, no others', async () => {
  const [before, first, last] = [await printsOf(film), film[0]!, film[3]!]
  expect(before.length).toBe(40)
  const edited = await printsOf([...film.slice(0, 3), { ...last, props: { scale: 90 } }])
  expect(changes(before, edited)).toEqual([25, 26, 27, 28, 29, 30, 31, 32, 33, 34, 35, 36, 37, 38, 39])
  expect(changes(before, await printsOf([{ ...first, thumbnail: 'other' }, ...film.slice(1)]))).toEqual([])
})

// Values that say the same as no values at all must give the same print, even with a record of the
// narrowed state left in the props.
test('a film that was upright for a while has the pictures of before', async () => {
  const [first, ...others] = film
  const back = { posX: 0, posY: 0, scale: 100, fitMode: 'contain', narrowed: { home: { width: 1920 } } }
  expect(changes(await printsOf(film), await printsOf([{ ...first!, props: back }, ...others]))).toEqual([])
})

// Clip c0 ends at second 10, so second 35 is much too far away to change by nearness. Only the
// link to the parent can carry the new scale there.
test('a clip that follows another one changes with it, wherever that lies', async () => {
  const follower = (scale: number) =>
    printsOf([{ ...film[0]!, props: { scale } }, ...film.slice(1, 3), { ...film[3]!, parentClipId: 'c0' }])
  expect(changes(await follower(50), await follower(60))).toContain(35)
})

/**
 * The type serves as the id too, so a payload should get one added track of each type at most.
 */
const trackOf = (type: TimelineTrack['type'], more: Partial<TimelineTrack> = {}): TimelineTrack => ({
  id: type,
  name: type,
  type,
  clips: [],
  ...more,
})

// The number is how many of the 40 seconds get another print. The title starts at 38 and lasts two
// seconds; with the five before it, seconds 33 to 39 change, which makes 7. Hiding the only track
// with pictures changes all 40.
test.each<[string, (payload: ExportTimelinePayload) => void, number]>([
  ['an empty track', ({ tracks }) => tracks.unshift(trackOf('text')), 0],
  [
    'a title on a track of its own',
    ({ tracks }) =>
      tracks.unshift(trackOf('text', { clips: [clip('title', 38, { type: 'text', duration: 2 })] })),
    7,
  ],
  [
    'music',
    ({ tracks }) => tracks.push(trackOf('audio', { clips: [clip('music', 0, { type: 'audio' })] })),
    0,
  ],
  ['a fader', ({ editorState }) => (editorState.trackControls = { t: { volume: 50 } }), 0],
  ['a chapter', ({ editorState }) => (editorState.markers = [{ id: 'm', time: 3 }] as never), 0],
  ['the solo of another track', ({ tracks }) => tracks.push(trackOf('text', { solo: true })), 0],
  ['a hidden track', ({ tracks }) => (tracks[0]!.hidden = true), 40],
])('a film with %s has the pictures of before but for those it changes', async (_name, change, changed) => {
  expect(changes(await printsOf(film), await printsOf(film, change)).length).toBe(changed)
})

// Volume alone leaves a picture as it was, as the fader above shows. An effect that draws the
// sound makes it part of the picture, so the master volume has to count for this clip.
test('what moves with the sound changes with it', async () => {
  const effect = { instanceId: 'e', effectId: 'audioSpectrum', name: '', enabled: true, params: {} }
  const moving = [{ ...film[0]!, effectInstances: [effect] } as TimelineClip, ...film.slice(1)]
  const louder = await printsOf(moving, ({ editorState }) => (editorState.masterVolume = 150))
  expect(changes(await printsOf(moving), louder)).toContain(5)
})

// The chapter in the table above changes nothing, since no clip there reads it. Here an expression
// does, so the same kind of mark must reach the print.
test('a text that its own code writes changes with the marks that it may read', async () => {
  const props = { contentExpression: 'thisComp.marker.key(1).time' }
  const said = [...film.slice(0, 3), { ...film[3]!, type: 'text', props } as TimelineClip]
  const marked = await printsOf(said, ({ editorState }) => (editorState.markers = [{ id: 'm' }] as never))
  expect(changes(await printsOf(said), marked)).toContain(35)
})

test('another file under the same name is another picture', async () => {
  const before = await printsOf(film)
  // Path and content stay the same and only the file's times move, so the prints must depend on
  // more than the name.
  utimesSync(source, 1, 1)
  expect(changes(before, await printsOf(film)).length).toBe(40)
})

// The first piece keeps source frame 30. The second begins 40 frames later in the film and so at
// 30 + 40 = 70 in the source. The other finished stretch runs past the end at 100, and nothing is
// left behind it.
test('what is already made is made by nobody else', () => {
  const plain = [{ from: 0, to: 100, source: 'a', sourceFrame: 30 }]
  const finished = [
    { from: 20, to: 40, source: 'b', sourceFrame: 20 },
    { from: 90, to: 120, source: 'b', sourceFrame: 90 },
  ]
  expect(withoutFinished(plain, finished)).toEqual([
    { from: 0, to: 20, source: 'a', sourceFrame: 30 },
    { from: 40, to: 90, source: 'a', sourceFrame: 70 },
  ])
})

// The last column is how many parts can be taken over.
test.each([
  ['.mp4', ['-c:v', 'libx264', '-preset', 'faster'], ['-c:a', 'aac'], 1],
  ['.webm', ['-c:v', 'libvpx', '-deadline', 'realtime', '-b:v', '2M'], ['-c:a', 'libopus'], 1],
  // Its pictures before a keyframe need that one, too.
  ['.mxf', ['-c:v', 'mpeg2video', '-g', '12', '-bf', '2'], ['-c:a', 'pcm_s24le'], 0],
])(
  'what a %s film takes over from an earlier one begins with its own picture',
  async (extension, codec, soundCodec, count) => {
    vi.stubEnv('ZRQ_USER_DATA', folder)
    const path = join(folder, `known${extension}`)
    const run = (args: string[]) => promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...args])
    // Frame 60 is where second 2 begins, the first whole second after the new clip. With keyframes
    // on both sides of it, a cut that is one frame off still decodes, and only comparing the
    // pictures shows the mistake.
    const keyframes = ['-force_key_frames', 'expr:between(n,59,61)+eq(n,720)']
    // 40 seconds at 30 frames give 1200 frames, as long as the payload's film. The end of the film
    // may then serve as a cut, too.
    const sources = ['testsrc2=s=64x36:r=30:d=40', 'sine=r=48000:d=40'].flatMap((one) => [
      '-f',
      'lavfi',
      '-i',
      one,
    ])
    await run([...sources, ...codec, ...keyframes, '-pix_fmt', 'yuv420p', ...soundCodec, path])
    // One hash for each decoded picture, in order. Lines of framemd5 that begin with a digit are
    // frames, and the hash is their last column.
    const picturesOf = async (file: string) => {
      const { stdout } = await run(['-i', file, '-map', '0:v', '-f', 'framemd5', '-'])
      return stdout.split('\n').flatMap((line) => (/^\d/.test(line) ? line.split(',').at(-1)! : []))
    }
    const pictures = await picturesOf(path)

    const payload = payloadOf(film)
    // The codec only goes into the key here, so the extension will do, and it keeps the three
    // films from being taken for one another.
    const known = { timeline: payload, codec: extension }
    const { remember } = await findFinishedParts(known, surfaceMeta(payload))
    await remember(path)
    const changed = payloadOf(film)
    const clips = [clip('new', 0, { duration: 1.9 })]
    changed.tracks.unshift({ id: 'a', name: 'a', type: 'video', clips } as TimelineTrack)
    const { parts } = await findFinishedParts({ ...known, timeline: changed }, surfaceMeta(changed))
    expect(parts).toHaveLength(count)
    for (const part of parts) {
      const dst = join(folder, `part${extension}`)
      await run(buildPlainArgs({ dst, fps: 30, part }).slice(1))
      // The end is exclusive on both sides. Equal hashes mean that the part has exactly these
      // pictures, unchanged by any new encoding.
      expect(await picturesOf(dst)).toEqual(pictures.slice(part.from, part.to))
    }
  },
)
