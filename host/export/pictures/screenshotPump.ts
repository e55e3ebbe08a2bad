import type { RenderWindow } from '@/platform/shell'
import { type EncoderProcess, startEncoder } from '../encoding/encoderProcess'
import type { FramePump } from './framePump'

/** Two of them, since the first may still show what was drawn before. */
const DRAWN = 'new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => resolve())))'

/** Takes pictures where there are no virtual screens: exact too, but several times slower. */
export function startScreenshotPump(
  window: RenderWindow,
  { width, height, program }: { width: number; height: number; program: string },
): FramePump {
  const encoders = new Set<EncoderProcess>()
  let encoder: EncoderProcess | null = null
  let written: Promise<unknown> = Promise.resolve()
  let last: Buffer | null = null
  return {
    async encode(args) {
      encoder = startEncoder(program, args)
      encoders.add(encoder)
      last = null
    },
    async take() {
      await window.evaluate(DRAWN)
      const picture = await window.screenshot(width, height)
      written = encoder!.write(picture)
      written.catch(() => {})
      const moved = last !== null && !picture.equals(last)
      last = picture
      return moved
    },
    room: () => written,
    async finish() {
      const done = encoder
      encoder = null
      await written
      await done?.finish()
      if (done) encoders.delete(done)
    },
    async stop() {
      await Promise.all([...encoders].map((running) => running.kill()))
    },
  }
}
