/*
 * Cuts real sounds with FFmpeg and checks where each cut begins, what it holds and how clips
 * without one are counted. Each test describes a few clips, has them prepared on a single track
 * and reads the segments back in the order of the clips. Files are numbered from zero again in
 * every call and all go into one folder, so a test must read its own before the next call writes
 * over them.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readWavLayout } from '@/common/audio'
import type { SegmentedClip } from '@/common/export'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ExportTimelinePayload, TimelineClip, TimelineTrack } from '@/common/project'
import { ffmpeg } from '@/tests/fixtures/keptMedia'
import { prepareAudioSegments } from './audioSegments'

let folder: string
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'zq-segments-'))
  // The output comes last, and its extension picks the container. Two of the media listed further
  // down are not made here: windows.wmv is written by its own test, and gone.mp4 never exists.
  const make = (name: string, ...input: string[]) => ffmpeg(...input, join(folder, name))
  make('tone.wav', '-f', 'lavfi', '-i', 'sine=d=30')
  make('packed.m4a', '-f', 'lavfi', '-i', 'sine=d=5')
  make('speech.mp3', '-f', 'lavfi', '-i', 'sine=d=5', '-b:a', '48k')
  make('call.ogg', '-f', 'lavfi', '-i', 'sine=d=5:r=48000', '-c:a', 'libopus')
  make('silent.mp4', '-f', 'lavfi', '-i', 'color=s=64x64:d=1')
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/**
 * Each clip is two seconds of the tone at the start of the film unless it says otherwise. A
 * medium's id is its file name without the extension, and each claims 30 seconds, however long its
 * file is. The film lasts 40 seconds from startSec.
 */
function prepare(
  clips: Partial<TimelineClip>[],
  track: Partial<TimelineTrack> = {},
  signal?: AbortSignal,
  startSec = 0,
) {
  const payload = {
    tracks: [
      {
        id: 't',
        name: 't',
        type: 'video',
        ...track,
        clips: clips.map((clip, i) => ({
          id: `${i}`,
          type: 'video',
          mediaId: 'tone',
          start: 0,
          duration: 2,
          ...clip,
        })),
      },
    ],
    media: ['tone.wav', 'packed.m4a', 'speech.mp3', 'call.ogg', 'silent.mp4', 'windows.wmv', 'gone.mp4'].map(
      (name) => ({
        id: name.split('.')[0],
        name,
        type: 'video',
        url: toLocalMediaUrl(join(folder, name)),
        duration: 30,
      }),
    ),
    editorState: {},
    startSec,
    endSec: startSec + 40,
  } as unknown as ExportTimelinePayload
  return prepareAudioSegments(payload, { tmpDir: folder, ffmpeg: 'ffmpeg', signal })
}
/**
 * Undefined stands for a clip whose cut failed; one with nothing to hear has none set instead.
 */
const segmentsOf = ({ payload }: Awaited<ReturnType<typeof prepare>>) =>
  payload.tracks[0]!.clips.map((clip) => (clip as SegmentedClip).audioSegment)

// A cut begins a quarter of a second early, hence 4.75 for an in point of 5. The first two clips
// play the same source seconds at different times, so they share a file, and the third gets the
// next number.
test('a clip gets the stretch that it plays, and one take is cut once', async () => {
  const fast = { inPoint: 5, duration: 10, speed: { mode: 'standard', rate: 2 } } as const
  const result = await prepare([fast, { ...fast, start: 20 }, { inPoint: 1 }])
  const url = (n: number) => toLocalMediaUrl(join(folder, `aseg-${n}.wav`))
  expect(segmentsOf(result)).toEqual([
    { url: url(0), offset: 4.75 },
    { url: url(0), offset: 4.75 },
    { url: url(1), offset: 0.75 },
  ])
  // Counts clips that got their sound, not files: three clips, two files.
  expect(result).toMatchObject({ cut: 3, failed: 0 })
  const seconds = execFileSync('ffprobe', [
    ...['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', join(folder, 'aseg-0.wav')],
  ])
  // Ten seconds at double speed play 20 of the source, up to second 25. From 4.75 that is 20.25,
  // and the padding of 0.5 makes 20.75.
  expect(Number(seconds)).toBeCloseTo(20.75, 2)
})

// The film begins at 400, and echoes count from 300 seconds earlier, at 100. At a rate of 0.07 the
// clip has then played 7 seconds of its source; less the quarter second of lead, that is 6.75.
test('of a long clip, a film of its end gets no more than may still echo there', async () => {
  const slow = { duration: 420, speed: { mode: 'standard', rate: 0.07 } } as const
  expect(segmentsOf(await prepare([slow], {}, undefined, 400))).toMatchObject([{ offset: 6.75 }])
})

test.each(['packed.m4a', 'speech.mp3', 'call.ogg'])(
  'the sound of a clip from %s goes on where that of the clip before has ended, to the sample',
  async (name) => {
    // This is sample 112016 at 48 kHz: a whole sample, but in the middle of a packet of 960 as
    // Opus has them. A cut that snapped to packets would show.
    const inPoint = 2 + 1001 / 3000
    const mediaId = name.split('.')[0]
    const [segment] = segmentsOf(await prepare([{ mediaId, inPoint }])) as { offset: number }[]
    // The bytes are copied first because a Buffer may be a view into a larger pool, whose other
    // bytes its buffer would bring along.
    const samplesOf = (name: string) =>
      new Int16Array(
        new Uint8Array(
          execFileSync('ffmpeg', [
            ...['-v', 'error', '-i', join(folder, name), '-ac', '1', '-ar', '48000', '-f', 's16le', '-'],
          ]),
        ).buffer,
      )
    const heardFrom = (samples: Int16Array, seconds: number) => {
      const first = Math.round(seconds * 48_000)
      return samples.subarray(first, first + 1000)
    }
    const whole = heardFrom(samplesOf(name), inPoint)
    // The offset is the source second at which the cut file begins, so the same moment lies that
    // much earlier in it.
    const cut = heardFrom(samplesOf('aseg-0.wav'), inPoint - segment!.offset)
    // The tone is 440 Hz with a peak near 4096, so a shift by one sample would differ by up to
    // about 236. The limit of 100 leaves room for coding noise but not for that.
    expect(Math.max(...cut.map((sample, i) => Math.abs(sample - whole[i]!)))).toBeLessThan(100)
  },
)

test('the sound of a film whose pictures begin a moment after the file counts from the first of them', async () => {
  // Silence for one second, then a tone of about 1000 Hz at half of full scale.
  const bang = ['-f', 'lavfi', '-i', "aevalsrc='if(gte(t,1),0.5*sin(6283*t),0)':s=48000:d=2"]
  const film = ['-f', 'lavfi', '-i', 'color=s=64x64:r=25:d=2', ...bang, '-c:v', 'wmv2', '-c:a', 'wmav2']
  const path = join(folder, 'windows.wmv')
  ffmpeg(...film, path)
  const [segment] = segmentsOf(await prepare([{ mediaId: 'windows' }])) as { offset: number }[]
  const raw = execFileSync('ffmpeg', [
    ...['-v', 'error', '-i', join(folder, 'aseg-0.wav'), '-ac', '1', '-ar', '8000', '-f', 's16le', '-'],
  ])
  const samples = new Int16Array(new Uint8Array(raw).buffer)
  // The first sample well above coding noise, brought back to source seconds by the offset. It has
  // to come out at 1, counted from the first picture.
  const heard = samples.findIndex((sample) => Math.abs(sample) > 2000) / 8000 + segment!.offset
  expect(Math.abs(heard - 1)).toBeLessThan(0.01)
})

// The film itself has no sound, so two cuts can only come from the recording. In the second clip
// the recording stands for seconds 8 to 14; second 10 lies 2 seconds into it, and the offset is
// still told in seconds of the film: 8 + 1.75 = 9.75.
test('a cleaned recording takes the place of the sound in the film', async () => {
  const enhancedAudioSrc = toLocalMediaUrl(join(folder, 'tone.wav'))
  const props = { enhancedAudioSrc, enhancedAudioSpan: { from: 8, to: 14 } }
  const result = await prepare([
    { mediaId: 'silent', props: { enhancedAudioSrc }, duration: 1 },
    { mediaId: 'silent', props, inPoint: 10, duration: 1 },
  ])
  expect(result).toMatchObject({ cut: 2, failed: 0 })
  expect(segmentsOf(result)[1]).toMatchObject({ offset: 9.75 })
})

// The clip carries an old address of a file that doesn't exist, while its medium points to the
// tone. One cut and no failure show that the medium wins.
test('a clip sounds from the file that its medium has now', async () => {
  const path = join(folder, 'gone.mp4')
  const result = await prepare([{ mediaId: 'tone', url: toLocalMediaUrl(path), path }])
  expect(result).toMatchObject({ cut: 1, failed: 0 })
})

// The volume is above zero for 0.16 seconds out of 30. Looking every 0.05 seconds meets it at
// 10.05, 10.1 and 10.15; a step of 0.2 would go from 10 to 10.2 and take the clip for silent.
test('a clip whose drawn volume rises only for a moment is heard', async () => {
  const volume = [0, 10.02, 10.05, 10.15, 10.18].map((time, i) => ({
    time,
    value: i === 2 || i === 3 ? 100 : 0,
  }))
  const result = await prepare([{ duration: 30, keyframes: { volume } }])
  expect(result).toMatchObject({ cut: 1 })
})

test('a source without sound is no failure, a missing one is', async () => {
  // The last clip starts at second 9 of a sound that lasts 5.
  const result = await prepare([
    { mediaId: 'silent' },
    { mediaId: 'gone' },
    { mediaId: 'speech', inPoint: 9 },
  ])
  expect(segmentsOf(result)).toEqual([{ none: true }, undefined, expect.anything()])
  expect(result).toMatchObject({ cut: 1, failed: 1 })
  // Behind the end of its sound, too, a clip has a file that can be read.
  const { buffer } = new Uint8Array(readFileSync(join(folder, 'aseg-2.wav')))
  expect(readWavLayout(buffer).frames).toBe(1)
})

// Programs cut up to twelve sounds together, and one unreadable source fails the whole run. The
// run with clip 7 is halved until that clip is alone, so the count stays at 40 less four silent
// and one missing.
test('of many clips, those without a sound cost no other its own', async () => {
  const clips = Array.from({ length: 40 }, (_, i) => ({
    inPoint: i / 2,
    start: i / 2,
    duration: 0.5,
    mediaId: i === 7 ? 'gone' : i % 10 === 5 ? 'silent' : 'tone',
  }))
  const result = await prepare(clips)
  expect(result).toMatchObject({ cut: 35, failed: 1 })
  const none = segmentsOf(result).flatMap((segment, i) => (segment && 'none' in segment ? [i] : []))
  expect(none).toEqual([5, 15, 25, 35])
})

// The source is missing on purpose: had any of these clips been cut, it would count as failed.
test.each<[string, Partial<TimelineClip>, Partial<TimelineTrack>]>([
  ['at volume 0', { audio: { volume: 0 } }, {}],
  ['muted', { audio: { muted: true } }, {}],
  ['switched off', { disabled: true }, {}],
  ['a frozen picture', { isFreezeFrame: true }, {}],
  ['on a muted track', {}, { muted: true }],
  ['on a hidden track', {}, { hidden: true }],
])('a clip %s is not expected in the sound', async (_name, clip, track) => {
  const result = await prepare([{ mediaId: 'gone', ...clip }], track)
  expect(result).toMatchObject({ cut: 0, failed: 0 })
})

test('stopping ends the cuts', async () => {
  // The clip is needed, since the signal is looked at as the work on a source begins.
  await expect(prepare([{}], {}, AbortSignal.abort())).rejects.toMatchObject({ code: 'ABORTED' })
})
