/*
 * Works on opacity keyframes in the editor window, on the clip itself and in the graph editor, by
 * mouse and keys. The tests share one app and one timeline and lean on what earlier ones left: the
 * graph editor stays open, and the number of clips and keyframes grows from test to test. The
 * helpers read the slider's value, measure where the keyframes lie on the screen and set a value
 * by a click. Positions are measured anew before use, since each change may move them.
 */
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { type RunningApp, startApp } from './app'
import { button, foldersIn, importFilm, makeFilm, prepareTests, pressKeys, testFolder } from './helpers'

const folder = testFolder('curves')
let app: RunningApp

prepareTests(async () => {
  const film = join(folder, 'Strand.mp4')
  makeFilm(film, 4)
  app = await startApp({ devPage: 'editor-window', ...foldersIn(folder) })
  // A click on the imported medium puts it on the timeline, where the tests find their clip.
  await (await importFilm(app, film)).click()
  await app.page.waitForSelector('[data-track-type=video] [data-clip-id]')
})

const opacity = () =>
  app.page.$eval('input[aria-label="Deckkraft"]', (input) => Number((input as HTMLInputElement).value))
/** Where they lie once the page has drawn what it knows of its size. */
const marks = () =>
  app.page.$$eval('[data-curve=opacity] > g', async (groups) => {
    // Three drawn frames pass first, as a size taken at once could come from before the last
    // layout.
    for (let frames = 0; frames < 3; frames++) await new Promise(requestAnimationFrame)
    return groups.map((group) => {
      const { x, y, width, height } = group.getBoundingClientRect()
      // The centre of the mark, which is where the mouse has to press.
      return { x: x + width / 2, y: y + height / 2 }
    })
  })
/**
 * Clicks the slider at a share of its width: 0.4 on a slider 200 pixels wide is 80 pixels from its
 * left end. The value is thus close to the share, not exact, and the tests compare with values
 * they have read.
 */
const setOpacity = async (share: number) => {
  const slider = await app.page.waitForSelector('input[aria-label="Deckkraft"]')
  const { x, y, width } = (await slider!.boundingBox())!
  await app.page.mouse.click(x + width * share, y + 8)
  // Its arrow keys would move the slider.
  await slider!.evaluate((input) => (input as HTMLElement).blur())
}

test('a keyframe chosen on its clip is the one that goes, also after the clip was trimmed', async () => {
  const { page } = app
  await page.click('[data-track-type=video] [data-clip-id]')
  for (let step = 0; step < 5; step++) await pressKeys(page, 'Shift+ArrowRight')
  // Turned on just around the change, so that exactly this value becomes a keyframe.
  await page.click('button[title^="Auto-Keyframe"]')
  await setOpacity(0.4)
  await page.click('button[title^="Auto-Keyframe"]')
  // Five steps have led to 0.83 s, so one step is a sixth of a second.
  await page.locator('[data-clip-id] button[aria-label$="@ 0.83s"]').click()
  await pressKeys(page, 'Shift+ArrowLeft')
  // One step back is 0.67 s, and the clip's beginning is trimmed to there. The keyframe stays at
  // its picture and now counts 0.17 s from the new beginning.
  await page.keyboard.press('KeyQ')
  const moved = '[data-clip-id] button[aria-label$="@ 0.17s"]'
  await page.waitForSelector(moved)
  await page.keyboard.press('Delete')
  await page.waitForSelector(moved, { hidden: true })
  // Delete has taken the keyframe and left the clip, although that was clicked first.
  expect(await page.$$('[data-track-type=video] [data-clip-id]')).toHaveLength(1)
})

test('keyframes are bent, moved and deleted as curves, the clip stays', async () => {
  const { page } = app
  await page.click('[data-track-type=video] [data-clip-id]')
  // The two keyframes are set at the start with a low value and five steps later with a high one,
  // which leaves the playhead on the second.
  await page.keyboard.press('Home')
  await page.click('button[title^="Auto-Keyframe"]')
  await setOpacity(0.2)
  for (let step = 0; step < 5; step++) await pressKeys(page, 'Shift+ArrowRight')
  await setOpacity(0.9)
  await page.click('button[title^="Auto-Keyframe"]')
  await page.click('button[title^="More tools"]')
  await page.locator('[role^=menuitem]::-p-text(Graph Editor)').click()
  let places = ''
  await vi.waitFor(
    async () => {
      // Compares with the round before, 250 ms ago. The first round fails by design, as there is
      // nothing yet to compare with, and the wait ends when two rounds agree on two marks.
      const [before, now] = [places, await marks()]
      places = JSON.stringify(now)
      expect(now).toHaveLength(2)
      // The curves take their panel's size a moment after they have come.
      expect(places).toBe(before)
    },
    { interval: 250 },
  )

  // The value in the middle of a curve is what the inspector shows there.
  const before = await opacity()
  const [, last] = await marks()
  // Chosen beside its middle by a hand that trembles, a keyframe stays where it is.
  await page.mouse.move(last!.x + 4, last!.y + 5)
  // Pressed 4 and 5 pixels off the centre and moved by one pixel each way: neither the offset nor
  // the small movement may change the value.
  await page.mouse.down()
  await page.mouse.move(last!.x + 3, last!.y + 4)
  await page.mouse.up()
  expect(await opacity()).toBe(before)
  await page.mouse.move(last!.x, last!.y)
  await page.mouse.down()
  // To the right is later and downwards is lower, so the value under the resting playhead falls.
  await page.mouse.move(last!.x + 150, last!.y + 60, { steps: 8 })
  await page.mouse.up()
  await vi.waitFor(async () => expect(await opacity()).toBeLessThan(before - 10))
  // One undo must take back the whole drag, though the mouse made it in 8 steps.
  await pressKeys(page, 'Control+KeyZ')
  await vi.waitFor(async () => expect(await opacity()).toBe(before))
  // Still the chosen one: easings mean all where none is.
  await page.waitForSelector('::-p-text(1 selected)')
  await pressKeys(page, 'Control+Shift+KeyZ')
  await vi.waitFor(async () => expect(await opacity()).toBeLessThan(before - 10))

  // Index 1 is the later of the two marks. They are measured at each call, because the drag has
  // moved this one.
  const clickLast = async () => {
    const { x, y } = (await marks())[1]!
    await page.mouse.click(x, y)
  }
  await clickLast()
  await page.click('button[aria-label="Easing"]')
  await page.locator('[role=option]::-p-text(Bezier), [role^=menuitem]::-p-text(Bezier)').click()
  await clickLast()
  // Hidden by its name, it is out of reach of the keys.
  const name = '[aria-label="Graph Editor"] button[title="Deckkraft"]'
  // The first click hides the curve and the second one shows it again. The Delete between them
  // must find nothing to take, neither the keyframe nor the clip.
  await page.click(name)
  await page.keyboard.press('Delete')
  await page.click(name)
  expect(await marks()).toHaveLength(2)
  await clickLast()
  await page.keyboard.press('Delete')
  await vi.waitFor(async () => expect(await marks()).toHaveLength(1))
  // The clip was chosen as well, yet each Delete stopped at the keyframe.
  expect(await page.$$('[data-track-type=video] [data-clip-id]')).toHaveLength(1)
})

test('what was copied last is pasted, keyframes also into a clip that was clicked since', async () => {
  const { page } = app
  const clips = () => page.$$('[data-track-type=video] [data-clip-id]')
  // The one keyframe that the last test has left over.
  const [first] = await marks()
  await page.mouse.click(first!.x, first!.y)
  await pressKeys(page, 'Control+KeyC')
  await page.waitForSelector('::-p-text(1 copied)')
  // Puts a second clip from the same medium on the timeline, which has no keyframes of its own
  // yet.
  await (await page.$('[data-media-id] button'))!.click()
  await vi.waitFor(async () => expect(await clips()).toHaveLength(2))
  await page.click('button[title^="Deselect"]')
  await (await clips())[1]!.click()
  // No marks means that the graph editor now shows the second clip. Without this wait the paste
  // could still go to the first.
  await vi.waitFor(async () => expect(await marks()).toHaveLength(0))
  await pressKeys(page, 'Control+KeyV')
  await vi.waitFor(async () => expect(await marks()).toHaveLength(1))
  // Still two clips: the paste has added a keyframe, not a copy of the clip.
  expect(await clips()).toHaveLength(2)
  await (await clips())[1]!.click()
  // This time the clip itself was clicked last, so the same two keys copy and paste a whole clip.
  await pressKeys(page, 'Control+KeyC')
  await pressKeys(page, 'Control+KeyV')
  await vi.waitFor(async () => expect(await clips()).toHaveLength(3))
})

test('a keyframe in the hand moves nothing in a clip that is chosen meanwhile', async () => {
  const { page } = app
  const [held] = await marks()
  await page.mouse.move(held!.x, held!.y)
  await page.mouse.down()
  // The button stays down from here on, so the drag is still going while the clip is duplicated.
  await page.mouse.move(held!.x + 40, held!.y, { steps: 4 })
  const [moved] = await marks()
  // 30 of the 40 pixels are enough as proof that the drag has taken hold.
  expect(moved!.x).toBeGreaterThan(held!.x + 30)
  await pressKeys(page, 'Control+KeyD')
  await vi.waitFor(async () =>
    expect(await page.$$('[data-track-type=video] [data-clip-id]')).toHaveLength(4),
  )
  // Moves the held mouse on, after the copy has been chosen. If the drag still had an effect, the
  // mark shown would follow to 120 pixels, but it has to stay exactly where it was at the time of
  // the duplicate.
  await page.mouse.move(held!.x + 120, held!.y, { steps: 4 })
  await page.mouse.up()
  expect(await marks()).toEqual([moved])
})

test('a film that plays stands on the keyframe that somebody wants to edit', async () => {
  const { page } = app
  await page.keyboard.press('Home')
  await page.keyboard.press('Space')
  // The button is titled Pause while the film plays, so its coming and going tells whether it
  // runs.
  await page.waitForSelector('[aria-label=Wiedergabe] [title^=Pause]')
  await page.locator('[data-clip-id] button[aria-label*="@ "]').click({ button: 'right' })
  await page.locator('[role=menuitem]::-p-text(Keyframe bearbeiten)').click()
  await page.waitForSelector('[aria-label=Wiedergabe] [title^=Pause]', { hidden: true })
  // A keyframe can be removed where the playhead stands on one, so this button shows that the film
  // has stopped at the right place.
  await page.waitForSelector('aside button[title="Keyframe entfernen"]')
})

test('keyframes are pasted at the playhead of their own clip, also once that was cut', async () => {
  const { page } = app
  await page.click('[aria-label="Graph Editor"]')
  await pressKeys(page, 'Control+KeyA')
  await pressKeys(page, 'Control+KeyC')
  for (let step = 0; step < 3; step++) await pressKeys(page, 'Shift+ArrowRight')
  // Three steps of a sixth of a second have passed, so the cut lies 0.5 s behind the starting
  // point. Three more then lead 0.5 s into the second piece.
  await pressKeys(page, 'Control+KeyK')
  for (let step = 0; step < 3; step++) await pressKeys(page, 'Shift+ArrowRight')
  await pressKeys(page, 'Control+KeyV')
  // Counted from the beginning of its own piece. Counted from that of the uncut clip, it would be
  // 1 s or more.
  await page.waitForSelector('[data-clip-id] button[aria-label*="@ 0.5"]')
})

test('the list of easing curves stays while it asks, and shows what is left', async () => {
  const { page } = app
  await page.click('button[title="Ease Presets"]')
  await page.click('[aria-label="Ease Presets"] [title^="Snap"]')
  await page.click('button[title="Ease Presets"]')
  await page.click('button[title="Aktuelle Kurve als Preset speichern"]')
  await page.keyboard.type('Sanft')
  await page.click(button('OK'))
  await page.hover('[aria-label="Ease Presets"] [title^="Sanft"]')
  await page.click('[title="„Sanft“ löschen"]')
  await page.click(button('Löschen'))
  await page.waitForSelector('[title^="Sanft"]', { hidden: true })
  // Naming a curve and confirming its deletion both open a question over the list, and neither may
  // close it.
  await page.waitForSelector('[aria-label="Ease Presets"]')
})
