import { cpSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'
import type { ProjectManifest, TimelineFile } from '@/common/project'
import type { DuzRecipe } from '@/common/recipe'
import { type RunningApp, startApp } from './app'
import { section } from './chat'
import { button, click, foldersIn, importFilm, makeFilm, prepareChain, testFolder } from './helpers'

const folder = testFolder('backend-projects')
const backend = join(foldersIn(folder).userData, 'duz')
const place = join(backend, 'projects/strandtag')
let app: RunningApp

prepareChain(async () => {
  app = await startApp({
    devPage: 'runs',
    ...foldersIn(folder),
    env: { DUZ_ROOT: resolve('platform/standins/editing'), DUZ_PYTHON: '/usr/bin/python3' },
  })
})

const read = <T>(path: string) => JSON.parse(readFileSync(path, 'utf8')) as T
const write = (path: string, value: unknown) => writeFileSync(path, JSON.stringify(value))
const requestLog = () => readFileSync(join(backend, 'requests.log'), 'utf8')
/**
 * The part after a closing line break is counted too, so the number is only good for comparing
 * with another one.
 */
const requests = () => requestLog().split('\n').length

/**
 * Takes the first video track and throws if there is none.
 */
const mainClips = (project: string) =>
  read<TimelineFile>(join(project, 'timeline/timeline_v1.json')).tracks.find(({ type }) => type === 'video')!
    .clips

/** What the editing backend keeps of a project that it has made: ours, with another name and id. */
function giveToBackend(project: string, film: string) {
  mkdirSync(place, { recursive: true })
  // Its cover may be on the way, and what holds the project goes once it is closed.
  const isKept = (name: string) => !/\.tmp\.|\.lock$/.test(name)
  cpSync(project, join(place, 'archive'), { recursive: true, filter: isKept })
  cpSync(film, join(place, 'output.mp4'))
  const manifest = join(place, 'archive/project.json')
  // The new id comes after the spread and so replaces the old one; otherwise the copy would share
  // its id with the project it was made from.
  write(manifest, { ...read<ProjectManifest>(manifest), project_id: crypto.randomUUID() })
  // The recipe names its segment after the clip on the timeline, so that both speak of the same
  // piece. This needs a saved timeline with at least one clip.
  const { id } = mainClips(join(place, 'archive'))[0]!
  const segment = {
    id,
    source_file: 's1',
    start_time: 0,
    end_time: 6,
    source_start_time: 0,
    source_end_time: 6,
  }
  // `mood`, `house_style` and `source_files` are here to be found again after the trimmed film has
  // been rendered.
  write(join(place, 'project.json'), {
    name: 'Strandtag',
    status: 'ready',
    instruction: 'Ein ruhiger Tag',
    latest_render_job_id: 'job-1',
    recipe: {
      house_style: 'ruhig',
      source_files: [{ id: 's1', filename: 'Strand.mp4', duration: 6 }],
      segments: [{ ...segment, speed: { rate: 1 }, mood: 'hell' }],
    },
  })
}

test('a project of the editing backend is imported from the home page, once', async () => {
  const { page } = app
  const film = join(folder, 'Strand.mp4')
  makeFilm(film, 6, { hasSound: true })
  await click(page, 'button[title="Leeres Projekt anlegen"]')
  await click(page, button('Erstellen'))
  await (await importFilm(app, film)).click()
  await page.waitForSelector('[data-preview-container] video')
  await click(page, 'button[title^="Zurück zum Dashboard"]')
  // It is the only project so far, so the first in the list is the one just made.
  const own = await page.evaluate(async () => (await desktopApi!.projectAPI.listAll()).projects[0]!)
  // The editor saves while it closes.
  await expect.poll(() => mainClips(own.path!)).toHaveLength(1)
  // Copying before the clip is saved would leave no clip to name the segment after.
  giveToBackend(own.path!, film)

  await click(page, section('Startseite'))
  // It leads to the film, whatever the page shows.
  await page.locator('[aria-label="Projekte durchsuchen"]').fill('Ein anderer')
  await page.waitForSelector('text/Keine Treffer')
  await click(page, 'text/1 Video fertig')
  // Waiting for the image makes sure that the card has its cover before it is opened.
  await page.waitForSelector('button[aria-label="Strandtag öffnen"] img')
  await click(page, 'button[aria-label="Strandtag öffnen"] ::-p-text(Zum Importieren öffnen)')
  await page.waitForSelector('section[aria-label="DUZ Projekt"] ::-p-text(Strandtag)')
  await page.waitForSelector('[data-preview-container] video')

  // The home page and the editor have asked what they wanted to know.
  let before = 0
  // The left `before` is read before the assignment on the right changes it. With 40 and again 40
  // requests, the first look compares 0 with 40 and fails, the second compares 40 with 40 and
  // holds. `before` is then the count that the second import must not raise.
  const hasRested = () => before === (before = requests())
  await expect.poll(hasRested, { interval: 1000 }).toBe(true)
  const again = await page.evaluate(() =>
    desktopApi!.projectAPI.materializeDuz({ duzProjectId: 'strandtag' }),
  )
  expect(again).toMatchObject({ success: true, alreadyExisted: true })
  expect(requests()).toBe(before)
})

test('what is trimmed in the editor is what the backend renders anew', async () => {
  const { page } = app
  await click(page, '[data-clip-id]')
  // A double click turns the timecode into a field; the time typed there puts the playhead one
  // second in, where the left trim cuts.
  await page.locator('button[title^="Timecode"]').click({ count: 2 })
  await page.waitForSelector('input[title^="Type timecode"]')
  await page.keyboard.type('0:01:00')
  await page.keyboard.press('Enter')
  await click(page, 'button[title^="Trim Left"]')
  await click(page, button('Speichern & Neu rendern'))
  // Whoever goes elsewhere until it is done comes back to the new film.
  await click(page, button('Zurück zum Dashboard'))
  // Splitting at a text gives one part more than it occurs, so one is taken off.
  const looks = () => requestLog().split('GET /v1/jobs/render-strandtag').length - 1
  // More than three looks show that the job is still followed while the dashboard is open.
  await expect.poll(looks, { timeout: 20_000 }).toBeGreaterThan(3)
  await click(page, 'button[aria-label="Strandtag öffnen"]')
  await page.waitForSelector('section[aria-label="DUZ Projekt"] ::-p-text(Fertig)')
  const { segments, ...rest } = read<DuzRecipe>(join(place, 'recipe.json'))
  // One second is gone from the left: the source runs from 1 to 6, and the piece lies from 0 to 5
  // in the film. `mood` has survived the way through the editor.
  expect(segments).toMatchObject([
    { source_file: 's1', source_start_time: 1, source_end_time: 6, start_time: 0, end_time: 5, mood: 'hell' },
  ])
  expect(rest).toMatchObject({ house_style: 'ruhig', source_files: [{ id: 's1' }] })
  await click(page, 'section[aria-label="DUZ Projekt"] ::-p-text(Neues Video ansehen)')
  // Until the player knows its film, `duration` is NaN and equals nothing, so this also waits for
  // it to load.
  await page.waitForFunction(
    () => document.querySelector<HTMLVideoElement>('[role=dialog] video')?.duration === 6,
  )
})

test('what nobody has imported can be deleted and brought back, and all of it comes at once', async () => {
  const { page } = app
  for (const id of ['bergtour', 'nachtmarkt']) {
    // Not recursive: the folder above exists since the first test, and a project of that name must
    // not.
    mkdirSync(join(backend, 'projects', id))
    cpSync(join(folder, 'Strand.mp4'), join(backend, 'projects', id, 'output.mp4'))
    write(join(backend, 'projects', id, 'project.json'), { name: id, status: 'ready' })
  }
  // Closes the dialog with the new video that the test before has left open.
  await page.keyboard.press('Escape')
  await click(page, button('Zurück zum Dashboard'))
  await click(page, section('Startseite'))
  const card = '[data-project="duz:bergtour"]'
  await (await page.waitForSelector(card))!.hover()
  await click(page, `${card} button[aria-label="Mehr"]`)
  await click(page, '[role=menu] ::-p-text(Löschen)')
  // The trash would not have it.
  await page.waitForSelector('[role=dialog] ::-p-text(„bergtour“ ist noch nicht importiert.)')
  await click(page, button('Endgültig löschen'))
  await page.waitForSelector(card, { hidden: true })
  await click(page, button('Rückgängig'))
  await page.waitForSelector(card)
  // Two, because Strandtag is imported already; the count also shows that the project brought back
  // is among those waiting.
  await click(page, button('Alle KI-Projekte importieren (2)'))
  await page.waitForSelector('text/2 KI-Projekte importiert')
  // `aiOrigin` leaves out the project that was made by hand in the first test.
  const names = await page.evaluate(async () =>
    (await desktopApi!.projectAPI.listAll()).projects
      .filter(({ aiOrigin }) => aiOrigin)
      .map(({ name }) => name),
  )
  // Sorting goes by character code, which puts the capital S before the small letters.
  expect(names.sort()).toEqual(['Strandtag', 'bergtour', 'nachtmarkt'])
})
