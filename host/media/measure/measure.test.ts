/*
 * Checks each measurement against sounds and pictures whose right answer follows from the formula
 * that makes them. The arithmetic is tried on samples and grey frames computed in place, so its
 * numbers can be exact. The functions that take a path get small files which FFmpeg makes through
 * the shared `media`, and failures are expected as results with `success: false`, not as
 * exceptions. Helpers such as `film`, `filmed` and `speaker` build the material; their constants
 * and the expected values depend on each other, so change them together.
 */
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { audioOffset, measureMotion, measurePictureBox, pictureOffset, probeAudio, shotStarts } from '.'
import { bestLag } from './audioAlign'
import { measureLoudness } from './loudness'
import { audioVerdict, motionScore } from './mediaProbe'
import { measurePictureBox as measureFrames } from './pictureBox'

const media = prepareTestMedia()

test('the earliest of equally good places is found, and none in silence', () => {
  const beat = [0, 1, 0, -1]
  // The beat fits equally well at 2 and at 6; the earlier place has to win.
  expect(bestLag(beat, [0, 0, ...beat, ...beat, 0, 0])).toEqual({ lag: 2, score: 1 })
  expect(bestLag([0, 0], [1, 2, 3])).toEqual({ lag: 0, score: 0 })
  // A piece longer than what it is searched in has no place at all, and gets the same answer as
  // silence.
  expect(bestLag([1, 2, 3], [1, 2])).toEqual({ lag: 0, score: 0 })
})

/** Chirping sound and a picture that changes at each of the given seconds. */
const film = (name: string, cuts: number[], delay = 0, ...args: string[]) => {
  // The pitch climbs from 200 Hz by 80 Hz a second while the loudness swings ever faster, so no
  // stretch sounds like another and only one place can fit.
  const tone = `sin(2*PI*t*(200+40*t))*(0.3+0.3*sin(7*t*t))`
  // The steps alternate, so grey goes 60, 180, 60, 180 and stays within a byte. `delay` moves the
  // picture alone; the sound keeps its time.
  const level = cuts.map((cut, i) => `${i % 2 ? -120 : 120}*gte(T,${cut + delay})`).join('+')
  return media.make(
    name,
    ...[
      '-f',
      'lavfi',
      '-i',
      `color=black:size=64x36:rate=25:duration=20,geq=lum='60+${level}':cb=128:cr=128`,
    ],
    ...['-f', 'lavfi', '-i', `aevalsrc='${tone}':duration=20:sample_rate=16000`],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-g', '25', '-c:a', 'pcm_s16le', ...args],
  )
}

test('a piece finds its place in the film by sound, then by picture', async () => {
  const whole = await film('whole.mov', [6.4, 9, 12.2])
  const late = await film('late.mov', [6.4, 9, 12.2], 0.08)
  // Second 0 of the piece is 3.12 of the film. What is heard at 5 s there lies at 1.88 s here,
  // 0.12 before the assumed 2 s.
  const piece = await media.make('piece.mov', '-ss', '3.12', '-i', late, '-c:a', 'pcm_s16le')
  const sound = await audioOffset(whole, piece, { refStartS: 5, pieceStartS: 2 })
  expect(sound).toMatchObject({ success: true, offsetS: -0.12, score: expect.closeTo(1, 2) })
  // AC-3 doesn't give back the very samples, yet the same second in both files must match to
  // within 5 ms.
  const camera = await media.make('camera.mts', '-i', whole, '-c:v', 'libx264', '-c:a', 'ac3')
  expect(await audioOffset(whole, camera, { refStartS: 5, pieceStartS: 5 })).toMatchObject({
    offsetS: expect.closeTo(0, 2),
  })
  // The first cut is expected at 6.4 − 5 + 1.88 = 3.28 s, but the late picture has it at 6.48 −
  // 3.12 = 3.36 s: 0.08 later, though the sound fits. All three cuts lie within the 10 seconds.
  expect(await pictureOffset(whole, piece, { refStartS: 5, expectS: 1.88, durS: 10 })).toMatchObject({
    offsetS: expect.closeTo(0.08, 2),
    pairs: 3,
  })
}, 300_000)

/**
 * Holds the promise, not the path, so that the film is made once for all starts, by whichever case
 * runs first.
 */
let cuts: Promise<string> | undefined
// Frames are 0.04 s apart, so 0.01, 5.03 and 5.99 fall between two of them. That remainder must
// not leak into the times, which count from the beginning of the file and not from `startS`.
test.each([0, 0.01, 5.03, 5.99])('shots start at their frame when looked for from %d s', async (startS) => {
  cuts ??= film('cuts.mov', [6.4, 9])
  const path = await cuts
  expect(await shotStarts(path, { startS, durS: 12 })).toEqual({
    success: true,
    fps: 25,
    times: [expect.closeTo(6.4, 5), expect.closeTo(9, 5)],
  })
})

const tone = (seconds: number) =>
  Int16Array.from({ length: seconds * 16_000 }, (_, i) => 9000 * Math.sin((2 * Math.PI * 440 * i) / 16_000))

test('a voice that got stuck, silence and a file without sound are told apart', async () => {
  // 16,000 samples give 61 frames. The first has none before it to resemble, so the run starts one
  // hop in, at 256 / 16,000 = 0.016 s, and lasts 60 hops, 0.96 s.
  expect(audioVerdict(tone(1), 16_000)).toMatchObject({
    stuckRuns: [{ atS: 0.016, forS: 0.96 }],
    stuck: true,
    empty: false,
  })
  // One sample short of two frames: this takes the early return, whose duration isn't rounded to
  // thousandths.
  expect(audioVerdict(new Int16Array(1023), 16_000)).toMatchObject({ empty: true, durationS: 0.063_937_5 })
  const line = [
    '-f',
    'lavfi',
    '-i',
    'anoisesrc=duration=2:amplitude=0.5:seed=1',
    '-af',
    'adelay=1000,apad=pad_dur=2',
  ]
  expect(await probeAudio(await media.make('line.wav', ...line))).toMatchObject({
    success: true,
    durationS: 5,
    leadingSilenceS: expect.closeTo(1, 1),
    trailingSilenceS: expect.closeTo(2, 1),
    stuck: false,
  })
  // A singer's glide: each moment is like the one before, the end is another sound.
  const glide = Int16Array.from({ length: 16_000 }, (_, i) => 9000 * Math.sin(0.05 * i + 1.2e-6 * i * i))
  // The pitch rises from about 127 to 225 Hz, less than 2 Hz a hop. Comparing neighbours alone
  // would call this stuck; the comparison with the beginning of the run prevents it.
  expect(audioVerdict(glide, 16_000).stuck).toBe(false)
  const mute = await media.make('mute.mp4', '-f', 'lavfi', '-i', 'color=size=64x36:duration=1')
  // A missing sound track is an error of FFmpeg, unlike a silent one, which gets a verdict with
  // `empty`.
  expect(await probeAudio(mute)).toMatchObject({
    success: false,
    error: expect.stringMatching(/^ffmpeg 1: /),
  })
})

test('loudness is that of the asked stretch', async () => {
  // Half of full scale peaks at −6 dB, and a tenth of that amplitude is 20 dB quieter.
  const sound = "aevalsrc='if(lt(t,3),0.5,0.05)*sin(6283*t)':s=48000:d=6"
  const path = await media.make('steps.wav', '-f', 'lavfi', '-i', sound)
  const [loud, quiet] = [await measureLoudness(path, { endS: 3 }), await measureLoudness(path, { startS: 3 })]
  if (!loud.success || !quiet.success) throw new Error('not measured')
  expect(loud.peakDb).toBeCloseTo(-6, 0)
  expect(loud.lufs - quiet.lufs).toBeCloseTo(20, 0)
  const silence = await media.make('silence.wav', '-f', 'lavfi', '-i', 'anullsrc=d=2')
  expect(await measureLoudness(silence)).toMatchObject({ success: false, error: 'Der Clip ist stumm.' })
})

// A sine of 1 kHz at a quarter of full scale reads −12 when both sides carry it, so mono must be
// put on both. The click of 0.2 s is too short to measure unless it is looped, and a centre
// channel loses 3 dB when it is shared between two sides.
test.each([
  ['mono', '0.25*sin(6283*t)', -12],
  ['on both sides', '0.25*sin(6283*t)|0.25*sin(6283*t)', -12],
  ['as short as a click', '0.25*sin(6283*t):d=0.2', -12],
  ['in the middle of surround sound', '0|0|0.25*sin(6283*t)|0|0|0:c=5.1', -15],
])('a tone %s is as loud as it is heard', async (name, sound, lufs) => {
  // The click's own `d=0.2` comes after `d=3` and overrides it.
  const path = await media.make(`${name}.wav`, '-f', 'lavfi', '-i', `aevalsrc=d=3:s=48000:exprs=${sound}`)
  const measured = await measureLoudness(path)
  expect(measured.success && measured.lufs).toBeCloseTo(lufs, 0)
})

/** A clip of 30 frames whose pattern moves on, or is another from the 15th on; `light` changes what is seen of it. */
const filmed = (light: (level: number, n: number, x: number) => number, speed = 0.2, other = 0) =>
  Uint8Array.from({ length: 30 * 32 * 18 }, (_, i) => {
    // 576 is one frame, 32 × 18.
    const [n, x, y] = [Math.floor(i / 576), i % 32, Math.floor((i % 576) / 32)]
    // `other` shifts the pattern at once at frame 15; `speed` lets it drift all the time. Levels
    // lie between 40 and 160, so lightning that adds 95 just reaches 255 without wrapping round.
    const from = n * speed + (n >= 15 ? other : 0)
    return Math.round(light(100 + 60 * Math.sin((x + from) / 3) * Math.cos((y - from) / 4), n, x))
  })

// The last column is the longest standstill: 30 equal frames have 29 changes of 0. The dark room
// stands still too for 15 frames, but counts as 0 because nothing can be seen in it.
test.each([
  ['another picture', filmed((level) => level, 0.2, 5), true, 0],
  ['lightning', filmed((level, n) => (n === 15 || n === 16 ? 95 + level : level)), false, 0],
  ['a white flash', filmed((level, n) => (n === 15 ? 255 : level)), false, 0],
  ['a lamp at one side', filmed((level, n, x) => (n < 15 ? level / 2 : level * (1.4 - x / 40))), false, 0],
  ['a room that was dark', filmed((level, n) => (n < 15 ? 4 : level)), false, 0],
  ['nothing at all', filmed((level) => level, 0), false, 29],
])('a clip in which suddenly comes %s', (_, frames, isCut, longestFrozen) => {
  const score = motionScore(frames, 32, 18)
  expect([score.cutAt === 15, score.cutDiff! > 10]).toEqual([isCut, isCut])
  expect(score.longestFrozen).toBe(longestFrozen)
})

test('what moves is measured beside what a soft picture shows', async () => {
  const clear = motionScore(
    filmed((level) => level),
    32,
    18,
  )
  // A tenth of the contrast makes both the change and the detail about ten times smaller, so their
  // quotient stays.
  const foggy = motionScore(
    filmed((level) => 150 + level / 10),
    32,
    18,
  )
  expect(clear.meanDiff / clear.detail!).toBeCloseTo(foggy.meanDiff / foggy.detail!, 1)
  expect(foggy.longestFrozen).toBe(0)
  const one = await media.make('one.mp4', '-f', 'lavfi', '-i', 'color=size=64x36', '-frames:v', '1')
  // FFmpeg succeeds with code 0 here; it is the number of bytes that falls short.
  expect(await measureMotion(one)).toEqual({
    success: false,
    error: 'ffmpeg 0: fewer than two frames decoded',
  })
})

/** A restless speaker; `paint` draws over it. */
const speaker = (count: number, paint: (x: number, y: number, frame: number) => number | null) =>
  Array.from({ length: count }, (_, n) =>
    Uint8Array.from({ length: 100 * 60 }, (_, i) => {
      const [x, y] = [i % 100, Math.floor(i / 100)]
      // Only `null` lets the speaker through; a painted 0 stays black.
      return paint(x, y, n) ?? 100 + Math.round(12 * Math.sin(x / 9 + n * 2) * Math.cos(y / 7 + n))
    }),
  )

test('pictures in a box over a speaker, and the frame’s own sides as those of the box', () => {
  const shades = [250, 10, 200]
  // Eight frames at the 2 a second given to `measureFrames` make each shade last 4 s.
  const shade = (n: number) => shades[Math.floor(n / 8)]!
  const box = speaker(24, (x, y, n) => (x >= 20 && x < 70 && y >= 30 && y < 50 ? shade(n) : null))
  const found = measureFrames(box, 100, 60, 2)!
  expect(found.pictures).toEqual([
    { start_s: 0, end_s: 4, moving: false },
    { start_s: 4, end_s: 8, moving: false },
    { start_s: 8, end_s: 12, moving: false },
  ])
  expect(Math.abs(found.rect.x - 20) + Math.abs(found.rect.y - 30)).toBeLessThan(3)
  expect(Math.abs(found.rect.w - 50) + Math.abs(found.rect.h - 20)).toBeLessThan(3)
  expect(found.split).toBeUndefined()

  // The fourth picture repeats the first shade, yet counts: three jumps part four pictures.
  const top = speaker(32, (_, y, n) => (y < 20 ? shades[Math.floor(n / 8) % 3]! : null))
  expect(measureFrames(top, 100, 60, 2)).toMatchObject({
    split: true,
    own_jumps: 3,
    rect: { x: 0, y: 0, w: 100 },
    pictures: { length: 4 },
  })
})

/** Shelves on both sides of the speaker, as straight as a box and never hidden. */
const shelf = (x: number, y: number) => ((x < 18 || x > 80) && (x % 6 === 0 || y % 14 === 0) ? 20 : null)

test('pictures in a box are found in a room full of straight lines', () => {
  const inBox = (x: number, y: number) => x >= 12 && x < 76 && y >= 33 && y < 52
  // Strips of 16 pixels put upright edges inside the box as well, which must not be taken for its
  // sides. A new picture every 6 frames makes 6 of 36.
  const picture = (x: number, n: number) => 60 + ((Math.floor(n / 6) * 97 + Math.floor(x / 16) * 53) % 190)
  const room = speaker(36, (x, y, n) => (inBox(x, y) ? picture(x, n) : shelf(x, y)))
  const { rect, pictures } = measureFrames(room, 100, 60, 2)!
  // Each of the four sides may miss by less than 4 pixels.
  const away = [rect.x - 12, rect.y - 33, rect.x + rect.w - 76, rect.y + rect.h - 52].map(Math.abs)
  expect(Math.max(...away)).toBeLessThan(4)
  expect(pictures).toHaveLength(6)
})

// Each case gets one step further before it fails: enough frames, steady lines, a field that
// changes by itself, and surroundings that move too.
test.each([
  ['too short', speaker(5, () => null), 'zu wenige Einzelbilder zum Messen (5)'],
  [
    'nothing steady',
    speaker(9, () => null),
    'keine gerade Kante steht in genug Einzelbildern an derselben Stelle',
  ],
  [
    'a room full of straight lines',
    speaker(36, (x, y) => shelf(x, y)),
    expect.stringContaining('kein Feld daran wechselt seinen Inhalt für sich allein'),
  ],
  [
    'a clip in its own window',
    speaker(9, (x, y, n) => (x > 20 && x < 70 && y > 10 && y < 50 ? 150 + n * 9 : 0)),
    expect.stringMatching(/^außerhalb des Feldes ändert sich nichts \(0\.0 % der Wechsel\)/),
  ],
])('no box: %s', (_, frames, reason) => {
  // Filled by the call, as `null` alone doesn't tell which condition failed.
  const why = {}
  expect(measureFrames(frames, 100, 60, 2, why)).toBeNull()
  expect(why).toMatchObject({ reason })
})

test('the box of a film is told in its own pixels, with its pictures cut out', async () => {
  // At 10 frames a second the last white frame is at 3.9 s and the first black one at 4 s, so none
  // shows both or neither.
  const box = (color: string, from: number, to: number) =>
    `drawbox=x=200:y=180:w=240:h=120:color=${color}:t=fill:enable='between(t,${from},${to})'`
  // The test picture is blurred and covered with noise before the box is drawn, so that the box
  // keeps the sharp sides.
  const path = await media.make(
    'box.mp4',
    ...['-f', 'lavfi', '-i', 'testsrc2=size=640x360:rate=10:duration=8'],
    ...[
      '-vf',
      `hue=s=0,eq=contrast=0.3,gblur=12,noise=alls=30:allf=t,gblur=3,${box('white', 0, 3.99)},${box('black', 4, 9)}`,
    ],
  )
  const answer = await measurePictureBox(path)
  expect(answer).toMatchObject({ success: true, box: { frame: { w: 640, h: 360 } } })
  const { rect, pictures } = (answer as { box: { rect: { x: number }; pictures: { crop_b64: string }[] } })
    .box
  expect(Math.abs(rect.x - 200)).toBeLessThan(6)
  expect(pictures).toMatchObject([{ end_s: 4 }, { end_s: 8 }])
  // Every JPEG begins with the bytes FF D8.
  const jpeg = Buffer.from(pictures[1]!.crop_b64, 'base64')
  expect(jpeg.subarray(0, 2).toString('hex')).toBe('ffd8')
}, 300_000)
