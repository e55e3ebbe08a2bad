import { once } from 'node:events'
import { writeFile } from 'node:fs/promises'
import { type AddressInfo, createServer } from 'node:net'
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { ffmpegHandler } from '.'
import { factsOf } from './probe'
import { runJob } from './run/job'
import { makeReadable, readableExtension } from './still/readable'

const media = prepareTestMedia()

test('the facts of a film with sound', async () => {
  const path = await media.make(
    'film.mp4',
    ...['-f', 'lavfi', '-i', 'testsrc=s=320x180:r=30000/1001:d=2', '-f', 'lavfi', '-i', 'sine=r=44100:d=2'],
    ...['-pix_fmt', 'yuv420p', '-ac', '2'],
  )
  const facts = await ffmpegHandler.getVideoMetadata(path)
  expect(facts).toMatchObject({
    success: true,
    width: 320,
    height: 180,
    codec: 'h264',
    pixelFormat: 'yuv420p',
    isVFR: false,
    audioCodec: 'aac',
    audioChannels: 2,
    audioSampleRate: 44100,
  })
  expect(facts.success && facts.fps).toBeCloseTo(29.97, 3)
  expect(facts.success && facts.duration).toBeCloseTo(2, 1)
})

test('a file that has changed is looked at again', async () => {
  const film = (seconds: number) =>
    media.make('growing.mp4', '-f', 'lavfi', '-i', `testsrc=s=64x36:r=10:d=${seconds}`)
  for (const seconds of [1, 3]) {
    const path = await film(seconds)
    for (let again = 0; again < 2; again++)
      expect(await ffmpegHandler.getVideoMetadata(path)).toMatchObject({ duration: seconds })
  }
})

test('a file that is no medium is a failure with a reason', async () => {
  const answer = await ffmpegHandler.getVideoMetadata(media.path('nothing.mp4'))
  expect(answer).toMatchObject({ success: false, error: expect.stringContaining('No such file') })
})

test.each([
  ['30/1', '30/1', { fps: 30, isVFR: false }],
  ['30/1', '15/1', { fps: 30, avgFps: 15, isVFR: true }],
  ['30/1', '27/1', { isVFR: false }],
  ['90000/1', '29/1', { fps: 30, isVFR: true }],
  ['90000/1', '8/1', { fps: 60, isVFR: true }],
  ['960/1', '960/1', { fps: 960, isVFR: false }],
  ['0/0', '0/0', { fps: 30, avgFps: 30, isVFR: false }],
])('rates %s and %s', (r_frame_rate, avg_frame_rate, facts) => {
  const stream = { index: 0, codec_type: 'video', r_frame_rate, avg_frame_rate }
  expect(factsOf({ streams: [stream] })).toMatchObject(facts)
})

test.each([
  ['2136:2135', 1920, true],
  ['4:3', 2560, true],
  ['0:1', 1920, false],
])('a film 1920 wide with pixels of %s is shown %i wide', (sample_aspect_ratio, width, isStretched) => {
  const film = { index: 0, codec_type: 'video', width: 1920, height: 1080, sample_aspect_ratio }
  expect(factsOf({ streams: [film] })).toMatchObject({ width, height: 1080, traits: { isStretched } })
})

test('an upright phone film is upright, and the cover of a song is no film', () => {
  const film = {
    index: 0,
    codec_type: 'video',
    width: 1920,
    height: 1080,
    side_data_list: [{ rotation: -90 }],
  }
  expect(factsOf({ streams: [film] })).toMatchObject({ width: 1080, height: 1920 })
  const cover = { index: 0, codec_type: 'video', width: 600, height: 600, disposition: { attached_pic: 1 } }
  expect(factsOf({ streams: [cover] })).not.toHaveProperty('width')
})

test.each([
  ['written', []],
  ['never written', ['-live', '1']],
])('a part of a longer recording whose end was %s is as long as its pictures', async (_, options) => {
  const part = ['-f', 'lavfi', '-i', 'testsrc=s=64x36:r=10:d=3', '-output_ts_offset', '60', ...options]
  const path = await media.make(`part${options.length}.mkv`, ...part)
  expect(await ffmpegHandler.getVideoMetadata(path)).toMatchObject({ duration: 3 })
})

test('a recording whose end was never written is as long as its pictures', async () => {
  const recording = ['-f', 'lavfi', '-i', 'testsrc=s=64x36:r=10:d=7', '-f', 'matroska']
  // What can't go back can't write how long it was.
  const path = media.path('screen.mkv')
  await writeFile(path, await media.pipe(...recording))
  expect(await ffmpegHandler.getVideoMetadata(path)).toMatchObject({ duration: 7 })
  const extension = await readableExtension(path, 'video')
  expect(extension).toBe('.mkv')
  const whole = media.path(`whole${extension}`)
  await makeReadable(path, whole)
  expect(await media.ask(whole, '-show_entries', 'format=duration')).toBe('7.000000')
  expect(await readableExtension(whole, 'video')).toBeNull()
})

test('a project that names an address in the place of a file reaches nobody', async () => {
  let calls = 0
  const server = createServer((socket) => {
    calls++
    socket.destroy()
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  for (const scheme of ['http', 'tcp', 'ftp', 'rtsp', 'gopher']) {
    const address = `${scheme}://127.0.0.1:${port}/film.mp4`
    expect(await ffmpegHandler.getVideoMetadata(address)).toMatchObject({ success: false })
    await expect(runJob(['-i', address, '-f', 'null', '-'])).rejects.toThrow()
  }
  server.close()
  expect(calls).toBe(0)
})
