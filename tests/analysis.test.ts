/*
 * Takes one film through the analysis dialog: Python missing, then found, a run cancelled, a quick
 * run to its end, and a thorough run cut off by quitting. Each stage builds on what the one before
 * has left on disk, above all the record in `vdm2.json`, which is read anew on every call of
 * `recordOf`. The dialog is checked by its texts, the engine's work by its files.
 */
import { readdirSync, readFileSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { Vdm2Record } from '@/common/analysis'
import { type RunningApp, startApp } from './app'
import { button, click, ffmpeg, foldersIn, importFilm, prepareTests, testFolder } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('analysis')
const film = join(folder, 'Zwei Orte.mp4')

let app: RunningApp
prepareTests()

const analyses = () => join(foldersIn(folder).projectsRoot, 'Testfilm/analysis')
const recordOf = (medium: string) =>
  JSON.parse(readFileSync(join(analyses(), medium, 'vdm2.json'), 'utf8')) as Vdm2Record

const openAnalysis = async () => {
  await app.page.click('[data-media-id]', { button: 'right' })
  await click(app.page, 'text/Video analysieren')
}

test('a film is analysed from its menu, stopped half way, and analysed to its end', async () => {
  // Two sources of 20 s are joined, so the one true cut is at 20 s. The fractal has no end of its
  // own and needs the `trim`; `concat` needs both in the same size.
  const scenes = 'testsrc2=s=640x360:r=25:d=20[a];mandelbrot=s=640x360:r=25,trim=duration=20[b]'
  ffmpeg('-filter_complex', `${scenes};[a][b]concat`, '-preset', 'ultrafast', film)
  // Nothing is at this path yet, so the first search has to fail. The link made further down lets
  // the second one succeed.
  const python = join(folder, 'python3')
  const env = { ZQ_ANALYSIS_PYTHON: python }
  app = await startApp({ devPage: 'editor-window', env, ...foldersIn(folder) })
  await importFilm(app, film)

  await openAnalysis()
  await click(app.page, button('Erneut suchen'))
  await app.page.waitForSelector('text/fehlt noch immer')
  symlinkSync('/usr/bin/python3', python)
  await click(app.page, button('Erneut suchen'))
  await app.page.waitForSelector('text/Gründlich')
  // Without its first letter the text fits "Analysieren" as well as "Neu analysieren", so the
  // button is found before and after a first run.
  const start = '[role=dialog] button::-p-text(nalysieren)'
  // Start and cancel are repeated together until the dialog shows the message of a cancelled run.
  await vi.waitFor(async () => {
    await click(app.page, start)
    await app.page.waitForSelector('text/Schnitte werden gesucht')
    await click(app.page, button('Abbrechen'))
    // On a busy machine an engine may be ended before it has written what it found.
    await app.page.waitForSelector(start)
    expect(await app.page.$('text/This analysis was cancelled')).not.toBeNull()
  })
  // The folder's name is not known beforehand, but only one film has been imported.
  const [medium = ''] = readdirSync(analyses())
  expect(recordOf(medium).run).toMatchObject({ cancelled: true })

  await click(app.page, 'text/Schnell')
  await click(app.page, button('Neu analysieren'))
  await app.page.waitForSelector('text/It is cut into', { timeout: 2 * PATIENCE })
  const shots = recordOf(medium).stages?.shots?.shots
  // `closeTo(20, 1)` allows less than 0.05 s, which is one frame at 25 frames a second: 20.04
  // passes, 20.08 does not.
  expect(shots?.map(({ start_s }) => start_s)).toEqual([0, expect.closeTo(20, 1)])
  expect(readFileSync(join(analyses(), medium, 'vdm2-report.md'), 'utf8')).toContain('**2 shots**')
  await click(app.page, 'button ::-p-text(Analyse speichern)')
  await app.page.waitForSelector('button[disabled] ::-p-text(Gespeichert)')
  const { items } = await app.page.evaluate(() => desktopApi!.library.list())
  expect(items).toMatchObject([{ kind: 'target_analysis', name: 'Ziel: Zwei Orte.mp4' }])
  // With the report gone, opening it has to end in an alert.
  rmSync(join(analyses(), medium, 'vdm2-report.md'))
  await click(app.page, button('Bericht als Datei öffnen'))
  await app.page.waitForSelector('[role=alert]')
  if (process.env.ZQ_SHOT) await app.page.screenshot({ path: process.env.ZQ_SHOT as `${string}.png` })

  // Quitting in the middle of one leaves no engine behind: `stop` looks for it.
  await click(app.page, 'text/Gründlich')
  await click(app.page, button('Neu analysieren'))
  await app.page.waitForSelector('text/Gesichter werden gesucht', { timeout: PATIENCE })
  await app.stop()
  // The project lies in the test's own folder, which `stop` does not delete, so the record can
  // still be read. The cuts found by the quick run must have been reused.
  expect(recordOf(medium).run).toMatchObject({
    cancelled: true,
    reusedStages: expect.arrayContaining(['shots']),
  })
})
