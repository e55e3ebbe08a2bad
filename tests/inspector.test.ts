/*
 * Works the inspector beside the timeline as a user would, and checks what it does to clips,
 * preview, undo and saved presets. All tests share one window and one project, which starts with
 * the same 4 s film twice on the video track. They run on what earlier ones left, so most take
 * back their changes with undo, and a cross-fade that one test adds is counted by a later one. One
 * test restarts the app, which replaces `app` and `page`; the helpers read these at each call and
 * so go on working.
 */
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import { type RunningApp, startApp } from './app'
import { foldersIn, importFilm, makeFilm, prepareTests, pressKeys, testFolder } from './helpers'

const folder = testFolder('inspector')
const folders = foldersIn(folder)
let app: RunningApp
let page: Page

/**
 * Also used for the restart: the folders are the same, so the second start finds the project of
 * the first.
 */
const open = async () => {
  app = await startApp({ devPage: 'editor-window', ...folders })
  page = app.page
}
const press = (text: string) => page.click(`aside ::-p-text(${text})`)
const choosePreset = async (name: string) => {
  await press('Preset wählen…')
  await page.click(`[role^=menuitem]::-p-text(${name})`)
}
const undo = () => pressKeys(page, 'Control+KeyZ')
/**
 * Counts from 0 and waits until that many clips are there. They are looked up again for the click,
 * as the timeline may have drawn them anew.
 */
const selectClip = async (index: number) => {
  const clips = () => page.$$('[data-track-type=video] [data-clip-id]')
  await vi.waitFor(async () => expect((await clips()).length).toBeGreaterThan(index))
  await (await clips())[index]!.click()
}
const opacity = () =>
  page.$eval('input[aria-label="Deckkraft"]', (input) => (input as HTMLInputElement).value)
/**
 * A parent's opacity doesn't show in the computed style of the video, so all of them up to the
 * root are multiplied: 1 × 0.5 × 1 gives 0.5.
 */
const shownOpacity = () =>
  page.$eval('[data-preview-container] video', (video) => {
    let opacity = 1
    for (let part: Element | null = video; part; part = part.parentElement)
      opacity *= Number(getComputedStyle(part).opacity)
    return opacity
  })
const effectNames = () => page.$$eval('aside article', (cards) => cards.map((card) => card.ariaLabel))

prepareTests(async () => {
  const clip = join(folder, 'Strand.mp4')
  makeFilm(clip, 4)
  await open()
  await page.waitForSelector('text/Noch keine Medien')
  // A stack of an earlier project.
  await page.evaluate(() => {
    const tint = {
      instanceId: 'a',
      effectId: 'hslSecondary',
      name: 'HSL',
      enabled: true,
      params: {},
      keyframes: {},
    }
    localStorage.setItem(
      'zq_effect_presets',
      JSON.stringify([{ id: 'p', name: 'Weich', effectInstances: [tint] }]),
    )
  })
  // The preset was written behind the window's back, so the page has to start again to read it.
  await page.reload()
  const card = await importFilm(app, clip)
  // Each click on the card puts the film on the timeline once more. The counter is awaited in
  // between, so that the second click meets a finished first one.
  await card.click()
  await page.waitForSelector('text/×1')
  await card.click()
  await page.waitForSelector('text/×2')
})

test('a drag with auto-keyframe halves the picture and is one step back', async () => {
  await selectClip(0)
  await page.click('button[title^="Auto-Keyframe"]')
  const slider = await page.waitForSelector('input[aria-label="Deckkraft"]')
  const { x, y, width } = (await slider!.boundingBox())!
  // At 100 the handle stands at the right end, so it is gripped 6 pixels before the edge. Half the
  // width is then an opacity of about 50.
  await page.mouse.move(x + width - 6, y + 8)
  await page.mouse.down()
  await page.mouse.move(x + width / 2, y + 8, { steps: 12 })
  await page.mouse.up()
  await vi.waitFor(async () => expect(await shownOpacity()).toBeCloseTo(0.5, 1))
  await page.waitForSelector('[title^="Keyframe bei"]')
  await new Promise((settled) => setTimeout(settled, 200))
  await undo()
  // The drag passed through up to 12 values. Were each a step of its own, one undo would stop just
  // short of 50 and not at 100.
  await vi.waitFor(async () => expect(await opacity()).toBe('100'))
  expect(await page.$('aside [title^="Keyframe bei"]')).toBeNull()
  // The picture follows a moment later.
  await vi.waitFor(async () => expect(await shownOpacity()).toBe(1))
})

test('a saved effect stack is there after a restart, for other clips', async () => {
  await selectClip(0)
  await press('Effekte')
  await choosePreset('Weich')
  await page.click('button[title="Preset auf diesen Clip anwenden"]')
  await vi.waitFor(async () => expect(await effectNames()).toEqual(['HSL']))
  // The second one can be told from the first.
  for (const called of ['"Mein Look"', '"Mein Look (2)"']) {
    // Both times the same name is typed. The quotes in the expected text belong to the stored
    // JSON, so the second round can't be satisfied by the first preset.
    await press('Preset speichern')
    await page.waitForSelector('[role=dialog] input')
    await page.keyboard.type('Mein Look')
    await page.keyboard.press('Enter')
    await page.waitForFunction(
      (name) => localStorage.getItem('zq_effect_presets')!.includes(name),
      {},
      called,
    )
  }
  // Nobody saves: the window does so by itself.
  await page.waitForSelector('[role=status][title^="Gespeichert um"]')

  await app.stop()
  await open()
  // Both clips are back, so the project itself came through the restart.
  await page.waitForSelector('text/×2')
  await selectClip(1)
  await press('Effekte')
  // The other clip has no effects yet, so what it shows below can only come from the preset.
  expect(await effectNames()).toEqual([])
  await choosePreset('Mein Look')
  await page.click('button[title="Preset auf diesen Clip anwenden"]')
  await vi.waitFor(async () => expect(await effectNames()).toEqual(['HSL']))
})

test('the keys for speed and gain open their places', async () => {
  await selectClip(0)
  const category = () =>
    page.$eval('[role=tablist][aria-label=Kategorie] [aria-selected=true]', (tab) => tab.textContent)
  await page.keyboard.press('KeyG')
  await page.waitForSelector('[role=dialog] ::-p-text(Audio Gain)')
  await page.keyboard.press('Escape')
  // The dialog has to be gone before the next key, which is meant for the window.
  await page.waitForSelector('[role=dialog]', { hidden: true })
  // Another panel is opened first, so the key has to bring back the inspector as well as the right
  // category.
  await page.locator('aside [role=tab][title=Verlauf]').click()
  await pressKeys(page, 'Control+KeyR')
  await vi.waitFor(async () => expect(await category()).toBe('Geschwindigkeit'))
  await press('Animation')
  // Leaves the inspector and returns to it: the category chosen last must still be open.
  for (const panel of ['Verlauf', 'Eigenschaften'])
    await page.locator(`aside [role=tab][title=${panel}]`).click()
  await vi.waitFor(async () => expect(await category()).toBe('Animation'))
})

/**
 * On the timeline a clip's width stands for how long it runs, so these whole pixels are used to
 * compare durations.
 */
const clipWidths = () =>
  page.$$eval('[data-track-type=video] [data-clip-id]', (clips) =>
    clips.map((clip) => Math.round(clip.getBoundingClientRect().width)),
  )

test('a playhead that is dragged onto a cut opens no transitions', async () => {
  const middleOf = (selector: string) =>
    page.$eval(selector, (part) => {
      const { x, y, width, height } = part.getBoundingClientRect()
      return { x: x + width / 2, y: y + height / 2 }
    })
  await page.keyboard.press('Home')
  for (let frame = 0; frame < 15; frame++) await page.keyboard.press('ArrowRight')
  const mark = await middleOf('button[aria-label="Übergang hinzufügen"]')
  const line = await middleOf('.timeline-playhead')
  // The mark has to be well away from the playhead, or the press below would land on the mark
  // instead of gripping the line.
  expect(mark.x - line.x).toBeGreaterThan(25)
  // Grips the line at the height of the mark, so the drag ends exactly on it.
  await page.mouse.move(line.x, mark.y)
  await page.mouse.down()
  await page.mouse.move(mark.x, mark.y, { steps: 5 })
  await page.mouse.up()
  // With -1 digits the two may lie up to 5 pixels apart.
  await vi.waitFor(async () => expect((await middleOf('.timeline-playhead')).x).toBeCloseTo(mark.x, -1))
  expect(await page.$('aside button[title="Kreuzblende"]')).toBeNull()
})

test('the mark on a cut leads to its transitions, and the picture mixes there', async () => {
  // The playhead stands on the cut, and lies over its mark.
  await page.keyboard.press('Home')
  await page.keyboard.press('ArrowDown')
  await page.click('button[aria-label="Übergang hinzufügen"]')
  await page.click('aside button[title="Kreuzblende"]', { count: 2 })
  await page.waitForSelector('button[aria-label="Übergang Kreuzblende bearbeiten"]')
  await page.keyboard.press('Home')
  await page.keyboard.press('ArrowDown')
  // It lies half before the cut and half behind it, with 0.3 s each.
  for (let frame = 0; frame < 4; frame++) await page.keyboard.press('ArrowRight')
  // While it runs both clips are seen, together as one whole picture.
  await vi.waitFor(async () => {
    // Layers that are hidden or fully transparent are left out, so two entries mean that both
    // clips are really drawn.
    const shown = await page.$$eval('[data-preview-container] [data-clip-id]', (layers) =>
      layers
        .filter((layer) => layer.checkVisibility({ visibilityProperty: true, opacityProperty: true }))
        .map((layer) => {
          let opacity = 1
          for (let part: Element | null = layer; part; part = part.parentElement)
            opacity *= Number(getComputedStyle(part).opacity)
          return opacity
        }),
    )
    expect(shown).toHaveLength(2)
    expect(Math.min(...shown)).toBeGreaterThan(0.1)
    // For example 0.3 and 0.7. A lower sum would let the background through.
    expect(shown[0]! + shown[1]!).toBeCloseTo(1, 1)
  })
})

test('whoever chooses another clip means the cut of that, not the one whose mark was clicked', async () => {
  const marked = () => page.$$('button[aria-label="Übergang Kreuzblende bearbeiten"]')
  await page.keyboard.press('End')
  // Goes back from the end into the last clip and cuts it there, which gives a third clip and a
  // second cut.
  for (let frame = 0; frame < 45; frame++) await page.keyboard.press('ArrowLeft')
  await pressKeys(page, 'Control+KeyK')
  // Opens the first cut's transition. The clip chosen next lies behind the second cut, so the new
  // transition must go there; on the first cut it would leave the number of marks at one.
  await (await marked())[0]!.click()
  await selectClip(2)
  await page.click('aside button[title="Kreuzblende"]')
  await vi.waitFor(async () => expect(await marked()).toHaveLength(2))
  // One undo takes back the transition, the other the cut. The transition of the test before
  // stays.
  await undo()
  await undo()
  await vi.waitFor(async () => expect(await clipWidths()).toHaveLength(2))
  expect(await marked()).toHaveLength(1)
})

test('a clip at double speed is half as long, and back in one step', async () => {
  const [first, second] = await clipWidths()
  await selectClip(0)
  await press('Geschwindigkeit')
  await page.click('aside button[aria-label="Geschwindigkeits-Vorlage"]')
  await page.locator('[role^=menuitem]::-p-text(2x)').click()
  // Only the first clip shrinks, say from 240 to 120 pixels, while the second keeps its width.
  await vi.waitFor(async () => expect(await clipWidths()).toEqual([first! / 2, second]))
  await undo()
  await vi.waitFor(async () => expect(await clipWidths()).toEqual([first, second]))
})

test('a point that is pressed into the curve of speeds tells its own alone', async () => {
  await selectClip(0)
  await press('Geschwindigkeit')
  const graph = (await page.waitForSelector('[aria-label=Geschwindigkeitskurve]'))!
  await graph.scrollIntoView()
  await graph.hover()
  // The press adds a third point to the curve, and the button stays down while the labels are
  // read.
  await page.mouse.down()
  await page.waitForSelector('[aria-label="Kontrollpunkt 3"]')
  const told = await graph.$$eval('text', (all) => all.map((one) => one.textContent))
  // Only the label of a point ends in a speed and a time, with two spaces between them. Exactly
  // one may be shown.
  expect(told.filter((text) => /x {2}[\d.]+s$/.test(text))).toHaveLength(1)
  await page.mouse.up()
  await undo()
})

test('numbers that are typed one after another are a step each', async () => {
  await selectClip(0)
  await press('Audio')
  for (const name of ['Einblenden', 'Ausblenden']) {
    await page.click(`aside [aria-label="${name}: Wert"]`)
    await page.keyboard.type('1')
    // The pause parts the two entries. No Enter is pressed between them, so the first number has
    // to be taken without it.
    await new Promise((settled) => setTimeout(settled, 700))
  }
  await page.keyboard.press('Enter')
  await undo()
  // Both fade fields end in "blenden: Wert", so this gives fade-in and fade-out in the order of
  // the page.
  const shown = () =>
    page.$$eval('aside [aria-label$="blenden: Wert"]', (all) => all.map((one) => one.textContent))
  // The first undo takes back the fade-out alone; the second one below then clears the fade-in.
  await vi.waitFor(async () => expect(await shown()).toEqual(['1 s', '0 s']))
  await undo()
})

test('a picture moves with a sound no further than by hand', async () => {
  await selectClip(0)
  await page.click('aside [role=tab]::-p-text(Video)')
  await page.click('aside [aria-label="Maximalwert"]')
  await page.keyboard.type('9999')
  await page.keyboard.press('Enter')
  // The typed 9999 is cut down to the highest value allowed, 500.
  await page.waitForSelector('aside [aria-label="Maximalwert"]::-p-text(500)')
})

test('the smoothness of a steadied clip is shown as it is, also after an undo', async () => {
  const smoothness = 'aside [aria-label="Glättung: Wert"]'
  const type = async (value: string) => {
    await page.click(smoothness)
    await page.keyboard.type(value)
    await page.keyboard.press('Enter')
  }
  await selectClip(0)
  await page.click('aside [role=tab]::-p-text(Video)')
  await press('Qualität')
  // Set before the analysis runs, so nothing has been applied to the clip yet that could hold the
  // 30.
  await type('30')
  await page.locator('aside ::-p-text(Video analysieren)').click()
  // What was chosen is still so for whoever does something else meanwhile.
  await selectClip(1)
  await selectClip(0)
  await page.waitForSelector('aside ::-p-text(Verwackelung erkannt)')
  await page.waitForSelector(`${smoothness}::-p-text(30)`)
  // Applied one after the other, so each is a step, and the undo below leads from 80 back to 20.
  for (const value of ['20', '80']) {
    await type(value)
    await page.click('aside button::-p-text(Anwenden)')
  }
  await undo()
  await page.waitForSelector(`${smoothness}::-p-text(20)`)
  await page.click('aside button::-p-text(Entfernen)')
  // Taking the steadying away must not put the field back to another number: the 20 stays.
  await page.waitForSelector(`${smoothness}::-p-text(20)`)
})

test('a section that is opened for one clip is open for the next', async () => {
  await selectClip(0)
  await press('Audio')
  await press('Optimierung')
  await press('Equalizer')
  await selectClip(1)
  // Leaves the area and comes back to it for the other clip. Equalizer isn't pressed again, so its
  // sliders show only if the section stayed open.
  await press('Einfach')
  await press('Optimierung')
  await page.waitForSelector('aside [aria-label="60 Hz: Wert"]')
})

test('a number that is tried for two clips and given up leaves each what it had', async () => {
  const fade = 'aside [aria-label="Einblenden: Wert"]'
  const shown = () => page.$eval(fade, (field) => field.textContent)
  await selectClip(0)
  // The first clip gets 1 s and the second keeps 0 s, so that a value written to both would be
  // noticed.
  await press('Audio')
  await page.click(fade)
  await page.keyboard.type('1')
  await page.keyboard.press('Enter')
  // With Control held, the click adds the second clip to the selection instead of replacing the
  // first.
  await page.keyboard.down('Control')
  await selectClip(1)
  await page.keyboard.up('Control')
  await page.waitForSelector('aside ::-p-text(Gilt für alle 2)')
  await page.click(fade)
  // Changes the number while the field is still open, and Escape then gives it up for both clips.
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Escape')
  const each = []
  for (const index of [0, 1]) {
    await selectClip(index)
    // Waits until the selection is down to one clip, or the field would still speak for both.
    await vi.waitFor(async () => expect(await page.$('aside ::-p-text(Gilt für alle 2)')).toBeNull())
    each.push(await shown())
  }
  expect(each).toEqual(['1 s', '0 s'])
  await undo()
})

test('what counts for the whole project can be changed beside a locked clip', async () => {
  const light = 'aside [aria-label="Effekte in linearem Licht"]'
  await selectClip(0)
  await page.click('aside [role=tab]::-p-text(Video)')
  await press('Styles')
  await page.click('[aria-label="Lock: Main Track"]')
  // Inside an inert part nothing can be clicked. The lock has to cover the clip's own sliders, but
  // not the switch for the whole project.
  await page.waitForSelector('aside [inert] input[aria-label=Belichtung]')
  await page.click(light)
  await page.waitForSelector(`${light}[aria-checked=true]`)
  // Undone while the track is still locked; only then is it opened again for the tests that
  // follow.
  await undo()
  await page.click('[aria-label="Unlock: Main Track"]')
  await page.waitForSelector('aside [inert]', { hidden: true })
})

test('a search that finds nothing says so, and does not hide other places', async () => {
  await selectClip(0)
  const find = async (text: string) => {
    // Three clicks select the earlier words, so each search starts afresh.
    await page.locator('aside input[placeholder^="Suchen"]').click({ count: 3 })
    await page.keyboard.type(text)
  }
  await find('quatschwort')
  await page.waitForSelector('aside ::-p-text(Nichts gefunden)', { visible: true })
  await find('hintergrund')
  // The word that was searched isn't in this label, so sections are found by more than the name
  // they show.
  await page.waitForSelector('aside ::-p-text(Freie Ränder füllen)')
  // The field still holds the search, and choosing an area must show its sliders nevertheless.
  await page.locator('aside [aria-label=Bereich] ::-p-text(Einfach)').click()
  await page.waitForSelector('aside input[aria-label="Deckkraft"]')
})

test('one field finds the cards of a page, and leads to all others', async () => {
  await selectClip(0)
  await press('Animation')
  const find = async (text: string) => {
    await page.locator('aside input[placeholder^="Animation suchen"]').click({ count: 3 })
    await page.keyboard.type(text)
  }
  // There is a zoom among the speed effects too.
  await find('zoom')
  await page.waitForSelector('aside button[title="Aufpoppen"]', { hidden: true })
  // The first search stays on this page and only thins out its cards, although other places would
  // match as well.
  await page.waitForSelector('aside button[title="Heranzoomen"]')
  await find('zeitlupe')
  // Nothing here fits this word, so the search has to change to the category that does.
  await page.waitForSelector('aside [aria-selected=true] ::-p-text(Geschwindigkeit)')
})

test('every section is found by its name, wherever one is', async () => {
  await selectClip(0)
  // All of it runs inside the page, as there are dozens of names with several steps each.
  // Functions from outside can't be used in here.
  const { count, missing } = await page.evaluate(async () => {
    const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(`aside ${selector}`)]
    // Section titles are known by these classes alone. If they were styled differently, the list
    // would be empty.
    const titles = () => all('span.truncate.font-medium.text-xs').map(({ textContent }) => textContent!)
    // Asks every 20 ms for at most 3 s and then returns the last answer instead of throwing, so
    // one name that isn't found doesn't end the round.
    const until = async (isSo: () => boolean) => {
      const end = performance.now() + 3000
      while (!isSo() && performance.now() < end) await new Promise((next) => setTimeout(next, 20))
      return isSo()
    }
    const goTo = async (list: string, index: number) => {
      // Looked up at each call, as a change of category may draw the tabs anew. An index without a
      // tab gives undefined, and `goTo` then ends with false.
      const tab = () => all(`[aria-label=${list}] [role=tab]`)[index]
      tab()?.click()
      return until(() => tab()?.ariaSelected === 'true' && titles().length > 0)
    }
    const search = (text: string) => {
      // Without its first letter the word fits both "Suchen" and "suchen" in the placeholders.
      const field = all('input[placeholder*=uchen]')[0] as HTMLInputElement
      // Uses the setter of the prototype, past any that the page has put on the field itself. The
      // bubbling event then tells the page of the new text.
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, text)
      field.dispatchEvent(new Event('input', { bubbles: true }))
    }
    const names = new Set<string>()
    for (const category of all('[aria-label=Kategorie] [role=tab]').keys()) {
      await goTo('Kategorie', category)
      // The areas are counted only after the category was opened, because each category can have
      // its own.
      for (const tab of all('[aria-label=Bereich] [role=tab]').keys()) {
        await goTo('Bereich', tab)
        for (const title of titles()) names.add(title)
      }
    }
    const missing: string[] = []
    for (const name of names) {
      // Each search starts from the first category and area, so a name from elsewhere has to be
      // reached by the search.
      await goTo('Kategorie', 0)
      await goTo('Bereich', 0)
      search(name)
      // Some are also the name of a slider in another section.
      if (!(await until(() => all('*').some((part) => part.textContent === name)))) missing.push(name)
    }
    return { count: names.size, missing }
  })
  expect(missing).toEqual([])
  // With no names collected nothing could be missing either, so the number makes sure that the
  // round really took place.
  expect(count).toBeGreaterThan(40)
})
