import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { EditorState } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { numberedFilm, timelineOf } from './numbered'
import './preview-page'

let app: RunningApp

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
})
afterAll(() => app.stop())

test('plays every picture, in step with the clock, and without a gap at a cut', async () => {
  const state = timelineOf(numberedFilm(app, '30', '1920x1080'), 30, [
    { duration: 2 },
    { start: 2, duration: 3, inPoint: 5, outPoint: 8 },
  ])
  const play = async (state: Partial<EditorState>) => {
    preview.show(state)
    preview.seek(0)
    await new Promise((resolve) => setTimeout(resolve, 500))
    const { clock } = preview
    const played = new Set<HTMLVideoElement>()
    const result = { pictures: 0, drift: 0, gaps: 0, pause: 0 }
    let latest = 0
    const drifts: number[] = []
    clock.play()
    while (clock.getTime() < 4) {
      await new Promise(requestAnimationFrame)
      for (const video of document.querySelectorAll('video')) {
        if (played.has(video)) continue
        played.add(video)
        const count = (now: number) => {
          if (!video.paused) result.pictures++
          const isVisible = video.checkVisibility({ visibilityProperty: true, opacityProperty: true })
          if (isVisible && clock.playing) {
            if (latest && Math.abs(clock.getTime() - 2) < 0.5)
              result.pause = Math.max(result.pause, now - latest)
            latest = now
          }
          video.requestVideoFrameCallback(count)
        }
        video.requestVideoFrameCallback(count)
      }
      const shown = [...document.querySelectorAll('video')].filter((video) =>
        video.checkVisibility({ visibilityProperty: true }),
      )
      if (!shown.some((video) => video.readyState >= 2 && !video.seeking)) result.gaps++
      const anchor = clock.getClockAnchor()!
      const time = anchor.timeline + (performance.now() - anchor.perfMs) / 1000
      if (time > 1 && time < 1.9) drifts.push(Math.abs(shown[0]!.currentTime - time))
    }
    clock.pause()
    // A busy machine holds up single samples, not half of them.
    result.drift = drifts.sort((a, b) => a - b)[Math.floor(drifts.length / 2)]!
    return result
  }
  // A machine that stands still for a moment can't play: what never plays well is broken.
  await vi.waitFor(async () => {
    const { pictures, drift, gaps, pause } = await app.page.evaluate(play, state)
    expect(gaps).toBe(0)
    // Milliseconds that a picture stands while the cut passes; one of 30 is 33.
    expect(pause).toBeGreaterThan(0)
    expect(pause).toBeLessThan(150)
    expect(drift).toBeLessThan(1 / 30)
    expect(pictures / 4).toBeGreaterThan(10)
  })
})
