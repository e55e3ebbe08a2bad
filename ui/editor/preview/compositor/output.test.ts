import { afterEach, expect, test, vi } from 'vitest'
import { createOutput } from './output'

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['given back when its canvas is gone', false],
  ['kept for a canvas that is drawn on again', true],
])('the graphics context is %s', async (_name, isConnected) => {
  vi.stubGlobal('OffscreenCanvas', class {})
  vi.stubGlobal('ImageData', class {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const loseContext = vi.fn()
  const gl = new Proxy({}, { get: () => () => ({ loseContext }) })
  const canvas = { isConnected, getContext: () => gl } as unknown as HTMLCanvasElement
  createOutput(canvas, 16, 9)!.dispose()
  await new Promise((resolve) => setTimeout(resolve, 5))
  expect(loseContext).toHaveBeenCalledTimes(isConnected ? 0 : 1)
})
