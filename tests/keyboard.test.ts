/*
 * Sends key presses to a running editor and checks what each one acts on: a field being written
 * in, a clicked marker or folder, a chosen medium or the selected clip. One app, started with a
 * film, serves the whole file, so a later test meets the timeline, the selection and the focus
 * that earlier ones left. That is why some begin with Escape, and why clips that were deleted or
 * cut are brought back by undoing. Results are read from the page, or from the project once it is
 * saved.
 */
import { join } from 'node:path'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, expect, test } from 'vitest'
import type { RunningApp } from './app'
import { click, makeFilm, prepareTests, pressKeys, saveProject, startWithFilm, testFolder } from './helpers'

const folder = testFolder('keyboard')
let app: RunningApp
prepareTests(async () => {
  app = await startWithFilm(folder)
})
// If the start failed there is no app, and the optional call keeps that first error from being
// joined by another.
afterAll(() => app?.stop())

/**
 * A clip counts as "Clip" whatever its own label says. Other elements give their aria-label, or
 * their title where the label is missing or empty. Without a focus the body answers, with an empty
 * title.
 */
const nameOfFocus = (page: Page) =>
  page.evaluate(() => {
    const { ariaLabel, title, dataset } = document.activeElement as HTMLElement
    return dataset.clipId ? 'Clip' : ariaLabel || title
  })

/** What the Tab key stops at until it comes round. */
async function stops(page: Page): Promise<string[]> {
  const names: string[] = []
  // Marks of an earlier walk have to go first: with them the second walk of a test would end at an
  // old mark, and its short list would fit under the limit for no good reason.
  await page.$$eval('[data-seen]', (seen) => {
    for (const element of seen) delete (element as HTMLElement).dataset.seen
  })
  // Ends at the first element that already has a mark, which is not named again: stops A, B, C and
  // then A give three names. The walk begins wherever the focus is now.
  for (;;) {
    await page.keyboard.press('Tab')
    // The mark is on the element itself, since names can repeat: two clips are both called "Clip".
    const isNew = await page.evaluate(() => {
      const { dataset } = document.activeElement as HTMLElement
      const wasSeen = dataset.seen
      dataset.seen = 'yes'
      return !wasSeen
    })
    if (!isNew) return names
    names.push(await nameOfFocus(page))
  }
}

/**
 * Reads the page anew on each call, so it can be handed to expect.poll as it is.
 */
const clock = () => app.page.$eval('[data-testid=monitor-timecode]', (element) => element.textContent)

test('who presses Strg+S in a field saves what stands there, and goes on writing', async () => {
  const { page } = app
  await click(page, '.timeline-clip')
  await click(page, '[aria-label="Skalierung: Wert"]')
  await page.keyboard.type('150')
  // Saved while the field is still open, with no Enter before: the 150 must get into the file all
  // the same.
  const { tracks } = await saveProject(page, folder)
  expect(tracks.flatMap(({ clips }) => clips.map(({ props }) => props!.scale))).toContain(150)
  // This works only if the field kept the focus and its caret: Backspace makes 15 of 150, the 5
  // makes 155, and Enter takes it over.
  for (const key of ['Backspace', '5', 'Enter'] as const) await page.keyboard.press(key)
  await page.waitForSelector('::-p-xpath(//button[@aria-label="Skalierung: Wert"][.="155%"])')
  // The field is closed by now. The count of one clip in the next saved project tells that this
  // key did not delete the selected clip.
  await page.keyboard.press('Backspace')
  await click(page, '[title="Projektname bearbeiten"]')
  await page.keyboard.type('Fei')
  // Saved in the middle of a word; the "er" typed afterwards must still land behind "Fei".
  const saved = await saveProject(page, folder)
  expect([saved.projectName, saved.tracks.flatMap(({ clips }) => clips).length]).toEqual(['Fei', 1])
  await page.keyboard.type('er')
  await page.keyboard.press('Enter')
  await page.waitForSelector('::-p-xpath(//button[@title="Projektname bearbeiten"][.="Feier"])')
  // Again a Backspace right after Enter has ended a field, and again the clip must stay.
  await page.keyboard.press('Backspace')
  expect((await saveProject(page, folder)).tracks.flatMap(({ clips }) => clips)).toHaveLength(1)
})

test('the Tab key leads through the editor in few steps, arrows go on inside a bar, and a click gives them back', async () => {
  const { page } = app
  // The count of headers must be 3, 4 and 5 after the three clicks, so two tracks have to be there
  // at the start. Every new track brings controls that could each become a stop for Tab.
  for (let tracks = 3; tracks <= 5; tracks++) {
    await click(page, '::-p-xpath(//button[.="+Audio"])')
    await page.waitForFunction(
      (count) => document.querySelectorAll('[data-header]').length === count,
      {},
      tracks,
    )
  }
  // The first walk is made with nothing selected, the second one further down with a clip and its
  // properties in the inspector.
  await page.keyboard.press('Escape')
  await page.waitForSelector('text/Kein Clip ausgewählt')

  const names = await stops(page)
  expect(names.length).toBeLessThanOrEqual(40)
  expect(names).toContain('Clip')

  // The focus is set by script here, not by a click, so the arrow belongs to the bar and goes from
  // one button of the track to the next.
  await page.focus('[aria-label="Solo: Audio 2"]')
  await page.keyboard.press('ArrowRight')
  expect(await nameOfFocus(page)).toBe('Lock: Audio 2')

  await page.focus('.timeline-clip')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.timeline-clip[data-selected]')
  // The inspector has a row for each of its properties now.
  await page.waitForSelector('aside ::-p-text(Skalierung)')
  expect((await stops(page)).length).toBeLessThanOrEqual(40)

  // Puts the playhead at zero, so that each arrow below can be told by one frame more on the
  // clock.
  await pressKeys(page, 'Home')
  // After a click the arrow must move the playhead instead of going on inside the bar, as it did
  // from the Solo button.
  await click(page, 'button[title^="Snap"]')
  await page.keyboard.press('ArrowRight')
  await expect.poll(clock).toBe('00:00:00:01')
  // The same for a tab, whose list would otherwise take the arrow for itself.
  await click(page, '::-p-xpath(//aside//button[@role="tab"][.="Audio"])')
  await page.keyboard.press('ArrowRight')
  await expect.poll(clock).toBe('00:00:00:02')
})

test('a dialog from the menu of a clip stops the film, and gives the keys back to the clip', async () => {
  const { page } = app
  await page.keyboard.press('Space')
  await page.waitForSelector('[aria-label=Wiedergabe] [title^=Pause]')
  await click(page, '.timeline-clip', { button: 'right' })
  await click(page, '[role=menu] ::-p-text(Time Stretch...)')
  await page.waitForSelector('[role=dialog] input:focus')
  // The button is titled Play again, so the film has stopped although only a dialog was opened.
  await page.waitForSelector('[aria-label=Wiedergabe] [title^=Play]')
  await page.keyboard.press('Escape')
  // Polled, because the focus need not be back at the moment the key press returns.
  await expect.poll(() => nameOfFocus(page)).toBe('Clip')
  // Nobody means letters by it any more.
  await page.keyboard.press('Backspace')
  await page.waitForFunction(() => !document.querySelector('.timeline-clip'))
  // Brings the clip back, which the tests after this one need.
  await pressKeys(page, 'Control+KeyZ')
  await page.waitForSelector('.timeline-clip')
})

test.each(['Delete', 'Backspace'] as const)(
  '%s takes the marker that was clicked, and no selected clip',
  async (key) => {
    const { page } = app
    // With a clip selected, the marker would be its own.
    await page.keyboard.press('Escape')
    await page.waitForSelector('text/Kein Clip ausgewählt')
    await pressKeys(page, 'KeyM')
    const marker = 'button[data-owns-keys^="Enter F2"]'
    await page.waitForSelector(marker)
    // The clip is selected after the marker was set, so that both could be meant by the key.
    await click(page, '.timeline-clip')
    await page.waitForSelector('.timeline-clip[data-selected]')
    // In the marker's own box the key means neither.
    const pin = (await page.$(marker))!
    // The double click opens the marker's box.
    await pin.click({ count: 2 })
    await click(page, '[data-popover] ::-p-xpath(//button[.="todo"])')
    await page.keyboard.press(key)
    await page.keyboard.press('Escape')
    await page.waitForSelector('[data-popover]', { hidden: true })
    expect(await page.$('.timeline-clip')).not.toBeNull()
    // The box gave the focus back to the marker.
    for (let repeated = 0; repeated < 3; repeated++) await page.keyboard.down(key)
    // Three presses before one release are a held key that repeats. The first takes the marker;
    // the others must not go on to the clip, which is still selected.
    await page.keyboard.up(key)
    await page.waitForSelector(marker, { hidden: true })
    expect(await page.$('.timeline-clip')).not.toBeNull()
  },
)

test('the Delete key takes the own marker or transition of a clip that was clicked below the playhead, and not the clip', async () => {
  const { page } = app
  await click(page, '.timeline-clip')
  await page.waitForSelector('.timeline-clip[data-selected]')
  for (let frame = 0; frame < 20; frame++) await page.keyboard.press('ArrowRight')
  // With the clip selected, this marker becomes one of the clip's own and sits on it, right below
  // the playhead.
  await pressKeys(page, 'KeyM')
  const marker = '.timeline-clip button[title^="Marker @"]'
  // Dragged from there, the playhead goes and the marker stays.
  const spot = await (await page.waitForSelector(marker))!.clickablePoint()
  const playhead = () => page.$eval('.timeline-playhead', (line) => line.getBoundingClientRect().x)
  const before = await playhead()
  await page.mouse.move(spot.x, spot.y)
  await page.mouse.down()
  // Drags 30 pixels to the right and back again, so that the playhead ends over the marker as
  // before.
  for (const by of [30, 0]) {
    await page.mouse.move(spot.x + by, spot.y, { steps: 3 })
    // Compared in tens of pixels, as the playhead need not follow to the pixel: for 30, a way of
    // 27 gives 2.7, which is rounded to the expected 3.
    await expect.poll(async () => Math.round(((await playhead()) - before) / 10)).toBe(by / 10)
  }
  await page.mouse.up()
  await click(page, marker)
  // The second Delete finds no marker any more and must still not fall through to the selected
  // clip.
  for (const _ of ['pressed', 'and again']) {
    await pressKeys(page, 'Delete')
    await page.waitForSelector(marker, { hidden: true })
  }
  expect(await page.$('.timeline-clip')).not.toBeNull()

  // Cuts the clip at the playhead; the next keys lay a transition on that cut.
  await pressKeys(page, 'Control+KeyK')
  await pressKeys(page, 'Shift+KeyD')
  await click(page, '[title^="Übergang:"]')
  await pressKeys(page, 'Delete')
  // The button for adding one is back, so the transition is gone while the cut remains, with a
  // clip on either side.
  await page.waitForSelector('[title="Übergang hinzufügen"]')
  expect(await page.$$('[data-track-type=video] .timeline-clip')).toHaveLength(2)
  // Three steps are undone: the deletion of the transition, its adding and the cut. Later tests
  // find one clip again.
  for (const _ of ['transition', 'and back', 'cut']) await pressKeys(page, 'Control+KeyZ')
  await page.waitForSelector('[title="Übergang hinzufügen"]', { hidden: true })
})

test('the Delete key takes the marker that was clicked in the list, too', async () => {
  const { page } = app
  await page.keyboard.press('Escape')
  await page.waitForSelector('text/Kein Clip ausgewählt')
  // Set before the clip is selected, since the marker would otherwise belong to the clip.
  await pressKeys(page, 'KeyM')
  await click(page, '.timeline-clip')
  await click(page, '::-p-aria(Projekt[role="tab"])')
  const row = 'aside [role=button][data-owns-keys]'
  await click(page, row)
  await pressKeys(page, 'Delete')
  await page.waitForSelector(row, { hidden: true })
  // The row is gone but the clip is still selected, so this second press would show whether the
  // key passes on to it.
  await pressKeys(page, 'Delete')
  await click(page, '::-p-aria(Eigenschaften[role="tab"])')
  expect(await page.$('.timeline-clip')).not.toBeNull()
})

test('the keys for deleting and deselecting mean the medium that was chosen, and no selected clip', async () => {
  const { page } = app
  await click(page, '.timeline-clip')
  const chosen = '[data-media-id][data-owns-keys]'
  // Control has to be held during the click: a plain click on the same button lays the medium on
  // the timeline.
  const choose = async () => {
    await page.keyboard.down('Control')
    await click(page, '[data-media-id] button')
    await page.keyboard.up('Control')
    await page.waitForSelector(chosen)
  }
  await choose()
  // Drops the choice of the medium, which loses its mark for owning keys.
  await pressKeys(page, 'Control+Shift+KeyA')
  await page.waitForSelector(chosen, { hidden: true })
  await choose()
  await pressKeys(page, 'Delete')
  await page.waitForSelector('text/Medium entfernen?')
  // A medium is removed only after a question. It is declined here, as later tests need the film.
  await click(page, '::-p-xpath(//button[.="Abbrechen"])')
  expect(await page.$('.timeline-clip')).not.toBeNull()
})

test('once a chosen medium is laid, the Delete key means its clip', async () => {
  const { page } = app
  const clips = async () => (await page.$$('.timeline-clip')).length
  // Counted instead of assumed, as the timeline comes from earlier tests.
  const before = await clips()
  await click(page, '.timeline-clip')
  await page.keyboard.down('Control')
  await click(page, '[data-media-id] button')
  await page.keyboard.up('Control')
  await page.keyboard.press('ArrowRight')
  // Without Control this time, so the medium that is still chosen is laid as a clip.
  await click(page, '[data-media-id] button')
  await expect.poll(clips, { timeout: 10_000 }).toBeGreaterThan(before)
  // Back to the old count: the key took the new clip, not the medium that was chosen before.
  await pressKeys(page, 'Delete')
  await expect.poll(clips, { timeout: 10_000 }).toBe(before)
})

const bin = '[title^="Doppelklick zum Umbenennen"]'

/** A clip is selected, and there is a new folder of media. */
async function addBinBesideClip(page: Page) {
  await click(page, '.timeline-clip')
  await click(page, '[title="Neuer Bin"]')
  // A new folder opens its name field at once. Enter keeps the name it has, and the element for
  // renaming appears.
  await page.waitForSelector('[aria-label="Name des Bins"]:focus')
  await page.keyboard.press('Enter')
  await page.waitForSelector(bin)
}

test('the Delete key takes the folder of media that was clicked, and no selected clip', async () => {
  const { page } = app
  await addBinBesideClip(page)
  await click(page, bin)
  await pressKeys(page, 'Delete')
  await page.waitForSelector(bin, { hidden: true })
  expect(await page.$('.timeline-clip')).not.toBeNull()
})

test('whoever goes by keys is beside what was taken away, and the same key takes no selected clip then', async () => {
  const { page } = app
  await addBinBesideClip(page)
  // Setting the focus by script presses no key, so this Tab makes a key the last thing that was
  // used, instead of the clicks before.
  await page.keyboard.press('Tab')
  await page.focus(bin)
  await pressKeys(page, 'Delete')
  await page.waitForSelector(bin, { hidden: true })
  // The folder that had the focus no longer exists; the focus must stay within the media part and
  // not drop to the body.
  expect(await page.$eval('section[aria-label=Medien]', (part) => part.matches(':has(:focus)'))).toBe(true)
  await pressKeys(page, 'Delete')
  // Fails if the second Delete took the clip, as the first track would be empty.
  expect(await saveProject(page, folder)).toHaveProperty('tracks.0.clips.0')
})

test('the Enter that ends a name presses nothing beside it', async () => {
  const { page } = app
  await page.keyboard.press('Tab')
  await page.focus('[title="Click to rename"]')
  await page.keyboard.press('Enter')
  await page.waitForSelector('[aria-label=Spurname]:focus')
  await page.keyboard.type('Kamera')
  await page.keyboard.press('Enter')
  await page.waitForSelector('[title="Click to rename"] ::-p-text(Kamera)')
  // Had the same Enter also pressed the button that takes the field's place, the field would be
  // open again.
  expect(await page.$('[aria-label=Spurname]')).toBeNull()
})

test('in a dialog the Tab key goes on where something was taken away', async () => {
  const { page } = app
  await click(page, '[aria-label=Einstellungen]')
  await click(page, '::-p-xpath(//*[@role="menuitem"][contains(., "Render Queue")])')
  await click(page, '[role=dialog] ::-p-text(+ Add)')
  const remove = '[role=dialog] ::-p-aria(Auftrag entfernen)'
  await click(page, remove)
  await page.waitForSelector(remove, { hidden: true })
  await page.keyboard.press('Tab')
  // The focused button was removed with its row. Tab must go on to what follows it, not begin at
  // the top of the dialog.
  expect(await page.$eval(':focus', ({ textContent }) => textContent)).toContain('Import result')
  await page.keyboard.press('Escape')
})

test('keys that are as they were once take no other one for the command that was clicked before', async () => {
  const { page } = app
  await click(page, '[aria-label=Einstellungen]')
  // Entries with a hyphen are left out, since the word may be part of a longer name there.
  await click(page, '::-p-xpath(//*[@role="menuitem"][contains(., "Einstellungen")][not(contains(., "-"))])')
  await click(page, '[role=dialog] nav ::-p-text(Tastaturkürzel)')
  // After this click the command waits for a key, and takes F7.
  await click(page, '[aria-label^="Stopp:"]')
  await page.keyboard.press('F7')
  await click(page, '[aria-label="Stopp: F7"]')
  // The command waits for a key again when everything is reset. That must end the waiting, or F8
  // would be taken in place of K.
  await click(page, '[role=dialog] ::-p-text(Alle zurücksetzen)')
  await page.keyboard.press('F8')
  await page.waitForSelector('[aria-label="Stopp: K"]')
  await page.keyboard.press('Escape')
  await page.waitForSelector('[role=dialog]', { hidden: true })
})

test('what people write to the assistant stays in its field, and Escape closes the list of chats alone', async () => {
  const { page } = app
  await click(page, '.timeline-clip')
  await click(page, '::-p-aria(KI-Chat[role="tab"])')
  const field = await page.waitForSelector('[aria-label="Prompt"]')
  const choice = '::-p-xpath(//button[@role="switch"][contains(., "KI-Videos")])'
  await click(page, '[aria-label="Ebenen filtern"]')
  await click(page, choice)
  // Using the switch must not send the focus back to the button that opened the filter.
  expect(await nameOfFocus(page)).not.toBe('Ebenen filtern')
  await field!.click()
  await page.keyboard.type('Kürze')
  await click(page, choice)
  // Typed without a click into the field, so it arrives only if the switch gave the focus back.
  await page.keyboard.type(' es')
  await click(page, '::-p-xpath(//button[starts-with(@title, "Video über einen Link")])')
  await page.waitForSelector('[aria-label="Video-Link"]')
  await page.keyboard.press('Escape')
  await page.waitForSelector('[aria-label="Video-Link"]', { hidden: true })
  await page.keyboard.type('!')
  // The value is put together from "Kürze", " es" and "!", each typed after something else had
  // been used in between.
  expect(await field!.evaluate((element) => (element as HTMLTextAreaElement).value)).toBe('Kürze es!')
  await click(page, '[title="Alle Chats"]')
  await expect.poll(() => nameOfFocus(page)).toBe('Chats durchsuchen…')
  await page.keyboard.press('Escape')
  await page.waitForSelector('aside [role=dialog][aria-hidden=true]')
  await page.keyboard.type('?')
  expect(await field!.evaluate((element) => (element as HTMLTextAreaElement).value)).toBe('Kürze es!?')
  // Leaves the field, so that Space plays the film now instead of writing a blank.
  await page.keyboard.press('Escape')
  await pressKeys(page, 'Space')
  await page.waitForSelector('[aria-label=Wiedergabe] [title^=Pause]')
  await pressKeys(page, 'Space')
  expect(await field!.evaluate((element) => (element as HTMLTextAreaElement).value)).toBe('Kürze es!?')
  // None of the three Escapes may have reached the timeline, where the key drops the selection.
  expect(await page.$('.timeline-clip[data-selected]')).not.toBeNull()
  await click(page, '::-p-aria(Eigenschaften[role="tab"])')
})

test('a key that is held plays on, and does not stop again', async () => {
  const { page } = app
  await click(page, '.timeline-clip')
  await pressKeys(page, 'Home')
  // Four presses without a release are a held key. An even number matters: if each one switched
  // between playing and stopping, the film would stand still at the end.
  for (let repeated = 0; repeated < 4; repeated++) await page.keyboard.down('Space')
  await page.keyboard.up('Space')
  // Any full second shows that the film really runs.
  await expect.poll(clock).toMatch(/^00:00:0[1-9]/)
  // In a dialog no key would stop it.
  await pressKeys(page, 'Home')
  await pressKeys(page, 'F1')
  await page.waitForSelector('[role=dialog][aria-modal=true]')
  // Opening the dialog has to stop the film by itself.
  await page.waitForSelector('[aria-label=Wiedergabe] [title^=Play]')
  expect(await clock()).not.toBe('00:00:06:00')
  await pressKeys(page, 'Escape')
  await page.waitForSelector('[role=dialog][aria-modal=true]', { hidden: true })
})

test('text typed beside a field changes nothing, not even which part a film shows or what is between two', async () => {
  const { page } = app
  await pressKeys(page, 'Home')
  // Moves the playhead away from the start, so that the cut falls inside the clip.
  for (let step = 0; step < 12; step++) await pressKeys(page, 'Shift+ArrowRight')
  await pressKeys(page, 'Control+KeyK')
  await page.waitForSelector('[title="Übergang hinzufügen"]')
  for (const word of ['gleich', 'winter', 'Das', 'Titel']) {
    // As quick as hands, however busy the window is.
    const [first, ...others] = [...word].map((letter) => `Key${letter.toUpperCase()}` as KeyInput)
    // Shift is held for the first letter only: "Das" begins with Shift+D, the keys that lay a
    // transition on a cut, and goes on with plain letters.
    const isCapital = word !== word.toLowerCase()
    // All keys are sent without waiting for one another. For words in small letters the two places
    // for Shift hold false, which Promise.all lets through.
    await Promise.all([
      isCapital && page.keyboard.down('Shift'),
      page.keyboard.press(first!),
      isCapital && page.keyboard.up('Shift'),
      ...others.map((key) => page.keyboard.press(key)),
    ])
    await page.waitForSelector('text/nichts wurde geändert')
    expect(await page.$('[title="Arbeitsbereich"], [title^="Übergang:"]')).toBeNull()
    await page.waitForSelector('text/trimmen diese Kante', { hidden: true })
    // The notice must be gone before the next word, which would otherwise find the old one and
    // pass without its own.
    await page.waitForSelector('text/nichts wurde geändert', { hidden: true })
  }
})

test('what a key shows beside the picture is not hidden by the large one', async () => {
  const { page } = app
  await click(page, '.timeline-clip')
  for (const keys of ['KeyF', 'Control+KeyR', 'Control+KeyF']) {
    await click(page, '[title="Vorschau im Vollbild"]')
    await page.waitForSelector('[title^="Vollbild beenden"]')
    await pressKeys(page, keys)
    // The button that opens the large picture is back, so the key has closed it.
    await page.waitForSelector('[title="Vorschau im Vollbild"]')
  }
})

test('the Delete key takes no medium that was chosen before others were looked for', async () => {
  const { page } = app
  const films = ['Wald.mp4', 'Wiese.mp4'].map((name) => join(folder, name))
  for (const film of films) makeFilm(film, 1)
  // Says which files the dialog will answer with, so it has to come before the click that opens
  // it.
  app.chooseFiles(films)
  await click(page, 'button[title="Medien importieren"]')
  const search = '[placeholder="Medien durchsuchen..."]'
  for (const name of ['Wald', 'Wiese']) {
    await click(page, search)
    // Selects the old text in the field, so that the next name replaces it.
    await pressKeys(page, 'Control+KeyA')
    await page.keyboard.type(name)
    await page.waitForFunction(() => document.querySelectorAll('[data-media-id]').length === 1)
    // The count of one may still be that of the search before, so the name has to fit as well.
    await page.waitForSelector(`[data-media-id]::-p-text(${name})`)
    await page.keyboard.down('Control')
    await click(page, '[data-media-id] button')
    await page.keyboard.up('Control')
  }
  // Only "Wiese" is in view now, while "Wald" was chosen in the first round and then hidden by the
  // second search.
  await pressKeys(page, 'Delete')
  await page.waitForSelector('text/Nichts gefunden')
  await click(page, search)
  await pressKeys(page, 'Control+KeyA')
  await page.keyboard.type('Wald')
  // The hidden medium is found again, so its choice had ended with the search.
  await page.waitForSelector('[data-media-id]::-p-text(Wald)')
})
