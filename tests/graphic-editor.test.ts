/*
 * Starts the application on a test folder and works its graphic editor with mouse and keyboard.
 * The first test draws, moves, deletes and restores an ellipse, then stops the application and
 * starts it again on the same folders. What must outlast that restart is read from the project
 * file by savedLayers, while the rest is checked on the page. The second test writes a timeline of
 * shape and text clips through desktopApi and opens it, so that the editor has to convert it. Both
 * share app, which the first test replaces halfway.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { findProperty, type GraphicDocument, type GraphicLayer } from '@/common/graphics'
import type { TimelineFile } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { button, click, foldersIn, prepareTests, pressKeys, testFolder } from './helpers'

const folder = testFolder('graphic-editor')
/**
 * Not a constant, because the first test stops this application and stores a new one here. A page
 * taken from it before the restart belongs to the stopped one, so later steps go through app.page.
 */
let app: RunningApp

prepareTests(async () => {
  app = await startApp(foldersIn(folder))
  await app.signIn()
})

/**
 * Matches a part of the label, so a tab with more text than the name is still found. The name
 * stands between double quotes in the XPath and must not contain one itself.
 */
const tab = (name: string) => `::-p-xpath(//*[@role="tab"][contains(., "${name}")])`
/**
 * The role is compared by its beginning, which also finds menuitemcheckbox and menuitemradio.
 */
const menuItem = (label: string) => `::-p-xpath(//*[starts-with(@role, "menuitem")][contains(., "${label}")])`

const GRAPHIC_MENUS = ['Datei', 'Bearbeiten', 'Komposition', 'Ebene', 'Effekt', 'Animation', 'Ansicht']

/** The middle of a layer's frame, on the screen. */
async function middleOf(selector: string): Promise<[number, number]> {
  // waitForSelector comes first because a box can only be measured once the element is there. An
  // element that is not rendered has no box, and the test then fails here.
  const box = (await (await app.page.waitForSelector(selector))!.boundingBox())!
  return [box.x + box.width / 2, box.y + box.height / 2]
}

/** What is saved of the only graphic. */
function savedLayers(): readonly GraphicLayer[] {
  const projects = foldersIn(folder).projectsRoot
  // The second test puts a project called Alt into the same root, so the folder is picked by the
  // beginning of its name and not by its place in the list.
  const name = readdirSync(projects).find((entry) => entry.startsWith('Logo'))!
  const text = readFileSync(join(projects, name, 'timeline/timeline_v1.json'), 'utf8')
  const doc = JSON.parse(text).editorExtensions.graphicDocument as GraphicDocument
  // Layers are listed from the top down: the newest one comes first.
  return doc.items[0]!.comp.layers
}

/**
 * Returns only once the page reports the save, so that a following savedLayers does not read the
 * file too early.
 */
const save = async () => {
  await pressKeys(app.page, 'Control+KeyS')
  await app.page.waitForSelector('[title^="Gespeichert um"]')
}

test('a new graphic: an ellipse from the menu, moved by hand in one step, there after a restart', async () => {
  const { page } = app
  await click(page, 'text/Grafiken')
  await click(page, '[title="Neue Grafik anlegen"]')
  await page.locator('[placeholder="Mein Projekt"]').fill('Logo')
  await click(page, button('Erstellen'))

  const picture = '[data-gfx-picture] canvas'
  await page.waitForSelector(picture)
  // Creating the graphic must not count as a step of its own, or undo could take away the
  // document's beginning.
  expect(await page.$eval('[title^="Rückgängig"]', (undo) => (undo as HTMLButtonElement).disabled)).toBe(true)
  const bar = await page.$$eval('[role=menubar] > *', (menus) => menus.map((menu) => menu.textContent))
  expect(bar).toEqual([...GRAPHIC_MENUS, 'Hilfe'])
  await page.keyboard.press('F1')
  await page.waitForSelector('text/Klicke auf ein Kürzel')
  await page.keyboard.press('Escape')
  await page.waitForSelector('text/Klicke auf ein Kürzel', { hidden: true })
  await click(page, menuItem('Ebene'))
  await click(page, menuItem('Ellipse'))
  await page.waitForSelector('[data-gizmo]')
  // The keys mean the picture now, and no longer the menu bar.
  await page.waitForFunction(() => document.activeElement === document.body)
  // Shows that the focus has really left the menu: the key has to delete the new ellipse, and its
  // handles go with it. A second ellipse is then made for the steps below.
  await page.keyboard.press('Delete')
  await page.waitForSelector('[data-gizmo]', { hidden: true })
  await click(page, menuItem('Ebene'))
  await click(page, menuItem('Ellipse'))
  await page.waitForSelector('[data-gizmo]')
  // The same after a menu that somebody only looked at.
  await click(page, menuItem('Ansicht'))
  await page.keyboard.press('Escape')
  await page.waitForSelector('[role=menu]', { hidden: true })
  expect(await page.evaluate(() => document.activeElement === document.body)).toBe(true)

  const [x, y] = await middleOf(picture)
  await page.mouse.move(x, y)
  await page.mouse.down()
  // The drag arrives as eight separate moves, three and then five, between one press and one
  // release. It must still become a single entry in the history.
  await page.mouse.move(x + 20, y + 10, { steps: 3 })
  await page.mouse.move(x + 60, y + 30, { steps: 5 })
  await page.mouse.up()
  await click(page, tab('Verlauf'))
  // match gives null while there is no entry, and the optional chaining turns that into a further
  // wait. Two entries would give 2 and never pass.
  await page.waitForFunction(() => document.body.textContent!.match(/Ellipse 1: Position/g)?.length === 1)

  await page.keyboard.press('Delete')
  await page.waitForSelector('[data-gizmo]', { hidden: true })
  // Looks inside the application's own navigation and compares the whole text, because the
  // graphic's menu bar has an entry called Bearbeiten too.
  await click(page, '::-p-xpath(//nav[@aria-label="Anwendungsmenü"]/*[.="Bearbeiten"])')
  await click(page, menuItem('Rückgängig'))
  // Clicks where the ellipse was dropped, not where it was made, so undoing the deletion must
  // bring it back within reach of that point.
  await page.mouse.click(x + 60, y + 30)
  await page.waitForSelector('[data-gizmo]')

  // Panels stay where people put them.
  await click(page, '[aria-label=Rechts] [title^="Verschieben nach"]')
  await click(page, menuItem('Unten'))
  await page.waitForSelector('[aria-label=Unten] [data-panel=history]')
  await save()
  const [ellipse] = savedLayers()
  const positionOf = (layer: GraphicLayer) => findProperty(layer, 'transform/position')!.value
  // Guards against a drag that only shows on the screen: the position in the file has to differ
  // from these coordinates.
  expect(positionOf(ellipse!)).not.toEqual([960, 540])

  // Who ends the application in the middle of a text finds it again.
  await page.keyboard.press('t')
  await page.mouse.click(x, y - 60)
  await page.waitForSelector('[aria-label="Text bearbeiten"]')
  await page.keyboard.type('Noch offen')
  // Stops without saving and without leaving the text field. The next line then finds the typed
  // words in the file, as a layer on top of the ellipse.
  await app.stop()
  expect(savedLayers().map(({ name }) => name)).toEqual(['Noch offen', 'Ellipse 1'])
  app = await startApp(foldersIn(folder))
  await app.page.waitForSelector('[data-project], #login-email')
  // Whether a sign-in is asked for again is left open. The wait above accepts either page, and
  // only after it does a missing login field mean that none is needed.
  if (await app.page.$('#login-email')) await app.signIn()
  await click(app.page, 'text/Grafiken')
  await app.page.waitForSelector('[data-project] img')
  // Cards that are still moving into place may miss a double click.
  const reopened = async () => {
    // The card is looked up anew on every call, since a handle from before may point to an element
    // that has been replaced. A failed click is ignored because the wait below decides. That wait
    // also proves that the history panel is still at the bottom.
    const card = await app.page.$('[data-project] > button')
    await card?.click({ count: 2 }).catch(() => {})
    return app.page.waitForSelector('[aria-label=Unten] [data-panel=history]', { timeout: 10_000 })
  }
  await vi.waitFor(reopened, { interval: 500 })
  await click(app.page, tab('Timeline'))
  await app.page.waitForSelector('text/Ellipse 1')
  const ruler = (await app.page.waitForSelector('[aria-label=Zeitlineal]'))!
  await ruler.press('End')
  // At thirty frames a second this is frame 299, the last of ten seconds, because counting starts
  // at zero.
  await app.page.waitForSelector('[aria-valuetext="00:00:09:29"]')
  // The ellipse is the second layer now, since the text was added above it.
  expect(positionOf(savedLayers()[1]!)).toEqual(positionOf(ellipse!))
})

test('an older graphic becomes a composition, says what was lost, and plays its work area', async () => {
  const { page } = app
  await page.evaluate(async () => {
    const made = await desktopApi!.projectAPI.create('Alt', {
      projectType: 'graphic',
      keepCurrentProject: true,
    })
    if (!made.success) throw new Error(made.error)
    const { timeline } = (await desktopApi!.timelineAPI.load(made.projectPath)) as { timeline: TimelineFile }
    // The index serves as the offset: red at 0 and blue at 1.
    const stops = ['#ff0000', '#0000ff'].map((color, offset) => ({ offset, color }))
    const clip = { start: 0, duration: 3, keyframes: {} }
    // The shape fills seconds 0 to 3. The text repeats the shared values but overrides start, so
    // it follows from 3 to 6.
    timeline.tracks[0]!.clips = [
      {
        ...clip,
        id: 'r',
        type: 'shape',
        title: 'Balken',
        props: {
          shape: { shapeType: 'rectangle', width: 100, height: 50 },
          fill: { type: 'linear-gradient', gradient: { angle: 0, stops } },
        },
      },
      { ...clip, id: 't', type: 'text', title: 'Gruß', start: 3, props: { text: 'Gruß', opacity: 80 } },
    ]
    await desktopApi!.timelineAPI.save(made.projectPath, timeline as never)
  })
  // The button exists only while an editor is open, as after the first test. Otherwise the page is
  // reloaded, so that the dashboard also learns of a project made behind its back.
  const back = await page.$('[title="Zurück zum Dashboard"]')
  await (back ? back.click() : page.reload())
  const card = await page.waitForSelector('[data-project] > button[aria-label^="Alt"]')
  await card!.click({ count: 2 })

  const warning = await page.waitForSelector('[role=alert]')
  expect(await warning!.evaluate((alert) => alert.textContent)).toContain(
    'Beim Umwandeln in eine Komposition: Ebene „Balken“: Verläufe werden noch nicht übernommen',
  )
  // The conversion happens on opening and must not be offered as something to undo.
  expect(await page.$eval('[title^="Rückgängig"]', (undo) => (undo as HTMLButtonElement).disabled)).toBe(true)
  await click(page, '[role=alert] [title="Ausblenden"]')
  await page.waitForSelector('[role=alert]', { hidden: true })
  await click(page, tab('Timeline'))
  await page.waitForSelector('text/Gruß')
  // The arrows belong to the tabs until somebody works on the picture.
  await page.mouse.click(...(await middleOf('[data-gfx-picture]')))

  // Five frames: it stops on the last of them, and begins anew from the first.
  const timecode = () => page.$eval('[data-gfx-timecode]', (text) => text.textContent)
  // Goes back to the start before counting, so the result does not depend on where the playhead
  // was.
  const toFrame = async (frame: number) => {
    await page.keyboard.press('Home')
    for (let i = 0; i < frame; i++) await page.keyboard.press('ArrowRight')
  }
  // The work area runs from frame 3 to frame 7 with both included: 3, 4, 5, 6 and 7. Playback
  // starts inside it at frame 4 and has to rest on 7, not on 8.
  await toFrame(3)
  await page.keyboard.press('i')
  await toFrame(7)
  await page.keyboard.press('o')
  await page.waitForSelector('[data-work-area]')
  await toFrame(4)
  await page.keyboard.press('Space')
  await page.waitForSelector('[aria-label="Abspielen"]')
  await expect.poll(timecode).toBe('00:00:00:07')
})
