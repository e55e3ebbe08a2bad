/*
 * Drives the timeline of one running editor with mouse, keyboard and drag events, and checks the
 * page or the project file that a save wrote. The tests share the page and must run in order: the
 * first drops three films, and those after it undo their changes so that the next finds the same
 * clips. From the zoom test on, Hafen and Wald lie on a track above Strand, and the tests for
 * trims and gaps go on from there. The last one replaces the whole timeline by 60 text clips.
 */
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type RunningApp, startApp } from './app'
import { click, foldersIn, makeFilm, pressKeys, reloadSaved, saveProject, testFolder } from './helpers'

const folder = testFolder('timeline')
const folders = foldersIn(folder)
/** Seconds. */
const FILMS = { Strand: 4, Hafen: 2, Wald: 3 }
let app: RunningApp
let page: Page

const filmPath = (name: string) => join(folder, `${name}.mp4`)
/** What the project's file holds after a save: each track's clips as name@start+length. */
const savedClips = async () => {
  // Each call saves the project first, so what is compared is the file's state and not just what
  // the page shows.
  const { tracks } = await saveProject(page, folder)
  // Two decimals hide rounding noise but still show a clip that lies 5 pixels off at a zoom of
  // 100, as 0.05 seconds.
  const time = (value: number) => Number(value.toFixed(2))
  // Empty tracks are dropped, so an index into the result counts only tracks that hold clips.
  // Strand.mp4 at 0 with 4 seconds becomes "Strand@0+4".
  return tracks
    .filter((track) => track.clips.length > 0)
    .map((track) =>
      track.clips
        .toSorted((a, b) => a.start - b.start)
        .map((clip) => `${clip.title?.split('.')[0]}@${time(clip.start)}+${time(clip.duration)}`)
        .join(' '),
    )
}
const clipBox = (name: string) =>
  page.$eval(`[data-clip-id][title^="${name}"]`, (element) => {
    // The sides of a DOMRect are getters of its prototype, so they are copied into a plain object
    // to reach the test.
    const { x, y, width, height } = element.getBoundingClientRect()
    return { x, y, width, height }
  })
/** Takes a clip at a part of its width and drags it in small steps. */
async function drag(name: string, dx: number, dy: number, at = 0.4) {
  const box = await clipBox(name)
  // With a clip 200 pixels wide, 0.4 takes it 80 pixels from its left, which moves it; 0.98 takes
  // it 4 pixels from its right end, which trims it.
  const from = { x: box.x + box.width * at, y: box.y + box.height * 0.25 }
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  // Sixty moves let the timeline react at places in between, as it would under a hand.
  await page.mouse.move(from.x + dx, from.y + dy, { steps: 60 })
  await page.mouse.up()
}

beforeAll(async () => {
  // The films must exist before the first test drops them, and they need sound for the tests of
  // gain, lock and crossfade.
  for (const [name, seconds] of Object.entries(FILMS)) makeFilm(filmPath(name), seconds, { hasSound: true })
  app = await startApp({ devPage: 'editor-window', ...folders })
  page = app.page
  await page.waitForSelector('[data-track-id]')
})
// app is still undefined here if the start failed.
afterAll(() => app?.stop())

test('films dropped from the desktop lie one after another, with the project keeping their files', async () => {
  const lanes = (await (await page.$('.timeline-lanes'))!.boundingBox())!
  const at = { x: lanes.x + 500, y: lanes.y + 60 }
  const data = { items: [], files: Object.keys(FILMS).map(filmPath), dragOperationsMask: 1 }
  // The DevTools protocol can put paths of files into a drag, which the page's mouse can't do.
  const client = await page.createCDPSession()
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await client.send('Input.dispatchDragEvent', { type, ...at, data })
  }
  await page.waitForSelector('[data-clip-id][title^="Wald"]')
  await page.locator('button::-p-text(Projekt beibehalten)').click()
  // Each film starts where the one before ends: 0, then 4, then 4 + 2 = 6.
  expect(await savedClips()).toEqual(['Strand@0+4 Hafen@4+2 Wald@6+3'])
})

test('a click on the sound of a clip shows what is set there, one on its picture the picture again', async () => {
  const shown = () =>
    page.$eval('aside [aria-label="Kategorie"] [aria-selected=true]', (tab) => tab.textContent)
  await page.locator('[data-clip-id][title^="Hafen"]').click()
  await vi.waitFor(async () => expect(await shown()).toBe('Video'))
  await page.locator('[title^="Hafen"][title$="(Click to select)"]').click()
  await vi.waitFor(async () => expect(await shown()).toBe('Audio'))
  await page.locator('[data-clip-id][title^="Hafen"]').click()
  await vi.waitFor(async () => expect(await shown()).toBe('Video'))
  // With all clips chosen, the menu on one of them takes the sound out of each.
  await pressKeys(page, 'Control+KeyA')
  await page.click('[title^="Hafen"][title$="(Click to select)"]', { button: 'right' })
  await click(page, '[role=menuitem] ::-p-text(Extract Audio)')

  // The line for its gain lies in the middle of a sound, where people open the menu of all that are chosen.
  await page.waitForSelector('[title^="Clip-Pegel"]')
  await pressKeys(page, 'Control+KeyA')
  await page.click('[title^="Clip-Pegel"]', { button: 'right' })
  await page.waitForSelector('[role=menuitem] ::-p-text(Sequence Layers)')
  await page.keyboard.press('Escape')
  const gains = () =>
    page.$$eval('[title^="Clip-Pegel"]', (lines) => lines.map((line) => line.getAttribute('title')))
  const line = (await (await page.$('[title^="Clip-Pegel"]'))!.boundingBox())!
  // Down by 8 pixels lowers the gain. The line was chosen together with the others, so all of them
  // have to follow.
  await page.mouse.move(line.x + 20, line.y + line.height / 2)
  await page.mouse.down()
  await page.mouse.move(line.x + 20, line.y + line.height / 2 + 8, { steps: 4 })
  await page.mouse.up()
  await vi.waitFor(async () => expect(await gains()).not.toContain('Clip-Pegel 100 %'))
  // One value in the set means that every sound got the same gain.
  expect(new Set(await gains()).size).toBe(1)
  // The words say what each undo takes back: first the gain, then the extraction. After both, no
  // line for the gain is left and the clips are as before.
  for (const _ of ['gain', 'sounds']) await pressKeys(page, 'Control+KeyZ')
  await page.waitForSelector('[title^="Clip-Pegel"]', { hidden: true })
})

test('a value that the locked sound of a picture refuses is not shown as if it had it', async () => {
  await page.click('[data-clip-id][title^="Hafen"]', { button: 'right' })
  await click(page, '[role=menuitem] ::-p-text(Extract Audio)')
  await page.waitForSelector('[title^="Clip-Pegel"]')
  await (await page.$$('[aria-label^="Lock: Audio"]')).at(-1)!.click()
  await page.click('[data-clip-id][title^="Hafen"]')
  await click(page, 'aside [role=tab]::-p-text(Audio)')
  const balance = (await page.waitForSelector('aside input[aria-label=Balance]'))!
  // A click 20 pixels from the left of the slider asks for a value far from its middle, which the
  // locked sound must refuse.
  await balance.click({ offset: { x: 20, y: 8 } })
  await page.waitForSelector('text/Gesperrte Clips und Spuren bleiben')
  // The slider has to return to 0, since a refused value would otherwise stay on show.
  await vi.waitFor(async () => expect(await balance.evaluate(({ value }) => value)).toBe('0'))
  // Two undos suffice only if the refused value left no step of its own: the first opens the lock,
  // the second puts the sound back.
  for (const _ of ['lock', 'sound']) await pressKeys(page, 'Control+KeyZ')
  await page.waitForSelector('[title^="Clip-Pegel"]', { hidden: true })
})

test('a crossfade between the sounds of two films is taken away where they are seen', async () => {
  await page.locator('[data-clip-id][title^="Hafen"]').click()
  await pressKeys(page, 'Control+Shift+KeyD')
  const region = await page.waitForSelector('[data-track-type=audio] [title*="Doppelklick entfernt"]')
  await region!.click({ count: 2 })
  await page.waitForSelector('[title*="Doppelklick entfernt"]', { hidden: true })
  const { tracks } = await saveProject(page, folder)
  // A clip without a fade yields an empty list, which flatMap drops, so one remaining fade on
  // either side of a clip would make the result non-empty.
  const fades = tracks.flatMap(({ clips }) =>
    clips.flatMap((clip) => clip.crossfadeIn ?? clip.crossfadeOut ?? []),
  )
  expect(fades).toEqual([])
})

test('the first keyframe of a film moves no track away under the pointer', async () => {
  const before = await clipBox('Strand')
  // No clip is pressed here; the keyframe goes to Hafen, which the test before has left chosen.
  await page.locator('aside button[title="Keyframe hinzufügen"]').click()
  await page.waitForSelector('[aria-label^="Hafen"][aria-label*=" — "]')
  // The whole box is compared, so a shift by one pixel fails.
  expect(await clipBox('Strand')).toEqual(before)
  await pressKeys(page, 'Control+KeyZ')
})

test('a clip dragged along the main track lies where it was held last, however many steps that took', async () => {
  // The shorter way ends between Strand and Hafen, the longer one before Strand. The main track
  // stays without gaps: with Wald at 0 for 3 seconds, Strand starts at 3 and Hafen at 3 + 4 = 7.
  for (const way of [-110, -260]) {
    await drag('Wald', way, 0)
    expect(await savedClips()).toEqual([
      way === -110 ? 'Strand@0+4 Wald@4+3 Hafen@7+2' : 'Wald@0+3 Strand@3+4 Hafen@7+2',
    ])
    // One undo has to take back the whole drag, not only the last of its 60 moves, or the next
    // round would start from another order.
    await pressKeys(page, 'Control+KeyZ')
  }
  expect(await savedClips()).toEqual(['Strand@0+4 Hafen@4+2 Wald@6+3'])
})

test('a clip catches at its neighbour, and one undo takes back one drag', async () => {
  // Collects where the zoom slider stands at each zoom; one entry means that it hasn't moved.
  const sliders = new Set<number>()
  // The first one shows a lecture of an hour.
  for (const zoom of ['0.3', '100']) {
    await page.locator('[title^="Zoom in px"]').click()
    await page.keyboard.type(zoom)
    await page.keyboard.press('Enter')
    // Waits until the new zoom is shown, because the slider is measured next and the drags below
    // count on 100.
    await page.waitForSelector(`button[title^="Zoom in px"]::-p-text(${zoom})`)
    sliders.add(await page.$eval('input[aria-label=Zoom]', (slider) => slider.getBoundingClientRect().x))
  }
  // It would slip away under the pointer.
  expect(sliders.size).toBe(1)
  // At a zoom of 100, 100 pixels are one second, so Hafen goes from 4 to 5 while 40 pixels upwards
  // lift it off the main track.
  await drag('Hafen', 100, -40)
  // Else it would go along with the film below it.
  await page.click('button[title="Sync Lock"][aria-pressed="true"]')
  await drag('Wald', 450, -68)
  const [upper, main] = await savedClips()
  expect(main).toBe('Strand@0+4')
  // Where Wald lands is left open here; only its track and its place after Hafen count.
  expect(upper).toMatch(/^Hafen@5\+2 Wald@/)

  const before = await clipBox('Wald')
  const hafen = await clipBox('Hafen')
  // Aims 5 pixels behind the end of Hafen. Without the catch, Wald would be saved at 7.05 seconds;
  // caught, it starts at 5 + 2 = 7.
  await drag('Wald', hafen.x + hafen.width + 5 - before.x, 0)
  expect((await savedClips())[0]).toBe('Hafen@5+2 Wald@7+3')
  await pressKeys(page, 'Control+KeyZ')
  // The box from before the drag must be back after a single undo.
  await vi.waitFor(async () => expect(await clipBox('Wald')).toEqual(before))
})

test('trims stop at the neighbour and at the source', async () => {
  // Takes the right end 60 pixels to the left, which shortens Hafen by about 0.6 seconds.
  await drag('Hafen', -60, 0, 0.98)
  // Wald goes to the left of Hafen, which clears the room behind it for the next drag.
  await drag('Wald', -900, 0)
  // 900 pixels would add nine seconds, but the film has only two, so the end stops at the length
  // of its source.
  await drag('Hafen', 900, 0, 0.98)
  // The space or the end of the text after the 2 rules out lengths such as 2.4.
  expect((await savedClips())[0]).toMatch(/Hafen@5\+2( |$)/)
})

test('a gap that was clicked closes by Delete, and switches under the pointer can be pressed', async () => {
  const hafen = await clipBox('Hafen')
  const before = await savedClips()
  // 30 pixels before Hafen lies the gap between the clips. Escape gives it up again, so the Delete
  // after it must change nothing.
  await page.mouse.click(hafen.x - 30, hafen.y + 10)
  await page.keyboard.press('Escape')
  await page.keyboard.press('Delete')
  expect(await savedClips()).toEqual(before)
  await page.mouse.click(hafen.x - 30, hafen.y + 10)
  await page.keyboard.press('Delete')
  // Hafen moves from 5 to the end of Wald at 3.
  expect((await savedClips())[0]).toBe('Wald@0+3 Hafen@3+2')
  // The undo also makes the box of Hafen measured above right again for the clicks below.
  await pressKeys(page, 'Control+KeyZ')

  // A quick click where a switch would come chooses the clip.
  await page.mouse.click(hafen.x + hafen.width - 18, hafen.y + 10)
  await page.waitForSelector('[data-clip-id][data-selected] ::-p-text(Hafen)')
  // The switches of a clip come when the pointer rests on it.
  await page.mouse.move(hafen.x + 50, hafen.y + 20)
  await page.locator('[data-clip-id] button[title^="Hide clip"]').click()
  await page.waitForSelector('[data-clip-id] button[title^="Show clip"]')
  // A right click on the switch still has to open the menu of the clip.
  await page.click('[data-clip-id] button[title^="Show clip"]', { button: 'right' })
  await page.waitForSelector('[role=menuitem] ::-p-text(Show Clip)')
  await page.keyboard.press('Escape')
  await pressKeys(page, 'Control+KeyZ')
})

test('playback stays between In and Out', async () => {
  // Turns the shown time into seconds at 30 frames each: 00:00:02:15 gives 0 * 60 + 2 + 15 / 30 =
  // 2.5. The hours are skipped.
  const seconds = async () => {
    const text = await page.$eval('button[title^="Timecode"]', (field) => field.textContent ?? '')
    const [, minutes, whole, frames] = text.split(':').map(Number)
    return minutes! * 60 + whole! + frames! / 30
  }
  const seek = async (time: string) => {
    // It takes a double click to open the field; a single one offers other units, as the next test
    // shows.
    await page.locator('button[title^="Timecode"]').click({ count: 2 })
    await page.waitForSelector('input[title^="Type timecode"]')
    await page.keyboard.type(time)
    await page.keyboard.press('Enter')
  }
  // Hides the imported click within this test.
  const click = (title: string) => page.locator(`button[title^="${title}"]`).click()
  await seek('1')
  await click('Set In Point')
  // A click on the bar of the range, which reaches from 1 to 7 seconds now, brings the playhead there as the ruler does.
  const range = (await (await page.waitForSelector('[title=Arbeitsbereich]'))!.boundingBox())!
  // A third of the way from 1 to 7 is 1 + 6 / 3 = 3, and that is where the Out point is set next.
  await page.mouse.click(range.x + range.width / 3, range.y + range.height / 2)
  await vi.waitFor(async () => expect(await seconds()).toBeCloseTo(3, 1))
  await click('Set Out Point')
  // The playhead starts behind the Out point, so a time below 3 after the shortcut shows that
  // playback went back into the range.
  await seek('4')
  await pressKeys(page, 'Control+Shift+Space')
  await vi.waitFor(async () => expect(await seconds()).toBeLessThan(3))
  // The button says Play again once playback has stopped by itself, and the playhead must then
  // stand at the Out point.
  await page.waitForSelector('button[title="Play (Leertaste)"]')
  expect(await seconds()).toBeCloseTo(3, 1)

  // Its end stays under the hand while the timeline is zoomed.
  const end = async () => (await (await page.$('[title=Arbeitsbereich] :last-child'))!.boundingBox())!
  const zoom = async (deltaY: number) => {
    await page.keyboard.down('Control')
    await page.mouse.wheel({ deltaY })
    await page.keyboard.up('Control')
  }
  const { x, y } = await end()
  await page.mouse.move(x + 3, y + 3)
  await page.mouse.down()
  await page.mouse.move(x - 17, y + 3, { steps: 3 })
  // Zooms in the middle of the drag, while the button is held, so the scale changes under the
  // pointer.
  await zoom(-300)
  await page.mouse.move(x + 63, y + 3, { steps: 3 })
  await page.mouse.up()
  // The end was taken 3 pixels from its left, so with the pointer at x + 63 it belongs at x + 60,
  // whatever the zoom. Five pixels are allowed for rounding.
  await vi.waitFor(async () => expect(Math.abs((await end()).x - x - 60)).toBeLessThan(5))
  await pressKeys(page, 'Control+KeyZ')
  // The opposite turn of the wheel brings the old zoom back.
  await zoom(300)
})

test('a time typed after one click on the time is one, not a row of shortcuts', async () => {
  await page.locator('button[title^="Timecode"]').click()
  await page.waitForSelector('button[title^="Audio Samples"]')
  await page.keyboard.type('2.5')
  await page.keyboard.press('Enter')
  // The click was no wish for another unit.
  const time = await page.waitForSelector('button[title^="Timecode"]')
  // Half a second is 15 frames, and the unit is still timecode.
  expect(await time!.evaluate((field) => field.textContent)).toBe('00:00:02:15')
})

test('tools that do not fit the window stand in the menu', async () => {
  await page.setViewport({ width: 900, height: 700 })
  await vi.waitFor(async () => {
    // The tools move while the window becomes narrower.
    if (!(await page.$('[role^="menuitem"]'))) await page.locator('button[title*="hidden)"]').click()
    // Fails early enough for another try, which presses the button only if no menu is open, as a
    // second press would close it.
    await page.waitForSelector('[role^="menuitem"]', { timeout: 5000 })
  })
  const entries = await page.$$eval('[role^="menuitem"]', (items) => items.map((item) => item.textContent))
  const buttons = await page.$$eval('[aria-label="Schnitt"] button', (found) => found.map((one) => one.title))
  // Each tool may stand in the bar or in the menu, as long as it is in one of them.
  for (const tool of ['Trim Left', 'Text Tool (T)', 'Slip (Y)', 'Snap', 'Marker setzen (M)']) {
    expect(
      [...entries, ...buttons].some((name) => name?.includes(tool)),
      tool,
    ).toBe(true)
  }
  await page.keyboard.press('Escape')
})

test('the wheel and the keys lead to each of many clips that were found, whatever tracks are listed', async () => {
  // Saves before the file is replaced, so that no open change is written over the new clips.
  await saveProject(page, folder)
  await page.evaluate(async () => {
    const clips = Array.from({ length: 60 }, (_, i) => ({
      id: `clip-${i}`,
      type: 'text',
      title: `Satz ${i}`,
      start: i,
      duration: 1,
      // Hidden until it is found.
      shy: i === 0,
    }))
    const tracks = [{ id: 't1', name: 'Text', type: 'text', clips }]
    const film = { tracks, editorExtensions: { shyMode: true } }
    // Writes the timeline under the id that the page keeps for its project; the reload below then
    // opens it.
    await desktopApi!.timelineAPI.save(localStorage.getItem('dev_editor_project')!, film as never)
  })
  await reloadSaved(page)
  await page.waitForSelector('[data-clip-id="clip-1"]')
  await click(page, 'button[aria-label="Videospuren"]')
  await pressKeys(page, 'Control+KeyF')
  await page.locator('[aria-label="Timeline durchsuchen"]').fill('akt')
  await click(page, '[title="Suche löschen"]')
  // Typed without a click into the field, so deleting the search must leave the cursor there.
  await page.keyboard.type('satz')
  const list = (await page.waitForSelector('[aria-label="Treffer"]'))!
  // The first hit is the current one already.
  const next = '[title="Nächstes (Enter)"]'
  await click(page, next)
  await page.waitForSelector('[data-clip-id="clip-1"][data-selected]')
  await list.hover()
  await page.mouse.wheel({ deltaY: 5000 })
  await vi.waitFor(async () => {
    // Presses the middle of the list, where clip-58 stands once the list has reached its end. The
    // wait repeats this while it still scrolls.
    await list.click()
    await page.waitForSelector('[data-clip-id="clip-58"][data-selected]', { timeout: 1000 })
  })
  // Still hidden, because nobody has gone to this hit so far.
  expect(await page.$('[data-clip-id="clip-0"]')).toBeNull()
  await page.focus('[aria-label="Timeline durchsuchen"]')
  // The keys lead past the last hit and round to the first, clip-0, which has to appear although
  // it is shy.
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter'] as const) await page.keyboard.press(key)
  await page.waitForSelector('[data-clip-id="clip-0"][data-selected]')
  // Whoever deletes what is found misses none.
  await click(page, next)
  await page.waitForSelector('[data-clip-id="clip-2"][data-selected]')
  await page.keyboard.press('Delete')
  await page.waitForSelector('[data-clip-id="clip-2"]', { hidden: true })
  await click(page, next)
  // clip-3 has moved up to the place of the deleted clip-2; one step further from there would have
  // skipped it.
  await page.waitForSelector('[data-clip-id="clip-3"][data-selected]')
  // Whoever pressed a hit closes the search with Escape, too, and keeps what was found.
  await click(page, '[aria-label="Treffer"] button')
  await page.keyboard.press('Escape')
  await page.waitForSelector('[aria-label="Treffer"]', { hidden: true })
  expect(await page.$('[data-clip-id][data-selected]')).not.toBeNull()
})
