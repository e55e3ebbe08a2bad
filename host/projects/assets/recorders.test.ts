/*
 * Checks by ear that recordings keep their channels from import to the mixed timeline. Test files
 * are made in which voices speak one after another, each in its own channel or track. They are
 * imported into one temporary project, mixed down to stereo, and measured in half-second steps on
 * both sides. The outcome is a row of words such as "left right both", plus whether a clip of the
 * medium starts with a mono mix.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { mediaItemOfAsset } from '@/common/project'
import { clipOfMedium } from '@/common/timeline'
import { mixTimelineAudio } from '@/host/media'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { listen } from '@/tests/fixtures/sound'
import { changeIndex, importAsset, listAssets } from './assetRegistry'

const media = prepareTestMedia()
let project = ''
beforeAll(async () => {
  project = await mkdtemp(join(media.folder, 'Film-'))
  // The import writes its note straight into this folder and would fail without it.
  await mkdir(join(project, 'assets'))
})
afterAll(() => rm(project, { recursive: true, force: true }))

/** One after another speaks for half a second, each into an own microphone. */
const voices = (count: number) =>
  Array.from({ length: count }, (_, i) => [
    ...['-f', 'lavfi', '-i'],
    `aevalsrc='0.2*sin(${2000 + 500 * i}*t)*between(t,${i / 2},${(i + 1) / 2})':s=48000:d=${count / 2}`,
  ]).flat()
/**
 * Merges the voices into a single track with one channel for each, as the recorder cases need it.
 */
const inOneTrack = (count: number) => ['-filter_complex', `amerge=inputs=${count}`, '-c:a', 'pcm_s24le']
/**
 * Writes the broadcast extension into the WAV file with a start time counted in samples: 48000 of
 * them are one second at 48 kHz.
 */
const BEGAN = ['-write_bext', '1', '-metadata', 'time_reference=48000']
const picture = (seconds: number) => ['-f', 'lavfi', '-i', `color=s=64x64:r=25:d=${seconds}`]
/**
 * Inputs count from 0, so after six voices the picture is input 6, which is what the first -map
 * picks. The sound is mapped by the filter's labels, which the cases add.
 */
const inCinema = (count: number, how: string) => [
  ...[...voices(count), ...picture(count / 2), '-filter_complex', how],
  ...['-map', `${count}`, '-c:v', 'mpeg4', '-c:a', 'pcm_s24le'],
]
/**
 * Gives "0.0-FL", "1.0-FR" and so on: the first channel of each input goes to one loudspeaker. The
 * voices thus speak in this order, and the expected rows follow it: left, right, both for the
 * centre and the bass, then left and right again.
 */
const PLACES = ['FL', 'FR', 'FC', 'LFE', 'BL', 'BR'].map((place, i) => `${i}.0-${place}`)
const SURROUND = `join=inputs=6:channel_layout=5.1:map=${PLACES.join('|')}`

/**
 * Goes the way of a real clip: the record from the index becomes a media item, and its path and
 * duration become the one span that is mixed.
 */
const heardOf = async (uuid: string) => {
  const answer = await listAssets(project)
  const item = mediaItemOfAsset(uuid, answer.assets[uuid]!, project, undefined)
  const duration = item.duration!
  const span = { filePath: item.path!, duration }
  const sound = join(project, 'heard.wav')
  await mixTimelineAudio([span], sound, { channels: 2, sampleRate: 48_000 })
  const sides = [await listen(media, sound, 'c0'), await listen(media, sound, 'c1')] as const
  // Each case uses the same file name, so the mix goes once both sides have been read.
  await rm(sound)
  // Leaves a tenth of a second free at both ends of a step, so that a neighbouring voice doesn't
  // count: the step at 1.5 is measured from 1.6 to 1.9.
  const isHeard = (side: 0 | 1, at: number) => sides[side].level(at + 0.1, at + 0.4) > 0.05
  // Two steps for each second: four voices last 2 seconds and give four words. The count rests on
  // the imported duration, so a wrong duration shows up as too many or too few words.
  const places = Array.from({ length: duration * 2 }, (_, i) =>
    isHeard(0, i / 2) ? (isHeard(1, i / 2) ? 'both' : 'left') : isHeard(1, i / 2) ? 'right' : 'none',
  )
  const { effects } = clipOfMedium(item, 0).audio ?? {}
  return { places: places.join(' '), isMixed: effects?.channelFill?.mode === 'mono-mix' }
}
/**
 * Throws on a failed import, so a case reports that error and not a wrong row of words.
 */
const imported = async (path: string) => {
  const answer = await importAsset(project, path)
  if (!answer.success) throw new Error(answer.error)
  return answer.uuid
}

// A clip of what is mixed is heard in the middle.
test.each<[string, string[], { places: string; isMixed: boolean }]>([
  [
    'recorder of four.wav',
    [...voices(4), ...inOneTrack(4), ...BEGAN],
    { places: 'left right left right', isMixed: true },
  ],
  [
    'recorder of six.wav',
    [...voices(6), ...inOneTrack(6), ...BEGAN],
    { places: 'left right left right left right', isMixed: true },
  ],
  [
    'camera.mov',
    [...voices(2), ...picture(1), '-map', '2', '-map', '0', '-map', '1', '-c:a', 'pcm_s24le'],
    { places: 'left right', isMixed: true },
  ],
  ['two channels.wav', [...voices(2), ...inOneTrack(2)], { places: 'left right', isMixed: false }],
  [
    'surround.mov',
    [...inCinema(6, `${SURROUND}[a]`), '-map', '[a]'],
    { places: 'left right both both left right', isMixed: false },
  ],
  [
    'surround.aiff',
    [...voices(6), '-filter_complex', SURROUND, '-c:a', 'pcm_s24be'],
    { places: 'left right both both left right', isMixed: false },
  ],
  [
    'mix of an audio program.wav',
    [...voices(6), '-filter_complex', SURROUND, '-c:a', 'pcm_s24le', '-write_bext', '1'],
    { places: 'left right both both left right', isMixed: false },
  ],
  [
    'mix from the second hour on.wav',
    [
      ...[...voices(6), '-filter_complex', SURROUND, '-c:a', 'pcm_s24le'],
      ...['-write_bext', '1', '-metadata', `time_reference=${3603.6 * 48_000}`],
    ],
    { places: 'left right both both left right', isMixed: false },
  ],
  [
    'a track for each loudspeaker.mov',
    [
      ...inCinema(6, `${SURROUND},channelsplit=channel_layout=5.1[a][b][c][d][e][f]`),
      ...['a', 'b', 'c', 'd', 'e', 'f'].flatMap((name) => ['-map', `[${name}]`]),
    ],
    { places: 'left right both both left right', isMixed: false },
  ],
])('%s is heard as it was recorded', async (name, options, expected) => {
  expect(await heardOf(await imported(await media.make(name, ...options)))).toEqual(expected)
})

test('a recorder that came in with an older version is heard in the middle, too', async () => {
  const uuid = await imported(await media.make('earlier.wav', ...voices(4), ...inOneTrack(4), ...BEGAN))
  // Takes away what probing found, which leaves a record like one written before traits existed.
  // The clip must still come out as a mono mix.
  await changeIndex(project, ({ assets }) => delete assets[uuid]!.traits)
  expect((await heardOf(uuid)).isMixed).toBe(true)
})

test('a voice message keeps the pauses that its coder has left out, also the last one', async () => {
  const word = Buffer.from('048d3d26a77ba554e040f9802a', 'hex')
  // AMR has 50 frames a second, so half a second of speech is 25 frames.
  const frames = (frame: Buffer, seconds: number) => Array<Buffer>(seconds * 50).fill(frame)
  const pause = Buffer.of(0x7c)
  // Speech and pauses last 0.5, 1, 0.5 and 1 seconds, which makes 3 seconds or six steps. If the
  // last pause were lost, the row would end after "both none none both".
  const message = [...frames(word, 0.5), ...frames(pause, 1), ...frames(word, 0.5), ...frames(pause, 1)]
  const path = media.path('message.amr')
  await writeFile(path, Buffer.concat([Buffer.from('#!AMR\n'), ...message]))
  expect((await heardOf(await imported(path))).places).toBe('both none none both none none')
})
