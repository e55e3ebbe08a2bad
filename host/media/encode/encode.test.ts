import { rm, writeFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { ffmpegHandler } from '..'
import { prepareTestMedia } from '../testMedia'
import { listen } from '../testSound'

const media = prepareTestMedia()

const film = (name: string, seconds: number, sound: string[] = []) =>
  media.make(name, '-f', 'lavfi', '-i', `testsrc=s=160x90:r=30:d=${seconds}`, ...sound, '-pix_fmt', 'yuv420p')
/** 440 Hz, equally loud on each channel. */
const tone = (seconds: number, rate: number, channels: number) => [
  ...['-f', 'lavfi', '-i'],
  `aevalsrc='${Array(channels).fill('0.3*sin(440*2*PI*t)').join('|')}':s=${rate}:d=${seconds}`,
]
const settings = { preset: 'ultrafast', resolution: '160x90', fps: 30 }

test('joined clips are in step, at their pitch and as loud as before, whatever sound they had', async () => {
  const sources = [
    await film('silent.mp4', 2),
    await film('cd.mp4', 2, tone(2, 44_100, 1)),
    await film('studio.mov', 2, tone(2, 48_000, 2)),
  ]
  const clips = []
  for (const [i, source] of sources.entries()) {
    const path = media.path(`clip_${i}.mp4`)
    expect(await ffmpegHandler.convertVideo(source, path, settings)).toEqual({
      success: true,
      outputPath: path,
    })
    expect(
      await media.ask(path, '-select_streams', 'a', '-show_entries', 'stream=sample_rate,channels'),
    ).toBe('48000,2')
    clips.push({ path })
  }
  const outputPath = media.path("film's end.mp4")
  expect(await ffmpegHandler.mergeClips(clips, outputPath)).toEqual({ success: true, outputPath })
  const sound = await listen(media, outputPath)
  expect(sound.seconds).toBeCloseTo(6, 1)
  expect(sound.level(0, 1.9)).toBeLessThan(0.001)
  expect(sound.onset(1)).toBeCloseTo(2, 1)
  for (const from of [2.2, 4.2]) {
    expect(Math.abs(sound.pitch(from, from + 1.5) - 440)).toBeLessThan(3)
    expect(sound.level(from, from + 1.5)).toBeCloseTo(0.3 / Math.SQRT2, 2)
  }
  expect(
    await media.ask(
      outputPath,
      '-count_frames',
      '-select_streams',
      'v',
      '-show_entries',
      'stream=nb_read_frames',
    ),
  ).toBe('180')
})

test('fifty joins don’t move the sound', async () => {
  const sound = ['-f', 'lavfi', '-i', "aevalsrc='if(gte(t,0.2),0.5*sin(2000*t),0)':s=48000:d=0.5", '-ac', '2']
  const path = await film('beep.mp4', 0.5, sound)
  const outputPath = media.path('beeps.mp4')
  await ffmpegHandler.mergeClips(Array(50).fill({ path }), outputPath)
  const heard = await listen(media, outputPath)
  expect(Math.abs(heard.onset(24.55) - 24.7)).toBeLessThan(0.01)
})

test('a failed encode leaves no file and says why', async () => {
  const outputPath = media.path('bad.mp4')
  const answer = await ffmpegHandler.convertVideo(await film('fine.mp4', 1), outputPath, {
    videoFilters: ['nonsense'],
  })
  expect(answer).toMatchObject({
    success: false,
    error: expect.stringMatching(/exited with code 1.*nonsense/s),
  })
  expect(await ffmpegHandler.getVideoMetadata(outputPath)).toMatchObject({ success: false })
})

test('music comes in at its time, from its in point, for its length, and pushes nothing down', async () => {
  const speech = await film('speech.mp4', 6, tone(6, 48_000, 2))
  const music = await media.make(
    'music.wav',
    '-f',
    'lavfi',
    '-i',
    "aevalsrc='if(gte(t,1),0.2*sin(1000*2*PI*t),0)':s=44100:d=30",
  )
  const outputPath = media.path('mixed.mp4')
  const clips = [
    { path: music, start: 1, inPoint: 2, duration: 1, audio: { volume: 100 } },
    { path: music, start: 3, inPoint: 0, duration: 2, audio: { volume: 50 } },
    { path: music, start: 0, duration: 6, audio: { muted: true } },
  ]
  expect(await ffmpegHandler.mixAudioIntoVideo(speech, clips, outputPath)).toEqual({
    success: true,
    outputPath,
  })
  const { level } = await listen(media, outputPath)
  const mixed = (...peaks: number[]) => Math.sqrt(peaks.reduce((sum, peak) => sum + peak ** 2 / 2, 0))
  for (const [from, to, expected] of [
    [0.1, 0.9, mixed(0.3)],
    [1.1, 1.9, mixed(0.3, 0.2)],
    [2.1, 3.9, mixed(0.3)],
    [4.1, 4.9, mixed(0.3, 0.1)],
  ] as const)
    expect(level(from, to), `${from}`).toBeCloseTo(expected, 2)
})

test('captions are attached without touching the picture', async () => {
  const source = await film('plain.mp4', 2)
  const srt = media.path('c.srt')
  await writeFile(srt, '1\n00:00:00,000 --> 00:00:01,000\nHallo\n')
  const outputPath = media.path('captioned.mp4')
  const outputArgs = ['-map', '0', '-map', '1', '-c', 'copy', '-c:s', 'mov_text']
  expect(await ffmpegHandler.muxOnly(source, outputPath, { extraInputs: [srt], outputArgs })).toMatchObject({
    success: true,
  })
  expect(await media.ask(outputPath, '-show_entries', 'stream=codec_name')).toBe('h264\nmov_text')
})

test.each([
  ['h264_nvenc', 'fast', 23, '-rc vbr -cq 23 -preset p4 -pix_fmt yuv420p'],
  ['hevc_videotoolbox', 'medium', 23, '-q:v 58 -pix_fmt yuv420p -tag:v hvc1'],
  ['h264_qsv', 'slow', 20, '-global_quality 20 -preset veryslow -pix_fmt yuv420p'],
  ['libx265', 'slow', 28, '-preset slow -crf 28 -pix_fmt yuv420p -tag:v hvc1'],
])('%s at %s', (codec, preset, crf, options) => {
  expect(ffmpegHandler.buildCodecOutputOptions(codec, preset, crf).join(' ')).toBe(options)
})

test('joined chunks keep the sound of their stretch', async () => {
  const chunk = await film('chunk.mp4', 1)
  const source = await film('source.mp4', 4, tone(4, 44_100, 1))
  const answer = await ffmpegHandler.joinVideoChunks([chunk, '', chunk], {
    audioPath: source,
    startS: 1,
    endS: 3,
  })
  if (!answer.success) throw new Error(answer.error)
  expect((await listen(media, answer.path)).seconds).toBeCloseTo(2, 1)
  await rm(answer.path)
  expect(await ffmpegHandler.joinVideoChunks([''])).toEqual({ success: false, error: 'no chunks' })
})
