/*
 * Puts shapes on the timeline the way a user does: from the ready-made ones through menus, fields
 * and the mouse, and from an animation file that is dropped. Results are read from the saved
 * project, so they show what is stored and not just what the page displays. The tests share one
 * app, whose timeline fills up from one to the next.
 */
import { expect, test, vi } from 'vitest'
import type { TimelineClip } from '@/common/project'
import { type RunningApp, startApp } from './app'
import { foldersIn, prepareTests, pressKeys, saveProject, testFolder } from './helpers'

const folder = testFolder('shapes-by-hand')
let app: RunningApp

prepareTests(async () => {
  app = await startApp({ devPage: 'editor-window', ...foldersIn(folder) })
  await app.page.waitForSelector('text/Noch keine Medien')
})

/**
 * Saves at each call and returns the clips of the tracks in one list, so a test sees the state of
 * that moment.
 */
const clips = async (): Promise<TimelineClip[]> => {
  const { tracks } = await saveProject(app.page, folder)
  return tracks.flatMap((track) => track.clips)
}
const press = (text: string) => app.page.locator(`aside ::-p-text(${text})`).click()
/**
 * Opens the menu of a row and takes a choice from it. The menu lies outside the `aside`, so the
 * second selector looks through the whole page.
 */
const choose = async (row: string, choice: string) => {
  await app.page.locator(`aside [aria-label="${row}"]`).click()
  await app.page.locator(`[role^=menuitem]::-p-text(${choice})`).click()
}

test('a ready-made shape is put in, bent, trimmed, coloured and moved', async () => {
  const { page } = app
  await page.locator('[title="Form einfügen"]').click()
  await page.locator('[role^=menuitem]::-p-text(Fertige Formen)').click()
  // Of somebody who clicks twice the second click isn't meant for what lies below.
  const pressed = page.evaluate(
    () =>
      new Promise((resolve) => {
        // Gives `undefined` if the double click met something outside the app's root, and the
        // root's id if it fell through to the editor. The listener is set before the click and its
        // result awaited after.
        const press = ({ target }: Event) => resolve((target as Element).closest('#root')?.id)
        addEventListener('dblclick', press, { once: true })
      }),
  )
  await page.locator('[role=dialog] button::-p-text(Gear)').click({ count: 2 })
  expect(await pressed).toBeUndefined()
  await page.waitForSelector('svg[aria-label=Gear]')

  await choose('Füllung', 'Linearer Verlauf')
  await page.locator('aside button::-p-text(+ Add Stop)').click()
  const pins = () => page.$$('aside [aria-label=Farbunterbrechung]')
  await vi.waitFor(async () => expect(await pins()).toHaveLength(3))
  // Moved by key to 51, the number that is looked for after the broken-off drag and, as 0.51, in
  // the saved project.
  await (await pins())[1]!.focus()
  await page.keyboard.press('ArrowRight')
  // A colour that is given up in the middle of its way is where it was.
  const places = async () => Promise.all((await pins()).map((pin) => pin.evaluate((at) => at.ariaValueNow)))
  const { x, y } = (await (await pins())[1]!.boundingBox())!
  // A few pixels inside the pin, so that the press takes hold of it.
  await page.mouse.move(x + 6, y + 8)
  await page.mouse.down()
  await page.mouse.move(x + 40, y + 8, { steps: 4 })
  // Waits until the drag has had an effect; otherwise an unchanged place would prove nothing.
  await vi.waitFor(async () => expect(await places()).not.toContain('51'))
  // In the middle of a drag Delete must not remove the stop: three are still there below. Escape
  // then gives the drag up before the button is released.
  await page.keyboard.press('Delete')
  await page.keyboard.press('Escape')
  await page.mouse.up()
  await vi.waitFor(async () => expect(await places()).toEqual(['0', '51', '100']))
  await press('Pfad')
  await page.locator('aside [aria-label="Trim Paths: Enable"]').click()
  await choose('Hinzufügen', 'Twist')
  await page.waitForSelector('aside article[aria-label=Twist]')
  await choose('Hinzufügen', 'Pucker & Bloat')
  await page.waitForSelector('aside article[aria-label^=Pucker]')
  await press('Bewegung')
  await choose('Skalierung X', 'Custom Code')
  const code = await page.waitForSelector('aside textarea[aria-label="Custom Code"]')
  // Three clicks select what the field holds, so the typing replaces it.
  await code!.click({ count: 3 })
  // The bracket stays open, so the code can't run and an alert appears once the field is left. It
  // is kept all the same. The comparison after typing also shows that the field adds no closing
  // bracket or quote by itself.
  const written = 'return (thisComp.layer("Gear").time'
  await page.keyboard.type(written)
  expect(await code!.evaluate((field) => (field as HTMLTextAreaElement).value)).toBe(written)
  await code!.evaluate((field) => (field as HTMLElement).blur())
  await page.waitForSelector('aside [role=alert]')
  // Whoever tries another motion meanwhile has the code again.
  await choose('Skalierung X', 'Wiggle')
  await choose('Skalierung X', 'Custom Code')

  // The three stops have to be there in number, while just the middle one is compared. No step
  // above sets the rotation, so its sine wave came with the ready-made shape. In the code the name
  // Gear has become the id of the clip.
  const [gear] = await clips()
  expect(gear).toMatchObject({
    type: 'shape',
    props: {
      fill: { type: 'linear-gradient', gradient: { stops: [{}, { offset: 0.51 }, {}] } },
      trimPaths: { start: 0, end: 100, offset: 0 },
      // Each is seen at once.
      modifiers: [
        { type: 'twist', params: { angle: 45, center: 50 } },
        { type: 'puckerBloat', params: { amount: 30 } },
      ],
      expressions: {
        rotation: { type: 'sineWave' },
        // Titles change.
        scaleX: { params: { __customCode: written.replace('Gear', gear!.id) } },
      },
    },
  })
})

test('the film stands while somebody looks for a shape, which lies where it stopped', async () => {
  const { page } = app
  await pressKeys(page, 'Home')
  await pressKeys(page, 'Space')
  // The film has to be playing first, or the pause below would show nothing.
  await page.waitForSelector('button[title^=Pause]')
  await page.locator('[title="Form einfügen"]').click()
  await page.locator('[role^=menuitem]::-p-text(Fertige Formen)').click()
  await page.waitForSelector('[role=dialog]')
  await page.waitForSelector('button[title^=Pause]', { hidden: true })
  // The width on the screen in pixels, with the scaling of the drawing taken in.
  const dot = await page.$eval('[title="Particle Dot"] path', (path) => path.getBoundingClientRect().width)
  expect(dot, 'one of a long row is seen').toBeGreaterThan(3)
  // Closes the dialog, which would lie over the timeline in the next test.
  await page.keyboard.press('Escape')
})

test('an animation dropped on the timeline becomes clips', async () => {
  // The clips of the tests before are still there, so the number is compared with this one.
  const before = (await clips()).length
  await app.page.evaluate(() => {
    const layer = {
      ty: 4,
      nm: 'Kreis',
      ind: 1,
      ip: 0,
      op: 60,
      st: 0,
      ks: {},
      shapes: [
        { ty: 'el', p: { a: 0, k: [0, 0] }, s: { a: 0, k: [50, 50] } },
        { ty: 'fl', c: { a: 0, k: [1, 0, 0, 1] }, o: { a: 0, k: 100 } },
      ],
    }
    // A small Lottie animation: 60 frames at 30 a second, so two seconds, with one layer that
    // holds a red ellipse.
    const animation = { v: '5.7.0', fr: 30, ip: 0, op: 60, w: 200, h: 200, nm: 'Ball', layers: [layer] }
    const data = new DataTransfer()
    data.items.add(new File([JSON.stringify(animation)], 'ball.json', { type: 'application/json' }))
    const lanes = document.querySelector('.timeline-lanes')!
    // The events of a real drag in their order, with one shared `DataTransfer`. They bubble, so a
    // listener further up hears them, and can be cancelled, as taking a drop requires.
    for (const type of ['dragenter', 'dragover', 'drop'])
      lanes.dispatchEvent(new DragEvent(type, { dataTransfer: data, bubbles: true, cancelable: true }))
  })
  // Reading the file and making the clips takes a while after the drop, so the project is saved
  // and counted until there are more.
  await vi.waitFor(async () => expect((await clips()).length).toBeGreaterThan(before))
})
