import { createHash } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { EditorState } from '@/common/project'
import { type RunningApp, startApp } from './app'
import './preview-page'

let app: RunningApp

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
})
afterAll(() => app?.stop())

const size = { width: 320, height: 180 }
const picture = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="320" height="180"><rect width="320" height="180" fill="#468"/><circle cx="160" cy="90" r="50" fill="#fc8"/></svg>',
)}`

const under = (effectId?: string): Partial<EditorState> => ({
  fps: 30,
  canvasWidth: size.width,
  canvasHeight: size.height,
  tracks: [
    {
      id: 'looks',
      name: 'Effects',
      type: 'overlay',
      clips: effectId ? [{ id: 'look', type: 'effect', effectId, start: 0.5, duration: 2 }] : [],
    },
    {
      id: 't',
      name: 'Main Track',
      type: 'video',
      clips: [{ id: 'c', type: 'image', mediaId: 'm', start: 0, duration: 4 }],
    },
  ],
  media: [{ id: 'm', name: 'm', type: 'image', url: picture, ...size }],
})

async function frameAt(time: number) {
  await app.page.evaluate(async (time) => {
    preview.seek(time)
    await preview.api.settle()
    await preview.onScreen()
  }, time)
  const shot = await (await app.page.$('[data-preview-container]'))!.screenshot({
    captureBeyondViewport: false,
  })
  return createHash('md5').update(shot).digest('hex')
}

test.each(['film-grain', 'particles-snow', 'camera-shake', 'retro-film', 'glitch-burst'])(
  '%s changes the film only while it lasts, and the same moment always alike',
  async (effectId) => {
    await app.page.evaluate((state) => preview.show(state, true), under(effectId))
    const before = await frameAt(0.2)
    const inside = await frameAt(1.4)
    expect(inside).not.toBe(before)
    expect(await frameAt(2.6)).toBe(before)
    expect(await frameAt(1.4)).toBe(inside)
  },
)
