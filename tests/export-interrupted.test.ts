/*
 * Interrupts running exports and checks what is left behind: by an abort, by a killed drawing
 * process, by a crash of the application and by an ordinary stop. Every test starts a render,
 * waits for progress, breaks in and then polls until `leftovers` answers an empty list. The first
 * two groups use the application shared through `withNumberedFilm`. The last two start their own,
 * because they end it, and pass its process id to `leftovers`.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startApp } from './app'
import { numbersIn } from './measure'
import { withNumberedFilm } from './numberedFilm'

const { app, folder, timelineOf, requestOf, render, begin, leftovers } = withNumberedFilm()

/**
 * The function runs inside the page and can't see this file's variables, so the id travels as an
 * argument.
 */
const abort = (jobId: string) => app().page.evaluate((id) => desktopApi!.exportAPI.abortWysiwyg(id), jobId)

/** Long enough to be stopped before it ends. */
const minutes = Array.from({ length: 10 }, (_, i) => ({ start: i * 20, duration: 20 }))

test.each([
  ['while windows open', 1],
  ['in the middle', 15],
])(
  'stopped %s, an export ends soon, leaves nothing and spares the film that stood there',
  async (_, percent) => {
    const request = requestOf(timelineOf([minutes]))
    writeFileSync(request.outputPath, 'earlier film')
    const { result } = await begin(request, percent)
    const waiting = requestOf(timelineOf([minutes]))
    // Not awaited, since this job must still be pending when the same request is sent again. The
    // second call gets BUSY, while the first stays alive until its own abort.
    const waitingResult = render(waiting)
    expect(await render(waiting)).toMatchObject({ success: false, code: 'BUSY' })
    await abort(waiting.jobId)
    expect(await waitingResult).toMatchObject({ success: false, code: 'ABORTED' })

    // The clock starts after the waiting job has been settled, so the 60 seconds measure the
    // running export alone.
    const started = performance.now()
    expect(await abort(request.jobId)).toEqual({ success: true })
    expect(await result).toMatchObject({ success: false, code: 'ABORTED' })
    expect(performance.now() - started).toBeLessThan(60_000)
    await expect.poll(() => leftovers()).toEqual([])
    expect(readFileSync(request.outputPath, 'utf8')).toBe('earlier film')
    expect(existsSync(waiting.outputPath)).toBe(false)
    expect(await abort(request.jobId)).toMatchObject({ success: false })
  },
)

/** Ends the first process of these that draws a film, as a crash would. */
function killDrawing(isWanted: (command: string) => boolean) {
  for (const entry of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    const path = `/proc/${entry}/cmdline`
    // A process may end between the listing and this look; its empty command then matches nothing.
    const command = existsSync(path) ? readFileSync(path, 'utf8') : ''
    // The host's process id in the marker keeps the drawing processes of other running
    // applications out of reach.
    if (!command.includes(`zq-render-${app().host.pid}-`) || !isWanted(command)) continue
    process.kill(Number(entry), 'SIGKILL')
    return
  }
  throw new Error('nothing draws')
}

// Chromium gives its child processes a `--type=` argument, and the browser process itself has
// none.
test.each([
  ['a page', (command: string) => command.includes('--type=renderer')],
  ['the browser', (command: string) => command.includes('--user-data-dir') && !command.includes('--type=')],
])('a film is whole although %s died', async (_name, isWanted) => {
  // What nobody knows the size of is drawn by the pages.
  const payload = timelineOf([[{ duration: 24 }]])
  const media = payload.media.map((medium) => ({ ...medium, width: undefined, height: undefined }))
  const request = requestOf({ ...payload, media }, { shards: 3 })
  const { result } = await begin(request, 30)
  killDrawing(isWanted)
  expect(await result).toMatchObject({ success: true, shards: 3 })
  // 24 seconds at 30 frames are 720 frames. The numbers start again after 49, so the last frame,
  // 719, shows 19.
  expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 720 }, (_, frame) => frame % 50))
  await expect.poll(() => leftovers()).toEqual([])
})

test('what an export of a killed application left goes with the next start', async () => {
  const folders = {
    userData: join(folder(), 'killed-user-data'),
    projectsRoot: app().projectsRoot,
  }
  const killed = await startApp(folders)
  const request = requestOf(timelineOf([minutes]))
  await killed.page.evaluate(
    (request) =>
      new Promise<void>((resolve) => {
        // Listening begins before the export does, so no report is missed. A report of frame 0
        // doesn't resolve the promise.
        desktopApi!.exportAPI.onProgress(({ frame }) => frame && resolve())
        void desktopApi!.exportAPI.wysiwyg(request)
      }),
    request,
  )
  await killed.crash()
  // Without this proof that the crash left something, the empty list after the next start would
  // say nothing.
  expect(leftovers(killed.host.pid)).not.toEqual([])
  const next = await startApp(folders)
  await expect.poll(() => leftovers(killed.host.pid)).toEqual([])
  await next.stop()
})

test('quitting in the middle of an export ends it and leaves nothing', async () => {
  const other = await startApp({ env: { ZRQ_PROJECTS_ROOT: app().projectsRoot } })
  const request = requestOf(timelineOf([minutes]))
  const drawing = other.page.evaluate(
    (request) =>
      new Promise<void>((resolve) => {
        desktopApi!.exportAPI.onProgress(({ frame }) => frame && resolve())
        void desktopApi!.exportAPI.wysiwyg(request)
      }),
    request,
  )
  await drawing
  await other.stop()
  await expect.poll(() => leftovers(other.host.pid)).toEqual([])
})
