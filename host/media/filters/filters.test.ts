import { expect, test, vi } from 'vitest'
import { ffmpegHandler as ffmpeg } from '..'
import { prepareTestMedia } from '../testMedia'
import { listen } from '../testSound'

const media = prepareTestMedia()
vi.spyOn(console, 'log').mockImplementation(() => {})

const on = { enabled: true }
const green = { r: 0, g: 255, b: 0 }
const fill = (channelFill: object) => ({ effects: { channelFill: { ...on, ...channelFill } } })

test.each<[string, unknown, unknown]>([
  [
    'enhancement',
    ffmpeg.buildQualityFilters({ enhance: { ...on, intensity: 50, sharpness: 50 } }).filters,
    ['unsharp=5:5:1.25:5:5:0', 'eq=contrast=1.07:saturation=1.06:brightness=0.01'],
  ],
  [
    'denoising',
    ffmpeg.buildQualityFilters({ denoise: { ...on, strength: 50, preserveDetail: 50 } }).filters,
    ['hqdn3d=7.0:5.0:6.0:4.5'],
  ],
  [
    'lighting',
    ffmpeg.buildQualityFilters({ lighting: { ...on, exposure: 50, highlights: 20, shadows: -10 } }).filters,
    ['eq=brightness=0.150:gamma=0.955:contrast=1.020'],
  ],
  [
    'flicker of a wide and of no window',
    [2, 0].map(
      (frameRange) => ffmpeg.buildQualityFilters({ deflicker: { ...on, frameRange, mode: '50hz' } }).filters,
    ),
    [['deflicker=s=5:m=am'], []],
  ],
  [
    'upright reframe',
    ffmpeg.buildAutoReframeFilter({ ...on, targetAspect: '9:16' }, 1920, 1080, 1080, 1920),
    'crop=486:864:717:108,scale=1080:1920',
  ],
  [
    'square reframe without a margin',
    ffmpeg.buildAutoReframeFilter({ ...on, targetAspect: '1:1', safeZone: 100 }, 1920, 1080, 1080, 1080),
    'crop=1080:1080:420:0,scale=1080:1080',
  ],
  [
    'letterbox',
    ffmpeg.buildMaskFilters({ ...on, type: 'letterbox', presetId: 'letterbox-235' }, 1920, 1080).filters,
    ['drawbox=x=0:y=0:w=1920:h=131:c=black@1:t=fill', 'drawbox=x=0:y=949:w=1920:h=131:c=black@1:t=fill'],
  ],
  [
    'retouching',
    ffmpeg.buildFineTuningFilters({
      retouch: { ...on, face: { smoothing: 50, brighten: 50 }, hair: { shine: 50 } },
    }).filters,
    ['hqdn3d=5.0:3.5:5.0:3.5', 'eq=brightness=0.040:saturation=1.06'],
  ],
  [
    'camera tracking',
    ffmpeg.buildFineTuningFilters({ cameraTracking: { ...on, target: 'point' } }).vidstab?.transform,
    'vidstabtransform=smoothing=10:crop=black:zoom=20:optzoom=0',
  ],
  [
    'green screen',
    ffmpeg.buildBackgroundFilters({
      activeMode: 'chroma',
      chromaKey: { ...on, keyColor: green, similarity: 0, smoothness: 21, spill: 50 },
    }).filters,
    ['chromakey=0x00ff00:0.01:0.21', 'despill=type=green:mix=0.50'],
  ],
  [
    'keyed clip over a background',
    ffmpeg.buildCompositeFilterGraph('[0:v]', '[1:v]', null, {
      activeMode: 'chroma',
      chromaKey: { ...on, keyColor: green, similarity: 40, smoothness: 10 },
    }),
    '[0:v]colorkey=0x00ff00:0.40:0.10[fg_keyed];[1:v][fg_keyed]overlay=format=auto[out]',
  ],
  [
    'volume and fades',
    ffmpeg.buildAudioFilters({ volume: 150, fadeIn: 1, fadeOut: 2 }, 5),
    ['volume=1.50', 'afade=t=in:st=0:d=1.00', 'afade=t=out:st=3.00:d=2.00'],
  ],
  [
    'half speed',
    ffmpeg.buildSpeedFilters({ rate: 0.5, audio: { keepPitch: true } }).audioFilters,
    ['atempo=0.5000'],
  ],
  [
    'eight times',
    ffmpeg.buildSpeedFilters({ rate: 8, audio: { keepPitch: true } }).audioFilters,
    ['atempo=2.0,atempo=2.0,atempo=2.0000'],
  ],
  [
    'a speed curve',
    ffmpeg.buildSpeedFilters({ mode: 'curve', curve: { points: [1, 2, 3].map((v) => ({ t: 0, v })) } })
      .videoFilters,
    ['setpts=PTS/2.0000'],
  ],
  ['no speed', ffmpeg.buildSpeedFilters({ rate: 0 }).videoFilters, []],
  [
    'simple colours',
    ffmpeg.buildSimpleColorFilters({
      adjust: { light: { exposure: 50, contrast: 50, shadows: 50, vibrance: 40 }, color: { saturation: 20 } },
    }),
    ['eq=brightness=0.200:contrast=1.250:gamma=0.750', 'eq=saturation=1.400'],
  ],
  [
    'a filled canvas',
    ffmpeg.buildTransformFilters({ bgBlur: { ...on, dim: 20 } }, '1920x1080').complexFilter?.split(';')[2],
    '[bgsrc]scale=2074:1166:force_original_aspect_ratio=increase,crop=1920:1080,gblur=sigma=43.20,eq=brightness=-0.200,setsar=1[canvas]',
  ],
  [
    'a clip in its place',
    ffmpeg.buildTransformFilters({ rotation: 0.05, opacity: 99.95 }, '1920x1080').complexFilter,
    null,
  ],
  ['no canvas', ffmpeg.buildCanvasConformFilter('1920x'), null],
])('%s', (_, filters, expected) => {
  expect(filters).toEqual(expected)
})

const clip = (name: string, rate = 30, sound = "aevalsrc='0.3*sin(3000*t)|0.1*sin(3000*t)':s=44100:d=1") =>
  media.make(
    name,
    '-f',
    'lavfi',
    '-i',
    `testsrc2=s=320x180:r=${rate}:d=1`,
    '-f',
    'lavfi',
    '-i',
    sound,
    '-c:a',
    'pcm_s16le',
    '-pix_fmt',
    'yuv420p',
  )

test('FFmpeg takes every filter with every setting on', async () => {
  const full = {
    intensity: 100,
    sharpness: 100,
    strength: 100,
    preserveDetail: 0,
    exposure: 50,
    highlights: 50,
  }
  const segment = { tStart: 0, tEnd: 1 }
  const { filters, postConformFilters } = ffmpeg.buildFineTuningFilters({
    retouch: { ...on, face: { smoothing: 50, brighten: 50, eyeEnhance: 50 }, hair: { shine: 50 } },
    motionBlur: {
      ...on,
      segments: [
        { smearX: 40, smearY: 0, ...segment },
        { smearX: 0, smearY: 2, ...segment },
        { smearX: 9, smearY: 9, ...segment },
      ],
    },
  })
  const quality = { enhance: full, denoise: full, lighting: full, deflicker: { frameRange: 3 } }
  const enabled = Object.fromEntries(
    Object.entries(quality).map(([key, value]) => [key, { ...value, ...on }]),
  )
  const videoFilters = [
    ...ffmpeg.buildQualityFilters(enabled).filters,
    ...filters,
    ...ffmpeg.buildMaskFilters({ ...on, type: 'vignette' }, 320, 180).filters,
    ...ffmpeg.buildSimpleColorFilters({
      adjust: { color: { temperature: 50, tint: -50, saturation: -100 }, effects: { vignette: 100 } },
    }),
    ffmpeg.buildCanvasConformFilter('320x180')!,
    ...postConformFilters,
  ]
  const most = { deEsser: 100, warmth: 100, presence: 100, compression: 100, noiseGate: 100 }
  const audioFilters = ffmpeg.buildAudioFilters(
    {
      ...{ volume: 50, fadeIn: 0.1, fadeOut: 0.1 },
      effects: {
        autoLevel: { ...on, mode: 'both', targetLUFS: -14, maxPeak: -1 },
        voiceEnhance: { ...on, ...most },
        denoise: { ...on, strength: 100 },
        voiceIsolate: { ...on, mode: 'background' },
        channelFill: { ...on, mode: 'swap', balance: 50 },
      },
    },
    1,
  )
  const options = { videoFilters, audioFilters, preset: 'ultrafast' }
  const outputPath = media.path('all.mp4')
  expect(await ffmpeg.convertVideo(await clip('all.mov'), outputPath, options)).toEqual({
    success: true,
    outputPath,
  })
  const idle = ffmpeg.buildAudioFilters({ effects: { denoise: { ...on, strength: 0 } } })
  expect(idle).toEqual([])
})

test('a smear along one axis leaves the other sharp', async () => {
  const [filter] = ffmpeg.buildFineTuningFilters({
    motionBlur: { ...on, segments: [{ smearX: 12, smearY: 0, tStart: 0, tEnd: 1 }] },
  }).postConformFilters
  const dot = await media.make(
    'dot.png',
    '-f',
    'lavfi',
    '-i',
    'color=black:s=40x40',
    '-vf',
    'format=gray,drawbox=x=20:y=20:w=1:h=1:c=white:t=fill',
    '-frames:v',
    '1',
  )
  const grey = await media.decode(dot, '-vf', `${filter},format=gray`, '-f', 'rawvideo')
  expect(grey[20 * 40 + 22]).toBeGreaterThan(grey[0]!)
  expect([grey[19 * 40 + 20], grey[21 * 40 + 20]]).toEqual([grey[0], grey[0]])
})

test.each([
  ['mono-left', {}, [0.3, 0.3]],
  ['swap', {}, [0.1, 0.3]],
  ['none', { balance: 50 }, [0.15, 0.1]],
])('channel fill %s %o', async (mode, options, peaks) => {
  const audioFilters = ffmpeg.buildAudioFilters(fill({ mode, ...options }))
  const path = media.path(`${mode}.mp4`)
  await ffmpeg.convertVideo(await clip('sides.mov'), path, { audioFilters, preset: 'ultrafast' })
  for (const [i, peak] of peaks.entries())
    expect((await listen(media, path, `c${i}`)).level(0.1, 0.9)).toBeCloseTo(peak / Math.SQRT2, 2)
})

test.each(['mono-left', 'mono-right', 'mono-mix', 'stereo', 'swap'])(
  'a mono source is heard with %s',
  async (mode) => {
    const source = await clip('mono.mov', 30, "aevalsrc='0.3*sin(3000*t)':s=48000:d=1")
    const path = media.path(`mono-${mode}.mp4`)
    await ffmpeg.convertVideo(source, path, {
      audioFilters: ffmpeg.buildAudioFilters(fill({ mode })),
      preset: 'ultrafast',
    })
    expect((await listen(media, path)).level(0.1, 0.9)).toBeCloseTo(0.3 / Math.SQRT2, 2)
  },
)

test('twice as fast is half as long at any sample rate, and an octave higher', async () => {
  const path = media.path('fast.mp4')
  const { videoFilters, audioFilters } = ffmpeg.buildSpeedFilters({ rate: 2 })
  await ffmpeg.convertVideo(await clip('slow.mov'), path, {
    videoFilters,
    audioFilters,
    duration: 0.5,
    preset: 'ultrafast',
  })
  const sound = await listen(media, path)
  expect(sound.seconds).toBeCloseTo(0.5, 1)
  expect(Math.abs(sound.pitch(0.1, 0.4) - 3000 / Math.PI)).toBeLessThan(10)
})

test('a moved clip keeps all frames of a film at 60 a second', async () => {
  const path = media.path('moved.mp4')
  const { complexFilter } = ffmpeg.buildTransformFilters(
    { posX: -40, scale: 125, rotation: 5, opacity: 80 },
    '320x180',
    60,
  )
  const options = { complexFilter: complexFilter!, fps: 60, preset: 'ultrafast' }
  expect(await ffmpeg.convertVideoComplex(await clip('sixty.mov', 60), path, options)).toMatchObject({
    success: true,
  })
  const hashes = (await media.decode(path, '-map', '0:v', '-f', 'framemd5')).toString().match(/[0-9a-f]{32}/g)
  expect(new Set(hashes).size).toBeGreaterThanOrEqual(59)
})
