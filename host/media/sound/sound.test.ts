import { readdir, readFile, rm } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { listen } from '@/tests/fixtures/sound'
import { ffmpegHandler } from '..'
import { AudioConformer } from './conformer'

const media = prepareTestMedia()
const sine = (name: string, seconds: number, peak: number) =>
  media.make(name, '-f', 'lavfi', '-i', `aevalsrc='${peak}*sin(3000*t)':s=44100:d=${seconds}`)

test('a sound is converted once, is as loud as before, and no half of one is ever taken for whole', async () => {
  const conformer = new AudioConformer()
  const source = await sine('song.m4a', 5, 0.3)
  const percents: number[] = []
  const requests = [0, 1].map(() => conformer.conform('song', source, media.folder, (p) => percents.push(p)))
  const conformedPath = media.path('.cache/conformed/song.wav')
  expect(await Promise.all(requests)).toEqual(Array(2).fill({ success: true, conformedPath }))
  expect(percents.at(-1)).toBe(100)
  expect(await media.ask(conformedPath, '-show_entries', 'stream=codec_name,sample_rate,channels')).toBe(
    'pcm_s24le,48000,2',
  )
  expect((await listen(media, conformedPath)).level(0.1, 4.9)).toBeCloseTo(0.3 / Math.SQRT2, 2)

  const stopped = conformer.conform('stopped', source, media.folder)
  conformer.cancelAll()
  expect(await stopped).toMatchObject({ success: false })
  expect(await conformer.conform('../outside', source, media.folder)).toMatchObject({ success: false })
  expect(await conformer.conform('text', import.meta.filename, media.folder)).toMatchObject({
    success: false,
  })
  expect(await readdir(media.path('.cache/conformed'))).toEqual(['song.wav'])
})

test('a medium that gets another file while its sound is converted is heard as the new one', async () => {
  const conformer = new AudioConformer()
  const files = [await sine('old.m4a', 5, 0.3), await sine('new.m4a', 2, 0.3)]
  await Promise.all(files.map((file) => conformer.conform('linked', file, media.folder)))
  const path = media.path('.cache/conformed/linked.wav')
  expect(Number(await media.ask(path, '-show_entries', 'format=duration'))).toBeCloseTo(2, 1)
  // Its drive may be away.
  await rm(files[1]!)
  expect(await conformer.conform('linked', files[1]!, media.folder)).toMatchObject({ success: true })
})

test('a disk that is nearly full gets no copies of sounds', async () => {
  const source = await sine('word.m4a', 5, 0.3)
  const answer = await new AudioConformer(async () => 20_000_000).conform('word', source, media.folder)
  expect(answer).toMatchObject({ success: false, error: expect.stringContaining('zu wenig Platz') })
})

test.each([
  ['aac', 44_100, '44100Hz→48000Hz, aac→pcm_s24le'],
  ['mp3', 48_000, 'mp3→pcm_s24le'],
  ['pcm_s16le', 48_000, null],
  [undefined, undefined, null],
])('sound as %s at %s', (audioCodec, audioSampleRate, reason) => {
  const facts = {
    success: true,
    duration: 1,
    size: 1,
    bitrate: 1,
    format: '',
    audioCodec,
    audioSampleRate,
  } as const
  expect(ffmpegHandler.needsAudioConform(facts)).toEqual({ needsConform: reason !== null, reason })
})

test('a quiet file is brought to its loudness in place, silence is left alone', async () => {
  const quiet = await sine('quiet.MP3', 5, 0.01)
  const answer = await ffmpegHandler.normalizeAudio(quiet, { targetLufs: -20 })
  expect(answer).toMatchObject({ success: true, outputLufs: -20 })
  const again = await ffmpegHandler.normalizeAudio(quiet, { targetLufs: -20 })
  expect(again.success && Math.abs(again.inputLufs + 20)).toBeLessThan(1)

  // Short ones too: a word is a sound of its own.
  const word = await sine('word.wav', 1, 0.05)
  await ffmpegHandler.normalizeAudio(word, { targetLufs: -20 })
  const heard = await ffmpegHandler.normalizeAudio(word, { targetLufs: -20 })
  expect(heard.success && Math.abs(heard.inputLufs + 20)).toBeLessThan(1)

  const silence = await sine('silence.wav', 2, 0)
  const before = await readFile(silence)
  expect(await ffmpegHandler.normalizeAudio(silence)).toEqual({
    success: true,
    inputLufs: -99,
    outputLufs: -99,
    skipped: true,
  })
  expect(await readFile(silence)).toEqual(before)
  expect(await ffmpegHandler.normalizeAudio(media.path('gone.wav'))).toMatchObject({ success: false })
}, 300_000)

test.each([
  ['on one channel', 5, (wave: string) => wave],
  ['on two channels', 5, (wave: string) => `${wave}|${wave}`],
  ['as short as a word', 1, (wave: string) => wave],
])('a sound %s becomes as loud as it is heard', async (name, seconds, on) => {
  const wave = on('0.05*sin(3000*t)')
  const path = await media.make(`${name}.wav`, '-f', 'lavfi', '-i', `aevalsrc=${wave}:s=48000:d=${seconds}`)
  await ffmpegHandler.normalizeAudio(path, { targetLufs: -18 })
  const heard = await ffmpegHandler.measureLoudness(path)
  expect(heard.success && Math.abs(heard.lufs + 18)).toBeLessThan(0.5)
})
