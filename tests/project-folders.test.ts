/*
 * Checks that folders for projects can be made, filled and described, first by chat and then by
 * hand. The model's answers are queued with llm.add before the message that needs them, and
 * results are checked both in the page and on disk under projectsRoot. Both tests share one app,
 * and the second makes a folder of its own, so it does not need those of the first.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type ScriptedLlm, startLlm } from '@/platform/standins/llm'
import type { RunningApp } from './app'
import { say, section, startChat, untilIdle } from './chat'
import { button, click, ffmpeg, prepareTests, testFolder } from './helpers'

const folder = testFolder('project-folders')
let llm: ScriptedLlm
let app: RunningApp

prepareTests(async () => {
  llm = await startLlm()
  app = await startChat(folder, { QWEN_BASE_URL: llm.url }, { videoeditor_agent_review: false })
})

/**
 * The plan goes out as JSON inside of the reply's text.
 */
const plan = (wanted: object) => ({ when: 'Existing folders', text: JSON.stringify(wanted) })
/**
 * Lists the direct subfolders of the projects root, or of a folder below it. Files and names with
 * a leading dot are left out, and sorting makes the result independent of the order on disk.
 */
const inside = (...folders: string[]) =>
  readdirSync(join(app.projectsRoot, ...folders), { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'))
    .map(({ name }) => name)
    .sort()

test('season folders come by asking, projects go into them, and what else was asked for is done', async () => {
  const { page } = app
  // Both ends of the range count, so 1 to 3 gives three folders. The empty rest means that nothing
  // else was asked for.
  llm.add(plan({ create_range: [{ pattern: 'Staffel {n}', from: 1, to: 3, kind: 'series' }], rest: '' }))
  await say(app, 'Leg für die Staffeln 1 bis 3 je einen Projektordner an')
  await page.waitForSelector('text/3 Projektordner erstellt: Staffel 1, Staffel 2, Staffel 3')
  expect(inside()).toEqual(['Staffel 1', 'Staffel 2', 'Staffel 3'])

  // The project needs this name first, because the move below refers to it by name.
  llm.add(
    'Folge 1',
    { calls: [{ name: 'set_project_name', arguments: { name: 'Folge 1' } }] },
    'Heißt jetzt so.',
  )
  await say(app, 'Nenne das Projekt Folge 1')
  await page.waitForSelector('text/Heißt jetzt so.')
  await untilIdle(app)
  const move = [{ project: 'Folge 1', folder: 'Staffel 2' }]
  // This time something is left over after the move. Both parts have to show: the move is
  // reported, and the model's question answers the rest.
  llm.add(plan({ move, rest: 'Schreib einen Titel' }))
  llm.add({ text: 'Welchen denn?', times: 2 })
  await say(app, 'Verschieb Folge 1 in den Ordner Staffel 2 und schreib einen Titel')
  await page.waitForSelector('text/Verschoben: Folge 1 → Staffel 2')
  await page.waitForSelector('text/Welchen denn?')
  expect(inside('Staffel 2')).toContain('Folge 1')

  // A film of this project belongs there, if nothing else is chosen for it; the folded form says so, too.
  const form = 'section[aria-label="Auto-Video"]'
  // The turn has to be over before the form is used.
  await untilIdle(app)
  await click(page, 'button[role=switch] ::-p-text(KI-Videos)')
  // The project was moved to Staffel 2 above, so that folder has to stand there before anything is
  // chosen.
  await page.waitForSelector(`${form} button[aria-label="Projektordner"] ::-p-text(Staffel 2)`)
  await click(page, `${form} button[aria-label="Projektordner"]`)
  await click(page, '[role=menuitemradio][data-label="Staffel 3"]')
  // What is wrong with a name goes with that.
  await click(page, `${form} button[aria-label="Projektordner"]`)
  await click(page, '[role=menuitemradio][data-label="+ Neuer Ordner…"]')
  // This folder exists since the first step, so the name has to be refused.
  await page.keyboard.type('Staffel 1')
  await page.keyboard.press('Enter')
  await page.waitForSelector('text/mit diesem Namen existiert bereits')
  // Drops the new name together with its error. The choice made before has to survive, which the
  // folded form shows below with Staffel 3.
  await page.keyboard.press('Escape')
  await page.waitForSelector('text/mit diesem Namen existiert bereits', { hidden: true })
  await click(page, `${form} button[title="Einstellungen einklappen"]`)
  await page.waitForSelector(`${form} button[aria-expanded=false] ::-p-text(Staffel 3)`)

  await click(page, section('Startseite'))
  await page.waitForSelector('text/Staffel 3')
})

test('what somebody looks like, and whom they know, is kept with a folder', async () => {
  const { page } = app
  const picture = join(folder, 'Vera.png')
  ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=40x60', '-frames:v', '1', picture)
  await click(page, section('Startseite'))
  await click(page, 'button ::-p-text(Neuer Ordner)')
  await page.keyboard.type('Konditorei')
  await page.keyboard.press('Enter')
  await click(page, 'button[title="Konditorei öffnen"]')
  await click(page, 'button[title="Ordner umbenennen"]')
  // Typed without clearing the field. The heading is compared as a whole, so a name added to the
  // old one would fail.
  await page.keyboard.type('Backstube')
  await page.keyboard.press('Enter')
  await page.waitForSelector('::-p-xpath(//h2[.="Backstube"])')
  await click(page, button('Projekt-Details'))
  await click(page, '[role=dialog] button ::-p-text(Bearbeiten)')
  await click(page, button('+ Figur'))
  // Finds a field through its label: the label's for attribute holds the id of the input. The
  // start of the text is enough, so whatever follows in the label does not matter.
  const field = (label: string) =>
    `::-p-xpath(//*[@id=//details//label[starts-with(normalize-space(.), "${label}")]/@for])`
  const write = async (label: string, text: string) => {
    await click(page, field(label))
    await page.keyboard.type(text)
  }
  await write('Name', 'Vera')
  // One relation per line. Kurt comes without one on purpose, to bring about the refusal below.
  await write('Beziehungen', 'Toni: Schwester\nKurt')
  // The answer to the file dialog has to be ready before the click that opens it.
  app.chooseFiles([picture])
  await click(page, button('+ Bild'))
  await page.waitForSelector('details img[alt=Vera]')
  await click(page, button('Speichern'))
  const refusal = await page.waitForSelector('text/Schreib dazu, wer „Kurt“ ist')
  expect(await refusal!.isIntersectingViewport(), 'also seen from far below').toBe(true)
  await click(page, field('Beziehungen'))
  // The click may put the caret anywhere in the text; this takes it to the very end, behind Kurt.
  await page.keyboard.down('Control')
  await page.keyboard.press('End')
  await page.keyboard.up('Control')
  await page.keyboard.type(' Vater')
  await click(page, button('Speichern'))

  const seen = await page.waitForSelector('[role=dialog] figure img[alt=Vera]')
  // The picture is 60 high, so more than 50 means that it is not squashed; the row around it is
  // measured as well, since it could cut the picture off.
  expect((await seen!.boundingBox())!.height).toBeGreaterThan(50)
  expect((await (await page.$('[role=dialog] div:has(> figure)'))!.boundingBox())!.height).toBeGreaterThan(50)
  // Read under the new name, so the renaming has to have reached the disk. Further fields are
  // ignored, but the arrays must match in length: one character with two relations.
  const stored = readFileSync(join(app.projectsRoot, 'Backstube/project_details.json'), 'utf8')
  expect(JSON.parse(stored).characters).toMatchObject([
    {
      name: 'Vera',
      relationships: [
        { with: 'Toni', relation: 'Schwester' },
        { with: 'Kurt', relation: 'Vater' },
      ],
    },
  ])
})
