/*
 * Checks how the wishes for a film become FFmpeg arguments, and what FFmpeg makes of them. Some
 * tests only compare argument lists, as `chooseEncoder` and the `build…` functions return them.
 * Others run the real `ffmpeg` and `ffprobe`, which must be on the path with the encoders named
 * here, and measure the films in temporary folders. The processor count is mocked for the whole
 * file and `card` plays the hardware, so that expected choices don't hang on the machine.
 */
import { execFile, execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { cpus, tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test, vi } from 'vitest'
import { concatList } from '@/host/media'
import { yuvOf } from '../compose/planes'
import { CODECS, codecRefusal } from './codecs'
import { startEncoder } from './encoderProcess'
import { quickened } from './quickEncode'
import { buildConcatArgs, buildFfmpegArgs, buildPlainArgs, chooseEncoder, shardCount } from './wysiwygEncode'

// Sixteen processors on every machine, as the expected thread and window counts are worked out for
// them; the rest of the module, such as `tmpdir`, stays real. `cores()` asks for them only while
// ZRQ_CORES is unset or zero.
vi.mock('node:os', async (load) => ({ ...(await load<object>()), cpus: vi.fn(() => Array(16).fill({})) }))

/**
 * Plays a machine whose detection finds this encoder. Its options merely echo what they were asked
 * for, so a test can read the codec, preset and quality that were passed on.
 */
const card = (name: string) => ({
  detectHw: async () => name,
  codecOptions: (codec: string, preset?: string, crf?: number) => [codec, `${preset}`, `${crf}`],
})
/**
 * In the same order as `usualOptions` gives them, because arrays are compared item by item.
 */
const software = (preset: string, crf: string, threads = '16') => [
  ...['-preset', preset, '-crf', crf, '-pix_fmt', 'yuv420p', '-threads', threads],
]

// A quality of 0 must stay 0 and not fall back to 18, and with eight shards an encoder gets 3
// threads instead of 16. VP9 has no use for the preset, and its 24 is `scaled(18, 24, 1.3)`. A
// detected `libx264` means that there is no hardware, and ProRes stays in software even beside a
// card.
test.each([
  [{}, { codec: 'libx264', encoderArgs: software('faster', '18') }],
  [
    { crf: 0, shards: 8 },
    { codec: 'libx264', encoderArgs: software('faster', '0', '3') },
  ],
  [
    { codecWord: 'VP9', preset: 'slow' },
    {
      codec: 'libvpx-vp9',
      encoderArgs: [
        ...['-deadline', 'good', '-cpu-used', '5', '-row-mt', '1', '-crf', '24', '-b:v', '0'],
        ...['-pix_fmt', 'yuv420p', '-threads', '16'],
      ],
    },
  ],
  [
    { codecWord: 'h265', preferHardware: true, ...card('h264_qsv') },
    { codec: 'hevc_qsv', encoderArgs: ['hevc_qsv', 'fast', '18'], shardCap: 3 },
  ],
  [
    { preferHardware: true, ...card('libx264') },
    { codec: 'libx264', encoderArgs: software('faster', '18') },
  ],
  [
    { codecWord: 'prores', preferHardware: true, ...card('h264_nvenc') },
    { codec: 'prores_ks', encoderArgs: ['-profile:v', '3', '-pix_fmt', 'yuv422p10le'] },
  ],
])('%o is encoded by %o', async (question, expected) => {
  // `toEqual` passes over properties that are undefined, so a choice may carry an undefined
  // `shardCap` where none is listed.
  expect(await chooseEncoder(question)).toEqual(expected)
})

/**
 * Codecs whose options read neither `crf` nor `bitrate`. A new one of that kind has to be added
 * here, since the next test runs over all keys of CODECS.
 */
const FIXED = /^(prores|dnxhd|xdcam|gif|png|tiff|dpx|exr)$/

test.each(Object.keys(CODECS))('%s has the bitrate or the quality that was chosen', async (codecWord) => {
  const argsFor = async (wish: object) => (await chooseEncoder({ codecWord, ...wish })).encoderArgs!.join(' ')
  const isFixed = FIXED.test(codecWord)
  const limited = await argsFor({ bitrate: '4M', preferHardware: true, ...card('h264_qsv') })
  // AV1 gets its limit in kilobits, 4 × 1000 for "4M"; the others name it as it was written. The
  // options that `card` echoes hold no bitrate, so this also shows that preferring hardware
  // doesn't lose it.
  expect(/-b:v 4M|mbr=4000:/.test(limited)).toBe(!isFixed)
  // Between 18 and 30 the scaled numbers move well apart, for AV1 from 25 to 42, so equal lines
  // mean that the quality is ignored.
  expect((await argsFor({ crf: 18 })) === (await argsFor({ crf: 30 }))).toBe(isFixed)
})

test.each(['h264', 'h265', 'vp8', 'vp9', 'av1'])('the encoder of %s takes a bitrate', async (codecWord) => {
  const { codec, encoderArgs } = await chooseEncoder({ codecWord, bitrate: '2M' })
  const pictures = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30', '-t', '0.2']
  // Needs no `expect`: the promise rejects when FFmpeg exits with an error, as it does for options
  // that an encoder refuses.
  await promisify(execFile)('ffmpeg', [...pictures, '-c:v', codec, ...encoderArgs!, '-f', 'null', '-'])
})

test('a film of a second in AV1 takes no more than its bitrate', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zerquill-rate-'))
  const film = join(folder, 'film.mp4')
  const { codec, encoderArgs } = await chooseEncoder({ codecWord: 'av1', bitrate: '500k' })
  // Noise that changes with each frame is hard to compress, so that without a working limit the
  // film would grow far beyond the rate.
  const pictures = ['-f', 'lavfi', '-i', 'testsrc2=s=640x360:r=30', '-vf', 'noise=alls=12:allf=t', '-t', '1']
  await promisify(execFile)('ffmpeg', [...pictures, '-c:v', codec, ...encoderArgs!, film])
  // One second at 500k is 500,000 bits; the rest is room for the container and small overshoots.
  expect((await stat(film)).size * 8).toBeLessThan(600_000)
  await rm(folder, { recursive: true })
})

test('only presets with an equal in the quick settings are replaced', async () => {
  const argsFor = async (preset: string) =>
    quickened(await chooseEncoder({ preset, crf: 20 })).encoderArgs!.join(' ')
  // The faster preset comes with a lower number, 18 in place of 20; the two presets below keep
  // their 20.
  expect(await argsFor('medium')).toContain('-preset superfast -crf 18 -x264-params')
  expect(await argsFor('veryfast')).toContain('-crf 20')
  expect(await argsFor('slow')).toContain('-preset slow -crf 20')
})

// An unknown word is not refused, as `codecRefusal` only judges codecs that it has. Without a word
// the extension decides: `.gif` leads to `gif`, which fits.
test.each<[string | undefined, string, boolean]>([
  ['prores', '.mp4', false],
  ['prores', '.mov', true],
  ['vp9', '.mov', false],
  ['vp8', '.mp4', false],
  ['h264', '.mov', true],
  ['unheard-of', '.mp4', true],
  ['vp9', '.webm', true],
  ['h264', '.webm', false],
  [undefined, '.gif', true],
  ['exr', '.zip', true],
])('%s in a %s file: %s', (codec, extension, fits) => {
  expect(codecRefusal(codec, extension) === null).toBe(fits)
})

// A short film gets few windows even when 16 are wanted, and a cap of 3 wins over a wish for 8.
test.each([
  [47, undefined, undefined, 1],
  [1000, undefined, undefined, 6],
  [1000, 8, 3, 3],
  [100, 16, undefined, 4],
])('%i frames with %s wanted and at most %s are drawn by %i windows', (total, requested, cap, expected) => {
  expect(shardCount(total, requested, { cap })).toBe(expected)
  expect(cpus).toHaveBeenCalled()
})

test('pictures are scaled to whole pixels, and only when both sides are known', () => {
  const filters = (width: number, height: number) =>
    buildFfmpegArgs({ dst: 'a.mp4', fps: 30, scaleTo: { width, height } }).join(' ')
  expect(filters(1919.6, 1080.4)).toContain('scale=1920:1080:flags=lanczos,')
  // A height of 0 stands for an unknown side, so nothing is scaled.
  expect(filters(1920, 0)).not.toContain('lanczos')
})

test('no picture comes early behind a part that an earlier film with chapters has already', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'zerquill-chapters-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const run = (args: string[]) => promisify(execFile)('ffmpeg', ['-v', 'error', ...args])
  const [notes, source, first, second, listPath, dst] = [
    ...['notes.txt', 'source.mp4', 'first.mp4', 'second.mp4', 'list.txt', 'film.mp4'],
  ].map((name) => join(folder, name)) as [string, string, string, string, string, string]
  // In milliseconds: two chapters of 1500 fill the three seconds of the source.
  const chapter = (from: number) =>
    `[CHAPTER]\nTIMEBASE=1/1000\nSTART=${from}\nEND=${from + 1500}\ntitle=${from}\n`
  await writeFile(notes, `;FFMETADATA1\n${chapter(0)}${chapter(1500)}`)
  // B-frames are stored in another order than they are shown in, which makes times at a joint
  // delicate. The notes are the second input, hence `-map_metadata 1`.
  const pictures = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=30:d=3', '-i', notes, '-map_metadata', '1']
  await run([...pictures, '-c:v', 'libx264', '-g', '30', '-bf', '2', source])
  const part = { from: 0, to: 60, source, sourceFrame: 30 }
  await run(buildPlainArgs({ dst: first, fps: 30, part: { ...part, isFinished: true } }))
  await run(buildPlainArgs({ dst: second, fps: 30, part: { ...part, from: 60, to: 90 } }))
  await writeFile(
    listPath,
    concatList([
      { path: first, duration: 2 },
      { path: second, duration: 1 },
    ]),
  )
  await run(buildConcatArgs({ listPath, dst, chapters: notes }))
  const { stdout } = await promisify(execFile)('ffprobe', [
    ...['-v', 'error', '-select_streams', 'v', '-show_entries', 'frame=pts_time', '-of', 'csv=p=0', dst],
  ])
  // Takes just the number at the start of each line, whatever `ffprobe` puts behind it.
  const times = (stdout.match(/^[\d.]+/gm) ?? []).map(Number)
  expect(times).toHaveLength(90)
  // Frames are 33 ms apart, so 5 ms allows for rounded timestamps but not for a picture in a wrong
  // place.
  for (const [frame, time] of times.entries()) expect(Math.abs(time - frame / 30)).toBeLessThan(0.005)
})

test('no pixel of a drawn film has other colours than its page, by more than rounding', async () => {
  const [width, height] = [1920, 1080]
  const folder = await mkdtemp(join(tmpdir(), 'zerquill-colours-'))
  const dst = join(folder, 'picture.yuv')
  // Scattered bytes that are the same in each run, so neighbouring pixels differ strongly and a
  // failure can be repeated.
  const picture = Uint8Array.from({ length: width * height * 4 }, (_, i) => (i * 2_654_435_761) >>> 24)
  const encode = { codec: 'rawvideo', encoderArgs: ['-pix_fmt', 'yuv420p'], frameFormat: 'bgra' }
  const encoder = startEncoder('ffmpeg', buildFfmpegArgs({ ...encode, width, height, dst, fps: 30 }))
  await encoder.write(picture)
  await encoder.finish()
  // In yuv420p the full plane of brightness comes first, then the blue differences with a quarter
  // as many samples.
  const blues = (await readFile(dst)).subarray(width * height, (width * height * 5) / 4)
  const most = blues.reduce((most, code, i) => {
    // The first byte of the upper left of the four pixels that share a sample. Sample 961 lies in
    // row 1, column 1 of its plane, so its block starts at pixel 2 × 1920 + 2 = 3842, byte 15368.
    const at = 4 * (2 * width * Math.floor(i / (width / 2)) + 2 * (i % (width / 2)))
    const four = [at, at + 4, at + 4 * width, at + 4 * width + 4]
    const mean = (channel: number) => four.reduce((sum, pixel) => sum + picture[pixel + channel]! / 4, 0)
    // The bytes lie as blue, green, red, while `yuvOf` takes red first. Its blue difference is
    // centred on 0, the stored one on 128.
    const [, blue] = yuvOf(mean(2), mean(1), mean(0))
    return Math.max(most, Math.abs(code - 128 - blue))
  }, 0)
  expect(most).toBeLessThan(1)
  await rm(folder, { recursive: true })
})

test('films with more light than usual say for which screen they are, in words that the encoder knows', async () => {
  const { codec, encoderArgs } = await chooseEncoder({
    hdrMode: 'hdr10',
    preferHardware: true,
    ...card('h264_qsv'),
  })
  const line = buildFfmpegArgs({ dst: 'a.mp4', fps: 30, codec, encoderArgs }).join(' ')
  // The card is passed over here: the film needs ten bits and x265's own parameters.
  expect(line).toMatch(/t=smpte2084.*-c:v libx265.*yuv420p10le/)
  expect(line).toContain('-color_primaries bt2020 -color_trc smpte2084 -colorspace bt2020nc')
  const screen = 'G(8500,39850)B(6550,2300)R(35400,14600)WP(15635,16450)L(10000000,50)'
  expect(line).toContain(`master-display=${screen}:max-cll=1000,400`)
  // The screen goes through x265's parameters alone, and no tag of an ordinary film may contradict
  // the others.
  expect(line).not.toMatch(/-master_display|-color\w+ bt709/)
})

test('joining encodes no picture again', () => {
  expect(buildConcatArgs({ listPath: 'l', dst: 'a.mp4' }).join(' ')).toContain('-c copy')
})

// Broadcast rates are exact fractions: 29.97 has to come out as 30000/1001, not as the near
// 2997/100.
test.each([
  [29.97, '30000/1001'],
  [15, '15/1'],
])('a film of %d pictures a second can become a broadcast file', async (fps, rate) => {
  const folder = await mkdtemp(join(tmpdir(), 'zerquill-join-'))
  const [piece, listPath, dst] = ['piece.mov', 'list.txt', 'film.mxf'].map((name) => join(folder, name))
  const run = promisify(execFile)
  const { codec, encoderArgs } = await chooseEncoder({ codecWord: 'xdcam' })
  const pictures = ['-f', 'lavfi', '-i', `testsrc2=s=320x180:r=${fps}`, '-frames:v', '12']
  await run('ffmpeg', [...pictures, '-c:v', codec, ...encoderArgs!, '-r', `${fps}`, piece!])
  await writeFile(listPath!, `file '${piece}'`)
  await run('ffmpeg', buildConcatArgs({ listPath: listPath!, dst: dst!, fps }))
  const facts = ['-show_entries', 'stream=r_frame_rate', '-of', 'csv=p=0', dst!]
  expect((await run('ffprobe', ['-v', 'error', ...facts])).stdout).toContain(rate)
  await rm(folder, { recursive: true })
})

test('an encoder that dies says why, and nobody waits for it', async () => {
  const broken = startEncoder('ffmpeg', ['-f', 'rawvideo', '-i', 'pipe:0', 'nowhere.mp4'])
  const write = async () => {
    // Far more than a pipe holds, so some write must meet the end of the process; the first ones
    // may still be buffered.
    for (let i = 0; i < 100; i++) await broken.write(new Uint8Array(1_000_000))
  }
  await expect(write()).rejects.toThrow('Picture size')
  // Once broken, the encoder refuses at once, with the same reason from its error output.
  await expect(broken.write(new Uint8Array(10))).rejects.toThrow('Picture size')
})

test('a ProRes film says which colours it has', () => {
  const folder = mkdtempSync(join(tmpdir(), 'prores-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const dst = join(folder, 'film.mov')
  const size = { width: 64, height: 64 }
  const encoder = { codec: 'prores_ks', encoderArgs: ['-profile:v', '3', '-pix_fmt', 'yuv422p10le'] }
  const args = buildFfmpegArgs({ dst, fps: 25, ...encoder, frameFormat: 'bgra', ...size })
  // A single black frame of 64 × 64 pixels with four bytes each.
  execFileSync('ffmpeg', ['-v', 'error', ...args], { input: Buffer.alloc(64 * 64 * 4) })
  const facts = ['-show_entries', 'stream=color_space,color_transfer,color_primaries', '-of', 'csv=p=0']
  const told = execFileSync('ffprobe', ['-v', 'error', ...facts, dst], { encoding: 'utf8' })
  expect(told.trim()).toBe('bt709,bt709,bt709')
})
