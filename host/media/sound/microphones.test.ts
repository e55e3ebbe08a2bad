import { rm } from 'node:fs/promises'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { listen } from '@/tests/fixtures/sound'
import { generateWaveform } from '../cache/waveforms'
import { conformVFR, interpretFootage, transcodeForAnalysis } from '../conversions'
import { joinVideoChunks } from '../encode/chunks'
import { deinterlaceIfNeeded, extractAudioClip, extractTimelineAudio, extractVideoClip } from '../extract'
import { readTraits } from '../footage'
import { audioOffset, measureLoudness } from '../measure'
import { proxyArgs } from '../proxy/encode'
import { PROXY_PROFILES } from '../proxy/profiles'
import { reverseClip } from '../reverse'
import { runJob } from '../run/job'
import { AudioConformer } from './conformer'

const media = prepareTestMedia()
const SECONDS = 4
let film = ''

/** A camera of television: one speaks in the first half, another in the second, and nobody at the other two inputs. */
beforeAll(async () => {
  const voice = (pitch: number, from: number) =>
    `aevalsrc='0.4*sin(${pitch}*2*PI*t)*between(t,${from},${from + SECONDS / 2})':s=48000:d=${SECONDS}`
  const sounds = [voice(300, 0), voice(1000, SECONDS / 2), voice(0, 0), voice(0, 0)]
  film = await media.make(
    'camera.mxf',
    ...['-f', 'lavfi', '-i', `testsrc2=s=320x180:r=50:d=${SECONDS}`],
    ...sounds.flatMap((sound) => ['-f', 'lavfi', '-i', sound]),
    ...['-map', '0', '-map', '1', '-map', '2', '-map', '3', '-map', '4'],
    ...[
      '-vf',
      'interlace,setfield=tff',
      '-flags',
      '+ilme+ildct',
      '-c:v',
      'mpeg2video',
      '-q:v',
      '3',
      '-c:a',
      'pcm_s24le',
    ],
  )
})

const voiceAt = (pitch: number, from: number) =>
  `aevalsrc='0.2*sin(${pitch}*2*PI*t)*between(t,${from},${from + 0.5})':s=48000:d=4`

const made: string[] = []
afterEach(() => Promise.all(made.splice(0).map((path) => rm(path, { force: true }))))

const pathOf = (answer: unknown) => {
  expect(answer).toMatchObject({ success: true })
  const { path, outputPath, conformedPath } = answer as Record<string, string | undefined>
  made.push((path ?? outputPath ?? conformedPath)!)
  return made[0]!
}
const all = { startS: 0, endS: SECONDS }

test.each<[string, 'stereo' | 'mono', (target: string) => Promise<unknown>]>([
  [
    'light copy',
    'stereo',
    async (path) => {
      const traits = await readTraits(film)
      await runJob([...proxyArgs(film, PROXY_PROFILES['480p']!, null, 'libx264', { traits }), path])
      return { success: true, path }
    },
  ],
  ['copy with a steady rate', 'stereo', (target) => conformVFR(film, target, 25)],
  ['copy of another speed', 'stereo', (target) => interpretFootage(film, target, { conformFrameRate: 25 })],
  ['copy of whole pictures', 'stereo', () => deinterlaceIfNeeded(film)],
  ['cut piece', 'stereo', () => extractVideoClip(film, { ...all, keepAudio: true })],
  ['sound for pages', 'stereo', () => new AudioConformer().conform('camera', film, media.folder)],
  [
    'sound of the timeline',
    'stereo',
    () => extractTimelineAudio([{ filePath: film, duration: SECONDS }], { channels: 2, sampleRate: 48_000 }),
  ],
  ['enlarged pieces', 'stereo', () => joinVideoChunks([film], { audioPath: film, ...all })],
  ['small copy', 'mono', (target) => transcodeForAnalysis(film, target, { targetBytes: 1e6, durationS: 4 })],
  ['voice', 'mono', () => extractAudioClip(film, all)],
])('all who speak into a camera are heard in its %s', async (name, channels, make) => {
  const path = pathOf(await make(media.path(`${name}.mp4`)))
  const second = await listen(media, path, channels === 'mono' ? 'c0' : 'c1')
  expect((await listen(media, path)).pitch(0.5, 1.5)).toBeCloseTo(300, -1)
  expect(second.pitch(2.5, 3.5)).toBeCloseTo(1000, -1)
})

// Recorders name their channels as a cinema's, or not at all, or have more than any cinema.
test.each([
  ['named', 6, ''],
  ['with the time when it began', 6, '-write_bext 1 -metadata time_reference=48000'],
  ['of three', 3, ''],
  ['of eight', 8, ''],
])(
  'every microphone of a recorder is heard, each as loud as the others: %s',
  async (name, count, options) => {
    const each = Array.from({ length: count }, (_, i) => ['-f', 'lavfi', '-i', voiceAt(300 + 100 * i, i / 2)])
    const merged = ['-filter_complex', `amerge=inputs=${count}`, '-c:a', 'pcm_s24le']
    const path = await media.make(
      `${name}.wav`,
      ...each.flat(),
      ...merged,
      ...options.split(' ').filter(Boolean),
    )
    const span = { filePath: path, duration: count / 2 }
    const heard = pathOf(await extractTimelineAudio([span], { channels: 2, sampleRate: 48_000 }))
    const sides = [await listen(media, heard, 'c0'), await listen(media, heard, 'c1')]
    const powers = each.map((_, i) =>
      sides.reduce((sum, side) => sum + side.level(i / 2 + 0.1, i / 2 + 0.4) ** 2, 0),
    )
    expect(powers).toEqual(powers.map(() => expect.closeTo(0.02, 3)))
  },
)

test('the copy that plays backwards begins with who spoke last', async () => {
  const { outputPath } = await reverseClip('back', film, { outSec: SECONDS }, media.folder)
  expect((await listen(media, outputPath, 'c1')).pitch(0.5, 1.5)).toBeCloseTo(1000, -1)
})

test('waveform, loudness and places in a camera’s film are measured of all who speak', async () => {
  const { rms } = (await generateWaveform(media.folder, 'camera', film)) as { rms: number[] }
  expect(Math.max(...rms.slice(1200, 1800))).toBeGreaterThan(0.05)
  expect(await measureLoudness(film, { startS: 2.5 })).toMatchObject({ success: true })
  const stretch = { refStartS: 2.5, pieceStartS: 2.5, durS: 1 }
  expect(await audioOffset(film, film, stretch)).toMatchObject({ score: expect.closeTo(1, 1) })
})
