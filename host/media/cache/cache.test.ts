/*
 * Runs the cache functions on short films and sounds drawn by FFmpeg, and on files with set ages,
 * then checks the answers and what lies in the folders. The tests share one `media`, so they use
 * different identifiers: a repeated one would be answered from the cache. Two tests feed samples
 * straight to the level meter, without a file.
 */
import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { cacheManager } from '.'
import { createLevelMeter } from './levels'

const media = prepareTestMedia()

test('the waveform lies where the sound is', async () => {
  const source = await media.make(
    'burst.m4a',
    ...['-f', 'lavfi', '-i', "aevalsrc='if(between(t,2,4),0.5*sin(880*t),0)':s=44100:d=6"],
  )
  const waveform = await cacheManager.generateWaveform(media.folder, 'burst', source)
  if (!waveform.success) throw new Error(waveform.error)
  // 2000 peaks cover six seconds, so second 2.1 is peak 700 and second 3.9 is peak 1300. The
  // ranges stay clear of the edges, where a lossy encoder may blur the sound.
  const loudest = (from: number, to: number) =>
    Math.max(...waveform.peaks.slice((from * 2000) / 6, (to * 2000) / 6))
  expect(waveform.duration).toBeCloseTo(6, 1)
  expect(loudest(0, 1.9)).toBeLessThan(0.01)
  expect(loudest(2.1, 3.9)).toBeCloseTo(0.5, 1)
  expect(loudest(4.2, 6)).toBeLessThan(0.01)

  // The source path leads nowhere, so only the stored file can answer. Six seconds need no fine
  // levels, hence that file is complete for `getCachedWaveform`.
  const again = await cacheManager.generateWaveform(media.folder, 'burst', '/gone')
  expect(again).toMatchObject({ success: true, cached: true, peaks: waveform.peaks })
  expect(await readdir(media.path('cache/waveforms'))).toEqual(['burst.json'])

  const onFullDisk = join(media.folder, 'voll')
  await mkdir(onFullDisk)
  // A plain file named `cache` keeps the folder from being made: saving fails, yet the answer must
  // equal the first one, `cached: false` included.
  await writeFile(join(onFullDisk, 'cache'), '')
  expect(await cacheManager.generateWaveform(onFullDisk, 'burst', source)).toEqual(waveform)
})

test('the waveform of a long recording shows its words and pauses', async () => {
  // 1200 seconds at 100 levels a second are 120,000, above the 2000 beyond which fine levels are
  // kept.
  const source = await media.make(
    'talk.wav',
    ...['-f', 'lavfi', '-i', "aevalsrc='if(lt(mod(t,1),0.5),0.5*sin(880*t),0)':s=8000:d=1200"],
  )
  for (const isCached of [false, true]) {
    const waveform = await cacheManager.generateWaveform(media.folder, 'talk', source)
    if (!waveform.success) throw new Error(waveform.error)
    expect(waveform.cached).toBe(isCached)
    const { fine = [], duration } = waveform
    // Each level covers 10 ms: second 3.515 falls on level 351, which spans 3.51 to 3.52, just
    // after the tone ends at 3.5.
    const levelAt = (time: number) => fine[Math.floor((time / duration) * fine.length)]
    for (const second of [3, 600, 1190]) {
      expect(levelAt(second + 0.25)).toBeCloseTo(0.5 / Math.SQRT2, 1)
      expect(levelAt(second + 0.75)).toBe(0)
      // Where it ends can be seen to less than a picture.
      expect(levelAt(second + 0.515)).toBe(0)
    }
  }

  // An earlier version kept fewer levels: they are still seen while the recording is away.
  const kept = media.path('cache/waveforms/talk.json')
  const file = JSON.parse(await readFile(kept, 'utf8'))
  // 30,000 levels are fewer than the 120,000 this duration needs, so the file is a miss at first;
  // only when reading the source fails does `generateWaveform` accept it.
  await writeFile(kept, JSON.stringify({ ...file, fine: file.fine.slice(0, 30_000) }))
  expect(await cacheManager.generateWaveform(media.folder, 'talk', '/gone')).toMatchObject({ cached: true })
  // This has to come last, since it writes the full levels over the shortened file.
  expect(await cacheManager.generateWaveform(media.folder, 'talk', source)).toMatchObject({ cached: false })
})

test('levels are the same however long the sound is and however it arrives in pieces', () => {
  // A ramp over a million samples: cells are merged several times on the way.
  const length = 1_000_000
  const sound = Buffer.alloc(length * 2)
  for (let i = 0; i < length; i++)
    sound.writeInt16LE(Math.floor((i / length) * 32_000) * (i % 2 ? 1 : -1), i * 2)
  const meter = createLevelMeter()
  // 4097 is odd, so a chunk can end in the middle of a sample, and the meter must carry that byte
  // over to the next push.
  for (let at = 0; at < sound.length; at += 4097) meter.push(sound.subarray(at, at + 4097))
  const { peaks, rms, samples } = meter.read(100)
  expect(samples).toBe(length)
  for (const [bucket, peak] of peaks.entries()) {
    // The ramp rises within a bucket, so its peak is the value at the bucket's end and its RMS is
    // near the middle one: bucket 49 gives about 0.488 and 0.483.
    expect(peak).toBeCloseTo((((bucket + 1) / 100) * 32_000) / 32_768, 2)
    expect(rms[bucket]).toBeCloseTo((((bucket + 0.5) / 100) * 32_000) / 32_768, 2)
  }
})

test('a click that is shorter than its levels has no gaps', () => {
  const meter = createLevelMeter()
  const samples = Buffer.alloc(2 * 800)
  for (let i = 0; i < 800; i++) samples.writeInt16LE(16_384, 2 * i)
  meter.push(samples)
  // 800 cells for 2000 buckets make a step of 0.4, so buckets 0, 1 and 2 all read cell 0. A bucket
  // without a cell would be 0.
  const { peaks, rms } = meter.read(2000)
  expect(Math.min(...peaks, ...rms)).toBe(0.5)
})

test('a filmstrip shows the seconds it names', async () => {
  // Every second is as bright as it is late.
  const source = await media.make(
    'clock.mp4',
    ...['-f', 'lavfi', '-i', 'color=black:s=160x90:r=20:d=7', '-vf', "geq=lum='16+30*T':cb=128:cr=128"],
  )
  // Seven seconds give ceil(7 / 2) = 4 frames, 7 / 4 = 1.75 seconds apart.
  const strip = await cacheManager.generateFilmstrip(media.folder, 'clock', source, 7)
  if (!strip.success) throw new Error(strip.error)
  expect(strip.frames.map((frame) => frame.time)).toEqual([0, 1.75, 3.5, 5.25])
  for (const { time, path } of strip.frames) {
    const [grey] = await media.decode(path, '-vf', 'scale=1:1,format=gray', '-f', 'rawvideo')
    // Luma 16 to 235 is stretched to 0 to 255, hence 255 / 219: the frame at 1.75 seconds should
    // be about 61. Brightness grows by some 35 a second, so 6 either way allows about 0.17
    // seconds.
    expect(grey).toBeGreaterThan((30 * time * 255) / 219 - 6)
    expect(grey).toBeLessThan((30 * time * 255) / 219 + 6)
  }
}, 300_000)

test.each([
  ['logo.png', []],
  ['logo.mov', ['-c:v', 'prores_ks', '-pix_fmt', 'yuva444p10le']],
  ['logo.webm', ['-c:v', 'libvpx-vp9', '-pix_fmt', 'yuva420p']],
])('the small picture of %s stands upright, and is black where that is transparent', async (name, codec) => {
  // White lies under the transparent lower half too, so it turns black only if the alpha is
  // applied.
  const drawn = [
    '-f',
    'lavfi',
    '-i',
    'color=white:s=800x1200,format=rgba,geq=r=255:g=255:b=255:a=255*lt(Y\\,600)',
  ]
  const source = await media.make(name, ...drawn, '-frames:v', '1', ...codec)
  // Each format has an identifier of its own, or the second would get the first one's stored
  // thumbnail.
  const made = await cacheManager.generateThumbnail(media.folder, name.replace('.', '-'), source)
  if (!made.success) throw new Error(made.error)
  const pixels = await media.decode(made.path, '-f', 'rawvideo', '-pix_fmt', 'gray')
  // Width 320 turns 1200 rows into 480, at one byte a pixel; row 100 is in the opaque upper half,
  // row 400 in the transparent one.
  expect(pixels.length).toBe(320 * 480)
  expect([pixels[320 * 100]! > 250, pixels[320 * 400]! < 5]).toEqual([true, true])
})

test('a thumbnail past the end is a failure and leaves no file', async () => {
  const source = await media.make('short.mp4', '-f', 'lavfi', '-i', 'testsrc=s=160x90:d=1')
  expect(await cacheManager.generateThumbnail(media.folder, 'short', source, 0.5)).toMatchObject({
    success: true,
    path: media.path('cache/thumbnails/short/frame_0005.jpg'),
  })
  expect(await cacheManager.generateThumbnail(media.folder, 'short', source, 60)).toMatchObject({
    success: false,
  })
  expect(await readdir(media.path('cache/thumbnails/short'))).toEqual(['frame_0005.jpg'])
})

test.each(['../../outside', 'a/b', '..'])('the identifier %s reaches no other folder', async (uuid) => {
  const film = ['-f', 'lavfi', '-i', 'testsrc=s=160x90:d=1', '-f', 'lavfi', '-i', 'sine=d=1']
  const source = await media.make('whole.mp4', ...film)
  const invalid = { success: false, error: expect.stringContaining('Invalid asset') }
  expect(await cacheManager.generateThumbnail(media.folder, uuid, source, 0)).toMatchObject(invalid)
  expect(await cacheManager.generateFilmstrip(media.folder, uuid, source, 1)).toMatchObject(invalid)
  // The waveform's path is built before its `try`, so a bad identifier rejects here instead of
  // giving a failure result.
  await expect(cacheManager.generateWaveform(media.folder, uuid, source)).rejects.toThrow('Invalid asset')
  expect(existsSync(media.path('outside'))).toBe(false)
})

test('unused files go after a month or above the limit, never pending work and reversed clips', async () => {
  const cache = media.path('old/cache')
  const day = 24 * 60 * 60
  const ages = {
    'proxy-queue.json': 99,
    'reversed/a_reversed.mp4': 99,
    'thumbnails/a/frame_0000.jpg': 31,
    'thumbnails/a/frame_0001.jpg': 9,
    'waveforms/a.json': 5,
    'filmstrips/a/strip_000.jpg': 1,
  }
  const files = Object.keys(ages)
  for (const [file, days] of Object.entries(ages)) {
    await mkdir(join(cache, file, '..'), { recursive: true })
    await writeFile(join(cache, file), Buffer.alloc(1000))
    const at = Date.now() / 1000 - days * day
    await utimes(join(cache, file), at, at)
  }
  const there = () => files.map((file) => existsSync(join(cache, file)))
  expect(await cacheManager.tidyCache(media.path('old'))).toEqual({ deletedCount: 1 })
  expect(there()).toEqual([true, true, false, true, true, true])
  // Three files that may go remain, 3000 bytes. Without the one of 9 days 2000 are left, without
  // that of 5 days 1000, which is within 1500. The queue and the reversed clip don't count.
  expect(await cacheManager.tidyCache(media.path('old'), { maxBytes: 1500 })).toEqual({ deletedCount: 2 })
  expect(there()).toEqual([true, true, false, false, false, true])
})

test('copies of sounds go when nobody has heard them for a day', async () => {
  const folder = media.path('copies/.cache/conformed')
  await mkdir(folder, { recursive: true })
  for (const [name, hours] of [
    ['heard.wav', 1],
    ['unheard.wav', 25],
    ['foreign.txt', 25],
  ] as const) {
    const at = new Date(Date.now() - hours * 3_600_000)
    await writeFile(join(folder, name), '')
    // Both times are set because the later one counts as the last use, and only after writing,
    // which would renew them.
    await utimes(join(folder, name), at, at)
  }
  await cacheManager.removeUnheardSounds(media.path('copies'))
  expect((await readdir(folder)).sort()).toEqual(['foreign.txt', 'heard.wav'])
})

test('an older waveform file is made anew', async () => {
  await mkdir(media.path('cache/waveforms'), { recursive: true })
  // Version 2 is not the current 4, so the file is a miss whatever else it holds.
  await writeFile(media.path('cache/waveforms/old.json'), JSON.stringify({ v: 2, peaks: [1] }))
  const source = await media.make('tone.wav', '-f', 'lavfi', '-i', 'sine=d=1')
  expect(await cacheManager.generateWaveform(media.folder, 'old', source)).toMatchObject({ cached: false })
  expect(JSON.parse(await readFile(media.path('cache/waveforms/old.json'), 'utf8'))).toMatchObject({
    v: 4,
    uuid: 'old',
    sampleRate: 8000,
    duration: 1,
  })
})
