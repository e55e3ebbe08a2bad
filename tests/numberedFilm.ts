import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll } from 'vitest'
import type { WysiwygExportRequest } from '@/common/export'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ExportTimelinePayload, TimelineClip } from '@/common/project'
import { SCREEN_COLOURS } from '@/platform/standins/screenColours'
import { type RunningApp, startApp } from './app'
import { makeFilm, payloadOf, requestOf } from './exports'
import { ffmpeg } from './helpers'
import './preview-page'

/** An application with footage of 24 seconds whose pictures show their numbers. */
export function withNumberedFilm() {
  let app!: RunningApp
  let folder!: string
  let numbered!: string
  let films = 0

  beforeAll(async () => {
    app = await startApp({ devPage: 'preview' })
    await app.page.waitForFunction('globalThis.preview')
    folder = join(app.projectsRoot, 'film')
    mkdirSync(folder, { recursive: true })
    numbered = join(folder, 'numbered.mp4')
    const grey = "color=black:s=32x18:r=30:d=24,geq=lum='20+4*mod(N,50)':cb=128:cr=128,scale=640x360"
    const sound = 'sine=f=440:d=24'
    const format = ['-pix_fmt', 'yuv420p', ...SCREEN_COLOURS]
    ffmpeg('-f', 'lavfi', '-i', grey, '-f', 'lavfi', '-i', sound, ...format, numbered)
  })
  afterAll(() => app.stop())

  return {
    app: () => app,
    folder: () => folder,
    numbered: () => numbered,
    timelineOf(tracks: Partial<TimelineClip>[][], size = { width: 640, height: 360 }): ExportTimelinePayload {
      const url = toLocalMediaUrl(numbered)
      return payloadOf({
        ...size,
        tracks: tracks.map((clips) => clips.map((clip) => ({ type: 'video', mediaId: 'm', ...clip }))),
        media: [{ id: 'm', name: 'm', type: 'video', fps: 30, duration: 24, width: 640, height: 360, url }],
        seconds: Math.max(...tracks.flat().map(({ start = 0, duration = 0 }) => start + duration)),
      })
    },
    requestOf: (payload: ExportTimelinePayload, changes: Partial<WysiwygExportRequest> = {}) =>
      requestOf(payload, join(folder, `film${++films}.mp4`), changes),
    render: (request: WysiwygExportRequest) => makeFilm(app, request),
    /** Starts an export and resolves once it has got so far. */
    async begin(request: WysiwygExportRequest, percent: number) {
      const result = makeFilm(app, request)
      await app.page.evaluate(
        (jobId, percent) =>
          new Promise<void>((resolve) => {
            const stop = desktopApi!.exportAPI.onProgress((progress) => {
              if (progress.jobId !== jobId || progress.percent < percent) return
              stop()
              resolve()
            })
          }),
        request.jobId,
        percent,
      )
      return { result }
    },
    /** What an application leaves on the disk while it draws. */
    leftovers: (host = app.host.pid) => [
      ...readdirSync(app.userData).filter((name) => name.startsWith(`duz-capture-${host}-`)),
      ...readdirSync('/dev/shm').filter((name) => name.startsWith(`zq-render-${host}-`)),
      ...readdirSync(folder).filter((name) => /\.seg|\.partial/.test(name)),
    ],
  }
}
