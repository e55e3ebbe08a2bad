/*
 * These tests call the desktop interface from a page of the running app and check both its answers
 * and the files it leaves behind. They cover encoding drawn frames, sharing one waveform decode,
 * making and cancelling a smaller copy, measuring a film and downloading into a project. The calls
 * run inside the page, so paths are passed in as arguments and only plain results come back. One
 * app serves all of them and has its temporary folder inside the test folder.
 */
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { ffmpeg, ffprobe, makeFilm, prepareTests, testFolder } from './helpers'

const folder = testFolder('requests')
let app: RunningApp
prepareTests(async () => {
  app = await startApp({ env: { TMPDIR: folder, ZQ_OWN_NETWORK: '127.0.0.1' } })
})

test('frames that a page draws become a film with every one of them', async () => {
  const film = join(folder, 'film.mp4')
  const answer = await app.page.evaluate(async (outputPath) => {
    const encoder = desktopApi!.ffmpegEncodeAPI
    const stream = await encoder.beginFrameStream({ outputPath, width: 320, height: 240, fps: 30 })
    // A failed answer is handed back as it is, so that the check below shows its reason.
    if (!stream.success) return stream
    for (let n = 0; n < 60; n++) {
      // A frame is 320 * 240 pixels of four bytes. Each has a grey of its own, up to 59 * 4 = 236,
      // which still fits into a byte.
      const pushed = await encoder.pushFrame(stream.streamId, new Uint8Array(320 * 240 * 4).fill(n * 4))
      if (!pushed.success) return pushed
    }
    return encoder.endFrameStream(stream.streamId)
  }, film)
  expect(answer).toMatchObject({ success: true, framesWritten: 60 })
  // Counting by decoding checks the file itself and not only what the encoder says of it.
  expect(ffprobe(film, 'stream=nb_read_frames', '-count_frames')).toBe('60')
})

test('three requests for one waveform get one answer from one decode', async () => {
  const sound = join(folder, 'ton.wav')
  ffmpeg('-f', 'lavfi', '-i', 'sine=duration=30', sound)
  const answers = await app.page.evaluate(async (path) => {
    const project = await desktopApi!.projectAPI.create('Klang')
    if (!project.success) throw new Error(project.error)
    const ask = () => desktopApi!.cacheAPI.getWaveform(project.projectPath, 'ton', path)
    // All three are asked before the first is answered. The later ones also have to say that
    // nothing was cached, which shows that they shared the running decode and did not read its
    // stored result.
    return Promise.all([ask(), ask(), ask()])
  }, sound)
  expect(answers[0]).toMatchObject({ success: true, cached: false })
  expect(answers[1]).toEqual(answers[0])
  expect(answers[2]).toEqual(answers[0])
})

test('a copy that travels has its sound, tells how far it is, can be cancelled and is found again', async () => {
  const clip = join(folder, 'long.mp4')
  makeFilm(clip, 30, { size: '1280x720', hasSound: true })
  const copy = await app.page.evaluate(async (inputPath) => {
    const { ffmpegEncodeAPI, ffmpeg } = desktopApi!
    const make = (options = {}) =>
      ffmpegEncodeAPI.transcodeForAnalysis({ inputPath, targetBytes: 1_000_000 }, options)
    const stop = new AbortController()
    const stopped = await make({
      signal: stop.signal,
      // Stopping at the first progress above zero hits the work midway. It also proves that
      // progress is reported, since without it the copy would simply be finished.
      onProgress: ({ percent }: { percent: number }) => percent > 0 && stop.abort(),
    }).catch(() => 'stopped')
    const made = await make()
    const facts = await ffmpeg.getMetadata(made.path)
    // The second request must give the same path and size as the first, after a cancelled one that
    // must not get in the way.
    return { stopped, made, again: await make(), facts }
  }, clip)
  expect(copy).toMatchObject({
    stopped: 'stopped',
    again: copy.made,
    facts: { success: true, audioCodec: 'aac' },
  })
  expect(copy.made.size).toBeLessThan(1_100_000)
  expect(copy.made.size).toBeGreaterThan(200_000)
})

test('sound and pictures are measured while the host answers its pages', async () => {
  const film = join(folder, 'box.mp4')
  // Both ends of between() count. At ten frames per second the white box is last drawn at 3.9 and
  // the black one first at 4.0, so no frame has both.
  const box = (color: string, from: number, to: number) =>
    `drawbox=x=200:y=180:w=240:h=120:color=${color}:t=fill:enable='between(t,${from},${to})'`
  ffmpeg(
    ...['-f', 'lavfi', '-i', 'testsrc2=size=640x360:rate=10:duration=8'],
    ...['-f', 'lavfi', '-i', 'anoisesrc=duration=8:seed=1'],
    ...['-vf', `gblur=12,noise=alls=30:allf=t,gblur=3,${box('white', 0, 3.99)},${box('black', 4, 9)}`, film],
  )
  const answers = await app.page.evaluate(async (path) => {
    const { ffmpeg, ffmpegEncodeAPI, audioAPI } = desktopApi!
    return [
      await ffmpeg.getMetadata(path),
      await audioAPI.needsConform(path),
      await ffmpegEncodeAPI.extractFrame(path, { atS: 1, width: 64, height: 36 }),
      await ffmpeg.measurePictureBox(path, { crops: false }),
      await ffmpeg.probeAudio(path),
      await ffmpegEncodeAPI.audioOffset(path, path, { refStartS: 3, pieceStartS: 2, durS: 2 }),
      await ffmpeg.measureMotion('/etc/passwd'),
    ]
  }, film)
  expect(answers).toMatchObject([
    { success: true, width: 640, audioCodec: 'aac', isVFR: false },
    { needsConform: true },
    { success: true, mimeType: 'image/jpeg' },
    { success: true, box: { pictures: [{ end_s: 4 }, { end_s: 8 }] } },
    { success: true, stuck: false, empty: false },
    { success: true, offsetS: 1 },
    { success: false },
  ])
})

test('a download goes into the assets of its project, and a failed one changes nothing', async () => {
  // The zero byte in front makes the body five bytes long and shows that it is stored unchanged.
  const server = createServer((request, response) =>
    request.url === '/good' ? response.end('\0good') : response.writeHead(404).end(),
  )
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const { answers, target } = await app.page.evaluate(async (from) => {
    const project = await desktopApi!.projectAPI.create('Netz')
    if (!project.success) throw new Error(project.error)
    const load = desktopApi!.download.urlToFile
    const target = `${project.projectPath}/assets/media/clip.mp4`
    // The order matters: the missing file is loaded onto the target that the first download has
    // filled, and that content has to survive. The last target is inside the project but outside
    // its assets, so it is refused.
    const answers = [
      await load(`${from}/good`, target),
      await load(`${from}/missing`, target),
      await load(`${from}/good`, `${project.projectPath}/project.json`),
    ]
    return { answers, target }
  }, address)
  server.close()
  expect(answers).toEqual([
    { success: true, path: target, size: 5 },
    { success: false, error: 'Download failed: HTTP 404' },
    { success: false, error: 'Destination must be inside the project assets folder' },
  ])
  expect(readFileSync(target, 'utf8')).toBe('\0good')
})
