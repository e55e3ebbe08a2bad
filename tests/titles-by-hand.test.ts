/*
 * Writes titles on the preview picture, changes them in the inspector and reads back what the
 * picture shows. The tests form a chain over one project: the first leaves a title with four
 * words, the second gives it an outline, an animation and an expression, the third expects these
 * after a restart, and the later ones go on with the same title. shownTitle reads the picture, and
 * says repeats it until the words fit.
 */
import type { Page } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import type { currentProject as openProject } from '@/making/world/projects'
import { type RunningApp, startApp } from './app'
import { foldersIn, prepareChain, pressKeys, saveProject, testFolder } from './helpers'

/**
 * Exists in the page and not in this process, so only functions handed to page.evaluate can use
 * it.
 */
declare const currentProject: typeof openProject

const folder = testFolder('titles')
const folders = foldersIn(folder)
let app: RunningApp
let page: Page

/**
 * Runs again after the restart, where both app and page have to be replaced; helpers such as press
 * read the variable at each call.
 */
const open = async () => {
  app = await startApp({ devPage: 'generation', ...folders })
  page = app.page
  await page.waitForSelector('text/Noch keine Medien')
}
prepareChain(open)

const press = (label: string) => page.locator(`[aria-label="${label}"]`).click()
/**
 * Compares the whole name, so a tab whose name merely contains it isn't pressed.
 */
const tab = (name: string) =>
  page.locator(`::-p-xpath(//aside//*[@role="tab"][normalize-space(.)="${name}"])`).click()
const typeNumber = async (label: string, value: string) => {
  await press(label)
  await page.keyboard.type(value)
  await page.keyboard.press('Enter')
}
const titles = () => page.$$('[data-track-type=text] [data-clip-id]')

/** Presses the picture at a place in percent. */
async function pressPicture(x: number, y: number, clicks = 1) {
  const picture = await page.waitForSelector('[data-preview-container]')
  const box = (await picture!.boundingBox())!
  await page.mouse.click(box.x + (box.width * x) / 100, box.y + (box.height * y) / 100, { count: clicks })
}

/** Goes to a frame by keyboard. */
async function goTo(frame: number) {
  // With a field focused, Home and the arrows would move its cursor instead of the playhead.
  await page.evaluate(() => (document.activeElement as HTMLElement | null)?.blur())
  await page.keyboard.press('Home')
  // Each press is one frame from the start, so this serves only frames within the first second;
  // frame 8 must show 00:00:00:08.
  for (let i = 0; i < frame; i++) await page.keyboard.press('ArrowRight')
  const shown = `00:00:00:${String(frame).padStart(2, '0')}`
  await vi.waitFor(async () =>
    expect(await page.$eval('[data-testid=monitor-timecode]', (code) => code.textContent)).toBe(shown),
  )
}

/** What the picture says, and where it begins in canvas pixels. */
const shownTitle = () =>
  page.$eval('[data-text-content]', (title) => {
    const canvas = title.closest<HTMLElement>('[data-preview-container]')!
    const box = canvas.getBoundingClientRect()
    const fill = title.querySelector('span.grid > span:last-child')!
    const pieces = [...fill.querySelectorAll('span')]
    // Words that haven't come yet are in the page with an opacity of 0; without this filter the
    // title would look complete from the first frame.
    const seen = pieces.filter((piece) => getComputedStyle(piece).opacity !== '0')
    // The picture is scaled down on the screen. If a canvas of 1920 is shown 480 wide, 10 pixels
    // on the screen count as 40.
    return {
      text: (pieces.length ? seen.map((piece) => piece.textContent).join('') : fill.textContent!).trim(),
      left: ((title.getBoundingClientRect().left - box.left) * canvas.offsetWidth) / box.width,
    }
  })

/** The picture may follow the clock a moment later. */
const says = (text: string) => vi.waitFor(async () => expect((await shownTitle()).text).toBe(text))

test('a press on the picture sets a title there, a second one opens it again', async () => {
  // Takes the text tool; the same key at the end puts it away.
  await page.keyboard.press('t')
  await pressPicture(40, 35)
  await page.waitForSelector('[aria-label="Text auf dem Bild"]')
  await page.keyboard.type('eins zwei')
  // Who saves meanwhile goes on writing.
  await pressKeys(page, 'Control+KeyS')
  await page.keyboard.type(' drei vier')
  await page.keyboard.press('Enter')
  await page.waitForSelector('[aria-label="Text auf dem Bild"]', { hidden: true })
  await says('eins zwei drei vier')

  // A little to the right of the first press, so it meets the title and opens it instead of
  // setting a new one.
  await pressPicture(42, 35)
  await page.waitForSelector('[aria-label="Text auf dem Bild"]')
  await page.keyboard.type('verworfen')
  await page.keyboard.press('Escape')
  await says('eins zwei drei vier')
  // Giving up the words must neither remove the title nor leave a second one.
  expect(await titles()).toHaveLength(1)

  // Where somebody else chooses another format meanwhile, the field goes with the title.
  await pressPicture(42, 35)
  const [field, title] = ['[aria-label="Text auf dem Bild"]', '[data-text-content]']
  const leftOf = (selector: string) => page.$eval(selector, (one) => one.getBoundingClientRect().left)
  await page.waitForSelector(field)
  const before = await leftOf(title)
  for (const [width, height] of [
    [1080, 1920],
    [1920, 1080],
  ]) {
    const payload = { width, height }
    await page.evaluate(
      (payload) =>
        currentProject.get()!.apply([{ type: 'SET_CANVAS_SETTINGS', payload }], { label: 'Bildformat' }),
      payload,
    )
    await vi.waitFor(async () => {
      // In the upright format the title has to move; back in 1920 by 1080 it must stand where it
      // was, within a pixel.
      expect(Math.abs((await leftOf(title)) - before) < 1).toBe(width === 1920)
      // The field must follow the title in both formats, or the words would be typed beside it.
      expect(Math.abs((await leftOf(field)) - (await leftOf(title)))).toBeLessThan(5)
    })
  }
  await page.keyboard.press('Escape')

  // Cut in two meanwhile, both have the new words.
  await page.keyboard.press('ArrowRight')
  await pressPicture(42, 35)
  await page.waitForSelector('[aria-label="Text auf dem Bild"]')
  await page.keyboard.type('fünf')
  // A click by script moves no focus, so the field stays open while the clip is cut under it.
  await page.$eval('button[title^="Split Clip"]', (button) => (button as HTMLElement).click())
  await vi.waitFor(async () => expect(await titles()).toHaveLength(2))
  await page.keyboard.press('Enter')
  // The playhead is in the second part here; Home then shows the first.
  await says('fünf')
  await page.keyboard.press('Home')
  await says('fünf')
  // One undo for the words and one for the cut.
  for (const _ of [1, 2]) await pressKeys(page, 'Control+KeyZ')
  await says('eins zwei drei vier')
  expect(await titles()).toHaveLength(1)

  // At the same time as the first one, so it needs a track of its own.
  await pressPicture(50, 80)
  await page.waitForSelector('[aria-label="Text auf dem Bild"]')
  // The title exists as soon as the picture is pressed, before a word is written.
  expect(await titles()).toHaveLength(2)
  expect(await page.$$('[data-preview-container] [data-text-content]')).toHaveLength(2)
  // Given up, it takes its track along.
  await page.keyboard.press('Escape')
  await vi.waitFor(async () => expect(await titles()).toHaveLength(1))
  expect(await page.$$('[data-track-type=text]')).toHaveLength(1)
  // So does one that nobody wrote into when the picture is pressed elsewhere.
  await pressPicture(50, 80)
  await page.waitForSelector('[aria-label="Text auf dem Bild"]')
  // This press only closes the empty title; it must not set another one at the new place.
  await pressPicture(80, 80)
  await vi.waitFor(async () => expect(await titles()).toHaveLength(1))
  await page.keyboard.press('t')
})

test('the inspector writes it word by word, draws its outline and moves it by code', async () => {
  await (await titles())[0]!.click()
  await tab('Stil')
  // Meant for letters, it takes no clip.
  await page.keyboard.press('Backspace')
  await typeNumber('Konturbreite: Wert', '10')
  await tab('Animation')
  await page.locator('aside button[title="Schreibmaschine"]').click()
  await typeNumber('Ein: Dauer', '1')

  const words = ['eins', 'eins zwei', 'eins zwei drei', 'eins zwei drei vier']
  // Four words in one second of 30 frames come 7.5 frames apart, at 0, 7.5, 15 and 22.5. The first
  // full frames that show them are 0, 8, 15 and 23.
  for (const [index, frame] of [0, 8, 15, 23].entries()) {
    await goTo(frame)
    await says(words[index]!)
  }

  await tab('Inhalt')
  await goTo(15)
  // Measured at frame 15, before the expression, to compare how far it moves the title.
  const { left } = await shownTitle()
  await press('Expression: Position X')
  await page.waitForSelector('textarea[aria-label="Expression"]')
  await page.keyboard.type('return Math.sin() * 20;')
  // Seven presses put the cursor between the brackets, where the name is inserted.
  for (const _ of ') * 20;') await page.keyboard.press('ArrowLeft')
  await page.locator('[title="Namen zum Einfügen"]').click()
  await page.locator('::-p-xpath(//button[.="time"])').click()
  // Goes on right after the inserted name, so the cursor must be back in the text. The result is
  // Math.sin(time * 2) * 20.
  await page.keyboard.type(' * 2')
  // A press beside the dialog takes nothing from who writes.
  await page.mouse.click(5, 5)
  // Who looks at a ready-made one has the own text back.
  for (const name of ['Bounce', 'Benutzerdefiniert']) {
    await page.locator('[role=dialog] [title=Preset]').click()
    await page.locator(`[role^=menuitem]::-p-text(${name})`).click()
  }
  await page.locator('::-p-xpath(//button[.="Anwenden"])').click()
  // Frame 15 is 0.5 seconds, so the title moves by sin(1) * 20 = 16.83 canvas pixels.
  await vi.waitFor(async () => expect((await shownTitle()).left - left).toBeCloseTo(16.83, 1))
})

test('after a restart the title is as it was', async () => {
  // Stopping before this note appears could lose the last changes.
  await page.waitForSelector('[role=status][title^="Gespeichert um"]')
  await app.stop()
  await open()
  await vi.waitFor(async () => expect(await titles()).toHaveLength(1))
  await (await titles())[0]!.click()
  await goTo(0)
  // A single word at frame 0 shows that the animation was kept, too.
  await says('eins')
  await tab('Stil')
  expect(await page.$eval('[aria-label="Konturbreite: Wert"]', (field) => field.textContent)).toBe('10 px')
  await tab('Animation')
  expect(await page.$eval('[aria-label="Ein: Dauer"]', (field) => field.textContent)).toBe('1s')
})

test('words that are typed anew come when those before did', async () => {
  await press('Wörter nacheinander')
  await press('Zeiten')
  await pressKeys(page, 'Control+KeyA')
  // Whoever saves goes on writing.
  await page.keyboard.type('0 0.5 ')
  await pressKeys(page, 'Control+KeyS')
  await page.keyboard.type('2 3')
  await tab('Inhalt')
  await press('Text')
  await pressKeys(page, 'Control+KeyA')
  // Still four words, so each of the four times keeps its word.
  await page.keyboard.type('eins zwei drei fünf')
  await tab('Animation')
  const times = () => page.$eval('[aria-label=Zeiten]', (field) => (field as HTMLInputElement).value)
  expect(await times()).toBe('0.00 0.50 2.00 3.00')

  // Switched off for a moment, they are still known to who has looked elsewhere.
  await press('Wörter nacheinander')
  // Leaving the tab and coming back shows that the times aren't kept by the open panel alone.
  await tab('Inhalt')
  await tab('Animation')
  await press('Wörter nacheinander')
  expect(await times()).toBe('0.00 0.50 2.00 3.00')
})

test('a look that is kept is seen, whatever was searched for before', async () => {
  await tab('Stil')
  // The new name doesn't contain this search, so the kept look appears only if the search no
  // longer hides it.
  await page.type('input[placeholder="Stil suchen…"]', 'neon')
  await page.locator('[title="Aussehen dieses Textes als Stil behalten"]').click()
  await page.waitForSelector('[role=dialog] input')
  await page.keyboard.type('Konzert')
  await page.keyboard.press('Enter')
  await page.waitForSelector('aside ::-p-text(Konzert)')
})

test('Escape gives up a drag in the colours, and each chosen title keeps its own', async () => {
  await pressKeys(page, 'Control+KeyD')
  await vi.waitFor(async () => expect(await titles()).toHaveLength(2))
  await tab('Stil')
  await press('Schriftfarbe: Farbwert')
  await pressKeys(page, 'Control+KeyA')
  // Only the copy is chosen now, so the two titles differ in colour from here on.
  await page.keyboard.type('#ff0000')
  await page.keyboard.press('Enter')
  // The field is closed by now, so this chooses both titles instead of letters.
  await pressKeys(page, 'Control+KeyA')
  await press('Schriftfarbe')
  const colours = await page.waitForSelector('[aria-label="Farbe wählen"] > div')
  const { x, y } = (await colours!.boundingBox())!
  await page.mouse.move(x + 20, y + 20)
  await page.mouse.down()
  await page.mouse.move(x + 90, y + 60, { steps: 4 })
  // Pressed while the button is still down; the drag has already passed over other colours, and
  // each title must get its own back.
  await page.keyboard.press('Escape')
  await page.mouse.up()
  const { tracks } = await saveProject(page, folder)
  const kept = tracks.flatMap(({ clips }) => clips.map(({ props }) => props?.color))
  // Sorted, because the order of the two tracks doesn't matter.
  expect(kept.toSorted()).toEqual(['#ff0000', '#ffffff'])
})
