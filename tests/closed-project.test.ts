/*
 * Changes a project while no editor has it open, renders it, and checks that the editor and the
 * film agree with what was written. The preparation makes a film of six seconds and starts the
 * application. The first test imports that film through the interface, closes the project and runs
 * runOnDisk inside the page. The second test starts two renders of the same project and stops
 * both. It needs the project that the first one leaves behind, so their order counts.
 */
import { execFileSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { SCREEN_COLOURS } from '@/platform/standins/screenColours'
import { type RunningApp, startApp } from './app'
import { click, ffmpeg, importFilm, prepareChain, testFolder } from './helpers'

const folder = testFolder('closed-project')
const source = join(folder, 'Strand.mp4')
let app: RunningApp

prepareChain(async () => {
  // White and black above a strip that moves.
  const ground = ['x=0:color=white', 'x=320:color=black'].map((half) => `drawbox=${half}:w=320:h=280:t=fill`)
  // join() without an argument puts commas between the parts, which is how ffmpeg chains filters:
  // the source, then the two boxes. Together they cover 640 by 280 pixels, so the lowest 80 rows
  // keep the moving pattern.
  const picture = ['testsrc2=s=640x360:r=25:d=6', ...ground].join()
  const sound = ['-f', 'lavfi', '-i', 'sine=frequency=300:duration=6']
  ffmpeg('-f', 'lavfi', '-i', picture, ...sound, '-pix_fmt', 'yuv420p', ...SCREEN_COLOURS, source)
  app = await startApp({ devPage: 'closed-projects' })
})

/** A run of two waves, on the saved project: texts, their captions, what makes them readable, and the film. */
async function runOnDisk(path: string) {
  // This function runs in the page, so it can use its argument and the page's globals, but no
  // variable of this module.
  const { applyActionsToProjectOnDisk, captionActions, readableTextActions, renderProject, wordsOfAnalysis } =
    closedProjects!
  const by = { projectPath: path, by: 'run' as const }
  const title = {
    id: 'title',
    type: 'text' as const,
    runId: 'run',
    title: 'Am Strand',
    start: 0,
    duration: 2,
    props: { text: 'Am Strand', fontSize: 120, color: '#ffffff', posY: -200 },
  }
  // The first word runs from 2 to 2.4 seconds and the last from 4.5 to 4.9, so all of them come
  // after the title, which ends at 2.
  const words = ['Heute', 'ist', 'das', 'Meer', 'ganz', 'ruhig.'].map((word, at) => ({
    word,
    start: 2 + at / 2,
    end: 2.4 + at / 2,
  }))
  let state = await applyActionsToProjectOnDisk({
    ...by,
    // A function instead of a list, because the captions need the id of the imported film, which
    // is read from the state found on disk. The track comes before the clip that names it.
    actions: (found) => [
      {
        type: 'ADD_TRACK',
        payload: { track: { id: 'texts', name: 'Texte', type: 'text', clips: [] }, position: 0 },
      },
      { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 'texts', clip: title } },
      ...captionActions({
        state: found,
        wordsByMedia: new Map([[found.media[0]!.id, wordsOfAnalysis({ audio: { words } })]]),
        request: { words_per_line: 3 },
        runId: 'run',
      }).actions,
    ],
  })
  const { actions, notes } = await readableTextActions({ state, runId: 'run' })
  state = await applyActionsToProjectOnDisk({ ...by, actions })
  const statuses: string[] = []
  const video = await renderProject(path, { onStatus: (text) => statuses.push(text) })
  const { width, height } = state.canvasSettings
  return { notes, video, statuses, size: { width, height }, fps: state.fps }
}

test('what a run does to a closed project stands in its editor, and its film is the project', async () => {
  const { page, projectsRoot } = app
  await click(page, '[role=menubar] ::-p-text(Datei)')
  await click(page, '[role=menu] ::-p-text(Neues Projekt)')
  await page.waitForSelector('[role=dialog] input:focus')
  await page.keyboard.press('Enter')
  await (await importFilm(app, source)).click()
  await page.waitForSelector('[data-clip-id]:not([data-preview-container] *)')
  await click(page, '[title="Zurück zum Dashboard"]')
  await expect.poll(() => page.evaluate(() => closedProjects!.currentProject.get())).toBeNull()

  const [name] = readdirSync(projectsRoot).filter((entry) => !entry.startsWith('.'))
  const path = join(projectsRoot, name!)
  const versions = () => readdirSync(join(path, 'timeline/history')).length
  // Counted once the project is closed, so that the difference below comes from the two writes in
  // runOnDisk, one history entry for each.
  const before = versions()
  const { notes, video, size, fps } = await page.evaluate(runOnDisk, path)
  expect(versions()).toBe(before + 2)
  expect(notes.join('\n')).toContain('Text „Am Strand“: Kontur, Schatten und Textbox')
  expect(video.engineNotice).toBeNull()
  const wanted = ['-show_entries', 'stream=width,height,r_frame_rate:format=duration', '-of', 'json']
  const probe = JSON.parse(
    execFileSync('ffprobe', ['-v', 'error', ...wanted, video.outputPath], { encoding: 'utf8' }),
  )
  expect(probe.streams[0]).toMatchObject({ ...size, r_frame_rate: `${fps}/1` })
  // One decimal digit allows a difference of less than 0.05 seconds.
  expect(Number(probe.format.duration)).toBeCloseTo(6, 1)

  await click(page, `[aria-label="${name} öffnen"]`)
  await page.waitForSelector('[data-clip-id="title"]')
  await page.waitForSelector('::-p-xpath(//*[@data-clip-id and contains(., "das Meer")])')
})

/** Two films at once, both stopped as soon as the second one has to wait. */
async function stopWaiting(path: string) {
  const stop = new AbortController()
  const options = {
    signal: stop.signal,
    // One signal serves both films, so the first report of waiting also ends the one that is
    // already rendering.
    onStatus: (_: string, isWaiting: boolean) => void (isWaiting && stop.abort()),
  }
  const films = [1, 2].map((name) =>
    closedProjects!.renderProject(path, { name: `Film ${name}`, ...options }),
  )
  const ends = await Promise.allSettled(films)
  // The error's name goes back as a plain string, which survives the way out of the page.
  return ends.map((end) => (end.status === 'rejected' ? end.reason.name : 'made'))
}

test('a run that is stopped leaves no film, also where it waits for another one', async () => {
  const path = join(app.projectsRoot, readdirSync(app.projectsRoot).find((entry) => !entry.startsWith('.'))!)
  // The names given in stopWaiting tell these films from whatever else was rendered for the
  // project.
  const films = () => readdirSync(join(path, 'Renders')).filter((name) => name.includes('Film '))
  expect(await app.page.evaluate(stopWaiting, path)).toEqual(['AbortError', 'AbortError'])
  await expect.poll(films).toEqual([])
})
