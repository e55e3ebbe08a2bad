import { resolveObjectURL } from 'node:buffer'
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, describe, expect, it, vi } from 'vitest'
import { startGeneration } from '@/platform/standins/generation'
import { ffmpeg } from '@/tests/fixtures/keptMedia'

const folder = mkdtempSync(join(tmpdir(), 'zq-generation-'))
const server = await startGeneration({ folder: join(folder, 'server'), troubles: [] })
vi.stubEnv('VITE_COMFYUI_BASE_URL', server.url)
/**
 * Imported only after the stub: static imports are evaluated before the body of this module, so a
 * job module that reads the address while loading would miss it.
 */
const { frameSize, generateFoley, generateImage, generateVideoWithPolling, upscaleVideo } = await import('.')
const { frameCount } = await import('./video')
const { planVideo } = await import('./mode')

// Empties the arrays in place, so that index 0 is again the first graph of the test that runs
// next.
afterEach(() => {
  server.seen.graphs.length = 0
  server.seen.uploads.length = 0
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await server.close()
  rmSync(folder, { recursive: true })
})

/** What FFmpeg finds in a result. */
async function probe({ url }: { url: string }) {
  // Each call overwrites the same file. Nothing is awaited between writing and probing, so
  // overlapping calls can't read each other's result.
  const file = join(folder, 'result')
  writeFileSync(file, new Uint8Array(await resolveObjectURL(url)!.arrayBuffer()))
  const fields = 'stream=codec_name,width,height,nb_read_frames,r_frame_rate:format=duration'
  // With `-count_frames` ffprobe decodes the streams, so `nb_read_frames` is a real count and not
  // a number from the header.
  const options = ['-v', 'error', '-count_frames', '-show_entries', fields, '-of', 'json', file]
  return JSON.parse(execFileSync('ffprobe', options, { encoding: 'utf8' })) as {
    streams: Record<string, unknown>[]
    format: { duration: string }
  }
}

function media(name: string, ...options: string[]) {
  ffmpeg(...options, join(folder, name))
  return { base64: readFileSync(join(folder, name)).toString('base64') }
}
const picture = media('a.png', '-f', 'lavfi', '-i', 'testsrc2=size=320x180', '-frames:v', '1')
/**
 * One second at 25 frames a second, with a tone: 25 frames and an audio stream, which the enlarged
 * clip must still have.
 */
const clip = media(
  'a.mp4',
  '-f',
  'lavfi',
  '-i',
  'testsrc2=size=160x90:rate=25:duration=1',
  '-f',
  'lavfi',
  '-i',
  'sine=duration=1',
  '-preset',
  'ultrafast',
)

it.each([
  ['9:16', 480, 480, 832],
  ['1:1', 480, 480, 480],
  ['16:9', 1024, 1824, 1024],
  ['4:3', 1024, 1360, 1024],
  ['x', 480, 848, 480],
])('draws %s at %d in %d × %d', (ratio, edge, width, height) => {
  // The edge is the shorter side. For 16:9 at 1024 the longer one would be 1820.4, and 1824 is the
  // nearest multiple of 16. The ratio "x" can't be read and gets the wide shape.
  expect(frameSize(ratio, edge)).toEqual({ width, height })
})

it('makes a shot of five seconds from its first frame', async () => {
  const made = await generateVideoWithPolling('Ein Strand', {
    model: 'wan-2.2-5b-local',
    imageBase64: picture.base64,
    endImageBase64: picture.base64,
    seed: 7,
  })
  // No duration is given, so five seconds apply: 5 × 24 = 120 frames, and one more.
  expect((await probe(made)).streams).toEqual([
    { codec_name: 'vp9', width: 1280, height: 704, r_frame_rate: '24/1', nb_read_frames: '121' },
  ])
  // This engine knows no last frame.
  expect(server.seen.uploads).toEqual([expect.stringMatching(/^zq_ref_\d+\.png$/)])
  // Steps and guidance weren't given, so these are the preset's own; the seed is the caller's.
  expect(server.seen.graphs[0]![8]!.inputs).toMatchObject({ seed: 7, steps: 20, cfg: 5 })
}, 300_000)

it('makes it smaller when the memory did not do, and says so', async () => {
  // The text matters: only a message that reads like a lack of memory leads to a second attempt at
  // the smaller size.
  server.troubles.push('out of memory')
  const onEvent = vi.fn()
  const made = await generateVideoWithPolling('Ein Strand', { model: 'ltx-2.5-local', duration: 1, onEvent })
  const { streams } = await probe(made)
  expect(streams.map(({ codec_name }) => codec_name).sort()).toEqual(['aac', 'h264'])
  // Only the video stream has a width. One second at 24 frames a second gives 24 frames and one
  // more.
  expect(streams.find(({ width }) => width)).toMatchObject({ width: 1024, height: 576, nb_read_frames: '25' })
  expect(onEvent).toHaveBeenCalledWith({
    kind: 'downsized',
    from: { width: 1280, height: 704 },
    to: { width: 1024, height: 576 },
    reason: expect.stringContaining('out of memory'),
  })
}, 300_000)

it('draws a picture after two others, in its full size', async () => {
  const references = [picture, {}, picture]
  const made = await generateImage('Beide', {
    model: 'comfy:qwen-image-2.1-turbo',
    references,
    styleLora: true,
  })
  expect((await probe(made)).streams[0]).toMatchObject({ codec_name: 'png', width: 1824, height: 1024 })
  const graph = server.seen.graphs[0]!
  // The graph is asked for a smaller picture than the one that comes out, so both sizes are
  // checked.
  expect(graph[9]!.inputs).toMatchObject({ width: 1376, height: 768 })
  expect(graph[7]!.inputs.prompt).toBe('hqstyle, cinematic film look. Beide')
}, 300_000)

it('makes the sound of a clip, and enlarges one with its sound', async () => {
  const [sound, large] = await Promise.all([
    generateFoley(clip, { seconds: 0.04 }),
    upscaleVideo(clip, { width: 640, height: 360 }),
  ])
  // The sound is expected to last a whole second, although only 0.04 are asked for.
  expect(await probe(sound)).toMatchObject({
    streams: [{ codec_name: 'flac' }],
    format: { duration: '1.000000' },
  })
  expect((await probe(large)).streams).toMatchObject([
    { codec_name: 'h264', width: 640, height: 360, nb_read_frames: '25' },
    { codec_name: 'aac' },
  ])
  await expect(generateFoley({})).rejects.toThrow('ComfyUI-Foley: kein Clip übergeben.')
}, 300_000)

describe('what an engine makes of the options', () => {
  // Single letters do as media here, because planning only looks whether a value is there and
  // whether reference and start frame are equal; nothing is decoded.
  const start = { imageBase64: 'a' }
  it.each([
    ['a voice without a picture', { model: 'wan-2.2-s2v-local', audioBase64: 'v' }, 't2v'],
    [
      'a voice with a picture',
      { ...start, model: 'wan-2.2-s2v-local', audioBase64: 'v', endImageBase64: 'e' },
      's2v',
    ],
    [
      'a line that the model speaks',
      { ...start, model: 'ltx-2.5-local', audioBase64: 'v', speaks: true },
      'i2v',
    ],
    ['a reference that is the first frame', { ...start, referenceBase64: 'a' }, 'i2v'],
    ['a reference alone', { referenceBase64: 'r' }, 'r2v'],
    ['first and last frame', { ...start, model: 'wan-2.2-14b-local', endImageBase64: 'e' }, 'flf'],
    ['an engine that nobody knows', { model: 'x' }, 't2v'],
  ])('%s', (_name, options, mode) => {
    expect(planVideo(options).mode).toBe(mode)
  })

  it('more movement, where it can', () => {
    const moving = planVideo({ ...start, model: 'wan-2.2-14b-local', motion: true }).preset
    expect([moving.motion, moving.DEFAULT_STEPS]).toEqual([true, 6])
    // Without a model the default engine is planned, which has no graph for more movement, so the
    // wish is dropped without an error.
    expect(planVideo({ ...start, motion: true }).preset.motion).toBeUndefined()
  })

  it('frames', () => {
    // 5 × 16 = 80 frames are 20 steps of 4, plus one. Below, 120 frames are 15 steps of 8, plus
    // one.
    expect(frameCount(5, { FPS: 16 })).toBe(81)
    expect(frameCount(5, { FPS: 24, FRAME_GRID: 8 })).toBe(121)
  })
})
