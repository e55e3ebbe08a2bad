import { describe, expect, test, vi } from 'vitest'
import type { Pixels } from '@/ui/render/effects'
import { rgbaToGray } from '../geometry'
import { opticalFlow } from './flow'
import { blendFrames, flowSize, synthesizeFrame } from './images'
import { type FlowWorker, FrameInterpolator } from './interpolator'
import type { FlowRequest } from './messages'

/** Soft spots, moved to the right. */
function picture(shift: number, width = 160, height = 90): Pixels {
  const data = new Uint8ClampedArray(width * height * 4)
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      const at = x - shift
      // Waves along both axes give nearly every window a gradient to follow. The level stays
      // between 18 and 238, so clamping never flattens it.
      const level = 128 + 60 * Math.sin(at / 9 + Math.cos(y / 11)) + 50 * Math.cos(y / 7 + at / 17)
      data.fill(level, i, i + 3)
      data[i + 3] = 255
    }
  return { data, width, height }
}

/**
 * Mean difference per byte. Alpha is equal everywhere, so it adds nothing to the sum but counts in
 * the length.
 */
const distance = (a: Pixels, b: Pixels) =>
  a.data.reduce((sum, code, i) => sum + Math.abs(code - b.data[i]!), 0) / a.data.length

test('the picture in the middle of a movement shows everything half-way', () => {
  const [a, b] = [picture(0), picture(8)]
  const { width, height } = a
  const flow = opticalFlow(
    { data: rgbaToGray(a.data, width, height), width, height },
    { data: rgbaToGray(b.data, width, height), width, height },
  )
  const between = synthesizeFrame(a, b, { flow, width, height }, 0.5)
  // A shift of 4 is the true middle of a shift of 8. Following the movement must come more than
  // three times as close to it as plain mixing, which shows both pictures at once.
  expect(distance(between, picture(4))).toBeLessThan(distance(blendFrames(a, b, 0.5), picture(4)) / 3)
})

test('movement is looked for on small copies', () => {
  expect(flowSize({ width: 1920, height: 1080 })).toEqual([360, 203])
  expect(flowSize({ width: 1080, height: 1920 })).toEqual([203, 360])
  // Already below the limit, so the size stays.
  expect(flowSize({ width: 200, height: 100 })).toEqual([200, 100])
})

describe('asking for the pictures between two others', () => {
  const pixel = (level: number): Pixels => ({
    data: Uint8ClampedArray.of(level, level, level, 255),
    width: 1,
    height: 1,
  })
  const [dark, light] = [pixel(0), pixel(100)]

  function withWorker(wait?: number) {
    const asked: FlowRequest[] = []
    const worker: FlowWorker = {
      onmessage: null,
      onerror: null,
      terminate: vi.fn(),
      postMessage: (message) => void asked.push(message),
    }
    // A picture of one pixel already has its flow size, so handing it back unscaled is enough.
    const interpolator = new FrameInterpolator({ startWorker: () => worker, scaled: (image) => image, wait })
    // The default flow is no movement, so the resulting picture equals a plain mixture of both.
    const answer = (place: number, flow = [0, 0]) => {
      const { requestId, width, height } = asked[place]!
      const data = { type: 'flowResult' as const, requestId, width, height, flow: Float32Array.from(flow) }
      worker.onmessage!({ data } as MessageEvent)
    }
    const level = async (t: number, key: string) =>
      (await interpolator.interpolate(dark, light, t, 'opticalFlow', key)).data[0]
    return { interpolator, worker, asked, answer, level }
  }

  test('answers find their own question in any order, and are asked for once', async () => {
    const { answer, asked, level } = withWorker()
    // Each call gets as far as postMessage before it first waits, so both requests are in the list
    // when the answers are given in reverse.
    const both = [level(0.25, 'a'), level(0.75, 'b')]
    answer(1)
    answer(0)
    expect(await Promise.all(both)).toEqual([25, 75])
    // The movement of this pair is cached and serves another t, so no third request goes out.
    expect(await level(0.5, 'a')).toBe(50)
    expect(asked).toHaveLength(2)
  })

  test('the pair that was used longest ago is forgotten first', async () => {
    const { answer, asked, level } = withWorker()
    const ask = async (key: string) => {
      const before = asked.length
      const result = level(0.5, key)
      // A cached pair sends no request, and there is then nothing to answer.
      if (asked.length > before) answer(before)
      await result
    }
    for (let pair = 0; pair < 20; pair++) await ask(`${pair}`)
    // This use makes pair 0 the newest, so pair 20, the twenty-first, pushes out pair 1. Asking
    // for 0 again then stays at 21 requests, while 1 needs the twenty-second.
    await ask('0')
    await ask('20')
    await ask('0')
    expect(asked).toHaveLength(21)
    await ask('1')
    expect(asked).toHaveLength(22)
  })

  test.each([
    ['never answers', ({ level }: ReturnType<typeof withWorker>) => level(0.5, 'a'), 5],
    [
      'breaks',
      ({ level, worker }: ReturnType<typeof withWorker>) => {
        const mixed = level(0.5, 'a')
        // The interpolator logs this error; it is expected here and kept out of the test output.
        vi.spyOn(console, 'error').mockImplementationOnce(() => {})
        worker.onerror!({ message: 'broken' } as ErrorEvent)
        return mixed
      },
      undefined,
    ],
    [
      'is stopped',
      ({ level, interpolator }: ReturnType<typeof withWorker>) => {
        const mixed = level(0.5, 'a')
        interpolator.dispose()
        return mixed
      },
      undefined,
    ],
  ])('both pictures are mixed when the worker %s', async (_, ask, wait) => {
    // Only the silent worker needs a short wait, of 5 ms. The other two cases settle their
    // requests at once, so the usual limit can stay.
    expect(await ask(withWorker(wait))).toBe(50)
  })

  test('without movement the nearer picture or a mixture is there at once', async () => {
    const { interpolator, asked } = withWorker()
    // Compares identity: the picture itself is handed through, not a copy. At exactly 0.5 the
    // second one wins.
    expect(await interpolator.interpolate(dark, light, 0.49, 'nearest', '')).toBe(dark)
    expect(await interpolator.interpolate(dark, light, 0.5, 'nearest', '')).toBe(light)
    expect((await interpolator.interpolate(dark, light, 0.25, 'blend', '')).data[0]).toBe(25)
    expect(asked).toHaveLength(0)
  })
})
