/*
 * Checks what the desktop window gives its pages beyond a browser: paths of picked and dropped
 * files, the local-media scheme, file access and watching, downloads, shared memory and the file
 * dialogs. All tests use one app and one media folder, and some rely on files that earlier ones
 * made. Page code runs inside evaluate; what happens later there is left on document.body.dataset,
 * where the test can wait for it.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { ffmpeg, pressKeys, testFolder } from './helpers'

let app: RunningApp
const media = testFolder('window')
/**
 * The spaces, # and % in the name test the addressing: unless encoded, # would begin a fragment
 * and % an escape.
 */
const clip = join(media, 'Index am Ende #1 50%.mp4')

beforeAll(async () => {
  // Twenty seconds at about 2 Mbit/s aim at some 5 MB. Without the faststart flag ffmpeg writes
  // the index of an MP4 after the media data, so a player has to reach the end of the file before
  // it can show anything.
  ffmpeg(
    ...['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=25:d=20', '-f', 'lavfi', '-i', 'sine=d=20'],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-b:v', '2M', '-pix_fmt', 'yuv420p', '-c:a', 'aac', clip],
  )
  app = await startApp({ env: { ZRQ_START_PAGE: '/dev.html' } })
})
// If the setup fails before the app has started, app is still undefined here.
afterAll(() => app?.stop())

test('a picked file has its path, plays and seeks although its index lies at the end', async () => {
  // The answer to the file dialog is laid down first, because the click further down opens it.
  app.chooseFiles([clip])
  await app.page.evaluate(() => {
    const input = Object.assign(document.createElement('input'), {
      type: 'file',
      id: 'pick',
      accept: 'video/*',
    })
    document.body.append(input)
    input.addEventListener('change', () => {
      document.body.dataset.picked = desktopApi!.getPathForFile(input.files![0]!)
    })
  })
  await app.page.click('#pick')
  await app.page.waitForFunction(() => document.body.dataset.picked)
  expect(await app.page.evaluate(() => document.body.dataset.picked)).toBe(clip)

  const played = await app.page.evaluate(async (path) => {
    const video = document.createElement('video')
    const address = `local-media://${encodeURIComponent(path)}`
    video.src = address
    // Each wait is registered in the same turn that sets off its event, or for an event that keeps
    // recurring, so none is missed.
    const once = (name: string) =>
      new Promise((resolve) => video.addEventListener(name, resolve, { once: true }))
    await once('loadeddata')
    video.currentTime = video.duration * 0.9
    await once('seeked')
    await video.play()
    await once('timeupdate')
    // The address is compared as well, so a player that was quietly given another source would be
    // noticed.
    return { same: video.src === address, time: video.currentTime, width: video.videoWidth }
  }, clip)
  expect(played).toMatchObject({ same: true, width: 320 })
  // Nine tenths of 20 seconds is 18; the small margin allows for where the seek lands. A player
  // that ignored the seek would be near 0.
  expect(played.time).toBeGreaterThan(17.9)
})

test('a dropped file has its path', async () => {
  const session = await app.page.createCDPSession()
  await app.page.evaluate(() => {
    const zone = Object.assign(document.createElement('div'), { id: 'zone' })
    // Covers the whole window, so that the point 200/200 of the drag events is sure to hit it.
    zone.style.cssText = 'position:fixed;inset:0;background:#222'
    document.body.append(zone)
    // Without this the browser does not accept the element as a target, and no drop event follows.
    zone.addEventListener('dragover', (event) => event.preventDefault())
    zone.addEventListener('drop', (event) => {
      event.preventDefault()
      const files = [...event.dataTransfer!.files]
      document.body.dataset.dropped = files.map((file) => desktopApi!.getPathForFile(file)).join('|')
    })
  })
  // A folder is dropped along with the film, since it has a path too.
  const note = join(media, 'ordner')
  mkdirSync(note, { recursive: true })
  const data = { items: [], files: [clip, note], dragOperationsMask: 1 }
  // The browser expects the steps of a real drag in this order.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, x: 200, y: 200, data })
  }
  await app.page.waitForFunction(() => document.body.dataset.dropped)
  expect(await app.page.evaluate(() => document.body.dataset.dropped)).toBe(`${clip}|${note}`)
  // Left in place, the zone would lie over the page for the tests that follow.
  await app.page.evaluate(() => document.getElementById('zone')!.remove())
})

test('with eight players open, pictures and requests still come', async () => {
  const picture = join(media, 'bild.png')
  ffmpeg('-f', 'lavfi', '-i', 'color=red:s=8x8', '-frames:v', '1', picture)
  const shown = await app.page.evaluate(
    async (path, image) => {
      // The players never enter the document; preload alone makes them fetch. All of them must be
      // ready to play before the picture is asked for, so that they are open together at that
      // moment.
      const players = Array.from({ length: 8 }, () => {
        const video = document.createElement('video')
        video.preload = 'auto'
        video.src = `local-media://${encodeURIComponent(path)}`
        return video
      })
      await Promise.all(
        players.map((video) => new Promise((done) => video.addEventListener('canplay', done))),
      )
      const bitmap = new Image()
      bitmap.src = `local-media://${encodeURIComponent(image)}`
      // If the players used up what the scheme can serve at once, this or the fetch below would
      // not finish and the test would run out of time.
      await bitmap.decode()
      const text = await (await fetch(`local-media://${encodeURIComponent(image)}`)).blob()
      return { size: text.size, type: text.type, width: bitmap.naturalWidth }
    },
    clip,
    picture,
  )
  expect(shown).toMatchObject({ type: 'image/png', width: 8 })
})

test('local pictures show wherever markup or a style names them', async () => {
  // Uses the picture of 8 by 8 pixels that the test before this one has made.
  const picture = join(media, 'bild.png')
  const shown = await app.page.evaluate(async (image) => {
    const address = `local-media://${encodeURIComponent(image)}`
    const box = document.createElement('div')
    document.body.append(box)
    box.innerHTML = `<img src="${address}">`
    const img = box.querySelector('img')!
    await new Promise((resolve) => {
      // An error ends the wait as well, so a picture that fails shows up as width 0 in the result
      // instead of as a test that hangs.
      img.onload = img.onerror = resolve
    })
    const attribute = document.createElement('img')
    attribute.setAttribute('src', address)
    await attribute.decode()
    return [img.naturalWidth, attribute.naturalWidth, attribute.getAttribute('src') === address]
  }, picture)
  expect(shown).toEqual([8, 8, true])
})

test('bytes cross the bridge unchanged', async () => {
  // Runs through all byte values again and again. Values from 128 up would not survive being
  // treated as text. The last byte is 99,999 - 390 * 256 = 159.
  const bytes = Buffer.from(Array.from({ length: 100_000 }, (_, i) => i % 256))
  const file = join(media, 'roh.bin')
  writeFileSync(file, bytes)
  const result = await app.page.evaluate(async (path) => {
    const read = await desktopApi!.fs.readFile(path)
    return {
      length: read.success && read.data.length,
      last: read.success && read.data[99_999],
    }
  }, file)
  expect(result).toMatchObject({ length: 100_000, last: 99_999 % 256 })
})

test('what a page gives out as a download lands where the user says', async () => {
  const target = join(media, 'Untertitel.srt')
  // The chosen target differs from the link's proposed name in its capital letter, so the content
  // must arrive under the user's name.
  app.chooseFiles([target])
  await app.page.evaluate(() => {
    const link = document.createElement('a')
    link.href = URL.createObjectURL(new Blob(['1\n00:00 Hallo']))
    link.download = 'untertitel.srt'
    link.click()
  })
  // Asks again until the text is complete, because the file may not exist yet or may be only
  // partly written.
  await expect.poll(() => existsSync(target) && readFileSync(target, 'utf8')).toBe('1\n00:00 Hallo')
})

test('a watched file is reported however a program saves it', async () => {
  const file = join(media, 'bearbeitet.png')
  writeFileSync(file, 'alt')
  await app.page.evaluate((path) => {
    document.body.dataset.changes = ''
    // Each report adds one letter, so the length of the text is the number of reports.
    const handle = desktopApi!.watchFile(path, () => {
      document.body.dataset.changes += 'x'
    })
    // Kept on the global object, the handle stays reachable after this function has returned.
    Object.assign(globalThis, { handle })
    // The test goes on only when this later request has been answered, not right after the watch
    // was asked for.
    return desktopApi!.fs.exists(path)
  }, file)
  const changes = () => app.page.evaluate(() => document.body.dataset.changes!.length)
  for (const text of ['erste', 'zweite']) {
    // Counts afresh for each save and asks only for more than before, as one save may be reported
    // several times.
    const before = await changes()
    writeFileSync(`${file}.tmp`, text)
    // Renaming puts a different file in the old one's place. A watch bound to the first file could
    // report this once and then miss the second save, which is why there are two rounds.
    renameSync(`${file}.tmp`, file)
    await expect.poll(changes).toBeGreaterThan(before)
  }
  // The page sees the new content under the address it has used before.
  const read = (path: string) =>
    app.page.evaluate(
      async (address) => (await fetch(address)).text(),
      `local-media://${encodeURIComponent(path)}`,
    )
  expect(await read(file)).toBe('zweite')
})

test('pages may share memory with their workers', async () => {
  // Browsers hand out SharedArrayBuffer only to pages that are isolated in this way.
  expect(await app.page.evaluate(() => crossOriginIsolated)).toBe(true)
})

test('files are chosen in a dialog above the page, by keyboard alone', async () => {
  const folder = join(media, 'wahl')
  mkdirSync(join(folder, 'Alt'), { recursive: true })
  // Only the three mp4 files pass the filter; c.txt must never turn up in an answer.
  for (const name of ['a.mp4', 'b.mp4', 'c.txt', 'd.mp4']) writeFileSync(join(folder, name), '')
  // Returns a promise that settles when the dialog is answered. It must not be awaited before the
  // keys are sent, or the test would wait for itself.
  const ask = (kind: 'openFile' | 'saveFile', properties: 'multiSelections'[] = []) =>
    app.page.evaluate(
      (defaultPath, which, properties) => {
        const filters = [{ name: 'Videos', extensions: ['mp4'] }]
        return desktopApi!.dialog[which]({ defaultPath, filters, properties })
      },
      kind === 'openFile' ? folder : join(folder, 'neu'),
      kind,
      properties,
    )
  // Finds the dialog's frame by its address and waits for the given element. Asking for :focus
  // makes sure that the following keys reach the right field.
  const shown = async (selector: string) => {
    const frame = await app.page.waitForFrame((candidate) => candidate.url().includes('dialog.html'))
    await frame.waitForSelector(selector)
    return frame
  }
  const opened = ask('openFile')
  await shown('[role=listbox]:focus [role=option]')
  // Nothing is chosen yet.
  for (const key of ['Enter', 'ArrowDown', 'ArrowDown', 'Enter'] as const) await app.page.keyboard.press(key)
  // The first Enter does nothing. Of the two steps down, the first lands on the folder Alt and the
  // second on a.mp4.
  expect(await opened).toEqual([join(folder, 'a.mp4')])

  const several = ask('openFile', ['multiSelections'])
  const dialog = await shown('[role=listbox]:focus [role=option]')
  // The last part of the path is the current folder itself. After this click the list must have
  // the focus again without help, or Control+A would go elsewhere.
  await dialog.locator('[aria-label=Pfad] > :last-child > button').click()
  await shown('[role=listbox]:focus [role=option]')
  await app.page.keyboard.down('Control')
  await app.page.keyboard.press('a')
  await app.page.keyboard.up('Control')
  await app.page.keyboard.press('Enter')
  expect(await several, 'after a way by mouse too').toEqual(
    ['a.mp4', 'b.mp4', 'd.mp4'].map((name) => join(folder, name)),
  )

  const sorted = ask('openFile', ['multiSelections'])
  const list = await shown('[role=listbox]:focus [role=option]')
  await app.page.keyboard.press('b')
  // Clicking twice turns the order round, so a.mp4 now comes right after b.mp4 although all files
  // are equally empty. The choice made by typing b has to survive this.
  for (const _ of [1, 2]) await list.click('::-p-xpath(//button[starts-with(., "Größe")])')
  // The clicks took the focus to the column heading, and the keys below are meant for the list.
  await list.focus('[role=listbox]')
  await pressKeys(app.page, 'Shift+ArrowDown')
  await app.page.keyboard.press('Enter')
  expect(await sorted, 'from what was chosen, wherever it lies now').toEqual(
    ['b.mp4', 'a.mp4'].map((name) => join(folder, name)),
  )

  const saved = ask('saveFile')
  await shown('input:focus')
  await app.page.keyboard.press('Enter')
  // The name proposed was neu; the ending comes from the filter.
  expect(await saved).toBe(join(folder, 'neu.mp4'))

  const elsewhere = ask('saveFile')
  const way = await shown('input:focus')
  // Typing replaces the proposed name. The path leads out of the folder and back into it, so Enter
  // only goes there, and the field then offers neu again.
  await app.page.keyboard.type('../wahl')
  await app.page.keyboard.press('Enter')
  await way.waitForSelector('input[value="neu"]')
  await app.page.keyboard.press('Enter')
  expect(await elsewhere, 'a way to a folder is no name').toBe(join(folder, 'neu.mp4'))

  const inFolder = ask('saveFile')
  await shown('input:focus')
  // Becomes b.mp4 once the ending is added, and that file exists, so the dialog asks before
  // replacing it.
  await app.page.keyboard.type('../wahl/b')
  await app.page.keyboard.press('Enter')
  await shown('[role=alert] ::-p-text(Ersetzen)')
  await app.page.keyboard.press('Escape')
  // A save that is called off gives null, while opening files without a choice gives an empty
  // list, as seen at the end of this test.
  expect(await inFolder, 'nothing is replaced unasked').toBeNull()

  const cancelled = ask('openFile')
  await shown('[role=listbox]:focus [role=option]')
  // Whoever knew the way to the dialog could answer it in the user's place.
  const seen = await app.page.evaluate(() => {
    const loaded = performance.getEntries().map(({ name }) => name)
    return JSON.stringify([frames.length, loaded, document.documentElement.outerHTML])
  })
  expect(seen).toMatch(/^\[0,/)
  const frame = app.page.frames().find((candidate) => candidate.url().includes('dialog.html'))
  expect(seen).not.toContain(await frame!.evaluate(() => window.name))
  await app.page.keyboard.press('Escape')
  expect(await cancelled).toEqual([])
})

test('a new folder whose name is taken is refused in words beside its field', async () => {
  const folder = join(media, 'ordner')
  mkdirSync(join(folder, 'Reise'), { recursive: true })
  const chosen = app.page.evaluate(
    (path) => {
      // This field has the focus when the dialog opens, so the end of the test can tell whether
      // the focus comes back to it.
      const field = Object.assign(document.createElement('input'), { id: 'before' })
      document.body.append(field)
      field.focus()
      return desktopApi!.dialog.saveFile({ defaultPath: path })
    },
    join(folder, 'a'),
  )
  const frame = await app.page.waitForFrame((candidate) => candidate.url().includes('dialog.html'))
  await frame.locator('[title="Neuer Ordner"]').click()
  await frame.waitForSelector('[aria-label="Name des neuen Ordners"]:focus')
  await app.page.keyboard.type('Reise')
  await app.page.keyboard.press('Enter')
  const field = await frame.waitForSelector('[aria-label="Name des neuen Ordners"][aria-invalid=true]')
  // Follows aria-describedby to the message, so the words must be tied to the field and not merely
  // stand somewhere in the dialog.
  const reason = await field!.evaluate(
    (input) => document.getElementById(input.getAttribute('aria-describedby')!)!.textContent,
  )
  expect(reason).toBe(`Es gibt schon „${join(folder, 'Reise')}“.`)
  await app.page.keyboard.press('Escape')
  // Whoever presses Enter twice wants one folder, and hears nothing of the second.
  await frame.locator('[title="Neuer Ordner"]').click()
  await app.page.keyboard.type('Berge')
  // Both presses are sent without waiting for the first to take effect. Carried out twice, the
  // second would find Berge already there and be refused.
  await Promise.all([app.page.keyboard.press('Enter'), app.page.keyboard.press('Enter')])
  await frame.waitForSelector('nav[aria-label=Pfad] ::-p-text(Berge)')
  // A late refusal gets time to appear before its absence is checked.
  await app.page.waitForNetworkIdle({ idleTime: 200 })
  expect(await frame.$('[role=alert]')).toBeNull()
  await frame.locator('::-p-xpath(//button[.="Abbrechen"])').click()
  await chosen
  expect(await app.page.evaluate(() => document.activeElement?.id)).toBe('before')
})
