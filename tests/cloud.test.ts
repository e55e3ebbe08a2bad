/*
 * Follows projects between computers through one cloud, from the first upload to deletion, lost
 * connections, conflicts and a new account. Before each test a fresh cloud with one user and an
 * empty temporary folder are made; each computer is a subfolder, so the same name means the same
 * computer later on. The tests act through the interface or the page's desktopApi and then compare
 * the cloud's maps with the files on disk. Since syncing goes on after a click returns, most of
 * these checks poll. Applications are kept in a shared list that the cleanup works through.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { startWithCloud, USER } from './cloud'
import { startCloud } from './fixtures/cloud'
import { button, click, ffmpeg, foldersIn } from './helpers'

let cloud: Awaited<ReturnType<typeof startCloud>>
let folder: string
const running: RunningApp[] = []

beforeEach(async () => {
  cloud = await startCloud()
  await cloud.addUser(USER.email, USER.password)
  folder = mkdtempSync(join(tmpdir(), 'zerquill-cloud-'))
})
afterEach(async () => {
  // splice(0) hands over the applications and empties the list in one step. They stop before the
  // cloud and the folder go, because they still use both.
  for (const app of running.splice(0)) await app.stop()
  cloud.stop()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

async function onComputer(name: string) {
  const app = await startWithCloud(cloud, join(folder, name))
  // Listed at once, so that the cleanup stops it even when the test fails. A test that stops an
  // application itself takes it out with running.pop(), and so it isn't stopped twice.
  running.push(app)
  return app
}

test('a project with its media comes to another computer and keeps its identity', async () => {
  const film = join(folder, 'Film.mp4')
  // Two seconds of a moving test picture, encoded fast and with little loss.
  ffmpeg(
    ...['-f', 'lavfi', '-i', 'testsrc2=s=640x360:d=2'],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '10', film],
  )
  const first = await onComputer('first')
  const projectId = await first.page.evaluate(async (path) => {
    const { projectAPI, assetAPI, timelineAPI } = globalThis.desktopApi!
    const made = await projectAPI.create('Reel', { fps: 25 })
    if (!made.success) throw new Error(made.error)
    const imported = await assetAPI.import(made.projectPath, path, 'copy')
    if (!imported.success) throw new Error(imported.error)
    const { uuid, metadata } = imported
    const file = `${made.projectPath}/${metadata.local_path}`
    // The path is encoded as a whole, slashes included, so that it stands in the address as one
    // piece.
    const url = `local-media://${encodeURIComponent(file)}`
    const clip = {
      id: 'c1',
      mediaId: uuid,
      title: 'Film',
      type: 'video',
      start: 0,
      duration: 2,
      path: file,
      url,
    }
    const loaded = await timelineAPI.load(made.projectPath)
    if (!loaded.success) throw new Error(loaded.error)
    // The first track gets the clip in place of what it held; the others stay as they were loaded.
    const tracks = loaded.timeline.tracks.map((track, at) => (at === 0 ? { ...track, clips: [clip] } : track))
    await timelineAPI.save(made.projectPath, {
      ...loaded.timeline,
      tracks,
      media: [{ id: uuid, name: 'Film', type: 'video', path: file, url, duration: 2 }],
    } as never)
    return made.projectId
  }, film)
  // All this happened past the interface, so the page has to load its list anew.
  await first.page.reload()
  await click(first.page, '[aria-label="Reel öffnen"]')
  await click(first.page, '[title^="Speichern"]')
  // Two files are the film and the JSON file that the next polls look into.
  await expect.poll(() => [...cloud.files.keys()].length).toBe(2)
  await expect.poll(() => cloud.projectIds()).toEqual([projectId])
  // A remote key in the JSON file shows that the stored state already points to the film's copy in
  // the cloud, which the number of files alone doesn't tell.
  await expect
    .poll(() =>
      [...cloud.files].some(
        ([name, { data }]) => name.endsWith('.json') && data.includes('"remoteKey":"projects/'),
      ),
    )
    .toBe(true)

  // Another content under the same identity, as a conversion leaves it.
  const media = () => [...cloud.files].find(([name]) => name.endsWith('.mp4'))![1].data
  const [record] = Object.values(
    JSON.parse(readFileSync(join(first.projectsRoot, 'Reel/assets/index.json'), 'utf8')).assets,
  ) as { uuid: string; local_path: string }[]
  const stored = join(first.projectsRoot, 'Reel', record!.local_path)
  // Writes over the imported file in place: the path and the uuid stay, the bytes change. A sync
  // that compared names or ids alone would miss it.
  ffmpeg('-i', film, '-vf', 'negate', '-c:v', 'libx264', stored)
  // The values are the ones already stored. The call matters because the file was changed outside
  // the application, and this is how it hears of the asset again before the save.
  await first.page.evaluate(
    (path, { uuid, local_path }) => globalThis.desktopApi!.assetAPI.update(path, uuid, { local_path }),
    join(first.projectsRoot, 'Reel'),
    record!,
  )
  await click(first.page, '[title^="Speichern"]')
  await expect.poll(() => media().equals(readFileSync(stored))).toBe(true)
  // The first computer is stopped before the second starts. Its files stay on disk, so they can
  // still be compared below.
  await running.pop()!.stop()

  const second = await onComputer('second')
  await click(second.page, '[aria-label="Reel öffnen"]')
  await second.page.waitForSelector('[title="Zurück zum Dashboard"]')
  const copy = join(second.projectsRoot, 'Reel')
  expect(JSON.parse(readFileSync(join(copy, 'project.json'), 'utf8')).project_id).toBe(projectId)
  const [asset] = Object.values(JSON.parse(readFileSync(join(copy, 'assets/index.json'), 'utf8')).assets) as {
    uuid: string
    local_path: string
  }[]
  // Compared byte by byte with the inverted film, so an old copy from the first upload would fail
  // here.
  expect(readFileSync(join(copy, asset!.local_path)).equals(readFileSync(stored))).toBe(true)
  const timeline = JSON.parse(readFileSync(join(copy, 'timeline/timeline_v1.json'), 'utf8'))
  // The clip keeps the id of its media, but its path has to lead into the second computer's
  // folder.
  expect(timeline.tracks[0].clips[0]).toMatchObject({
    mediaId: asset!.uuid,
    path: join(copy, asset!.local_path),
  })
  // Searches the whole timeline as text, which also finds an old path in places that the check
  // above doesn't name, such as an address.
  expect(JSON.stringify(timeline)).not.toContain(first.projectsRoot)
})

test('a deleted project takes only its own copy from the cloud', async () => {
  const { page, projectsRoot } = await onComputer('first')
  const ids = await page.evaluate(async () => {
    const { projectAPI } = globalThis.desktopApi!
    const series = await projectAPI.folders.create('Serie')
    if (!series.success) throw new Error(series.error)
    const made = [
      await projectAPI.create('Urlaub'),
      await projectAPI.create('Urlaub', { folderPath: series.folder.path }),
    ]
    return made.map((answer) => (answer.success ? answer.projectId : ''))
  })
  // The user's id is part of the document names below. The sign-in keeps it in the session
  // storage, under a key that starts with firebase:authUser.
  const uid = await page.evaluate(() => {
    const user = Object.keys(sessionStorage).find((key) => key.startsWith('firebase:authUser'))!
    return JSON.parse(sessionStorage.getItem(user)!).uid as string
  })
  // All three documents carry the name of the deleted project, and one of the ids belongs to no
  // project on this computer. A deletion that went by name, or that cleared what is unknown here,
  // would take too much.
  for (const id of [...ids, 'other-computer'])
    cloud.documents.set(`projects/test/databases/(default)/documents/projects/${uid}/projects/${id}`, {
      projectName: { stringValue: 'Urlaub' },
    })
  await page.reload()
  // What the cloud adds to the list moves the cards.
  await page.waitForSelector('[data-project="other-computer"]')
  await click(page, `[data-project="${ids[0]}"] > button`)
  await click(page, '[title="Zurück zum Dashboard"]')
  await page.hover(`[data-project="${ids[0]}"]`)
  await click(page, `[data-project="${ids[0]}"] [title=Mehr]`)
  await click(page, '[data-label="Löschen"]')
  const folders = () => readdirSync(projectsRoot).filter((name) => !name.startsWith('.'))
  // The other project lies inside Serie, so that folder is all that remains at the top once the
  // first one is gone.
  await expect.poll(folders).toEqual(['Serie'])
  // The ids are made at run time, so their order isn't known in advance; projectIds answers them
  // sorted, and the expected list has to be sorted, too.
  await expect.poll(() => cloud.projectIds()).toEqual([ids[1], 'other-computer'].sort())
})

test('the editor and the settings say what is wrong with the cloud, and a click sends what is missing', async () => {
  const { page } = await onComputer('first')
  await click(page, '[title="Leeres Projekt anlegen"]')
  await page.waitForSelector('[role=dialog] input:focus')
  await page.keyboard.type('Reel')
  await page.keyboard.press('Enter')
  await click(page, '[title^="Speichern"]')
  await page.waitForSelector('[role=status][title^="In der Cloud seit"]')

  // Cut after one successful save, so the project is known to the cloud and just the newest state
  // is missing.
  cloud.setAway(true)
  await click(page, '[title^="Speichern"]')
  await click(page, button('cloud_offNicht in der Cloud'))
  await page.waitForSelector('text/Die Cloud ist nicht erreichbar')
  cloud.setAway(false)
  await click(page, button('Nochmal versuchen'))
  await page.waitForSelector('[role=status][title^="In der Cloud seit"]')

  // The same outage again, now seen from the settings, where measuring the storage has to say why
  // it fails.
  cloud.setAway(true)
  await click(page, '[title="Zurück zum Dashboard"]')
  await click(page, '::-p-xpath(//button[contains(., "Einstellungen")])')
  await click(page, '::-p-xpath(//button[contains(., "Nutzung & Limits")])')
  await click(page, button('Speicher neu messen'))
  await page.waitForSelector('[role=alert] ::-p-text(Die Cloud ist nicht erreichbar)')
})

test('two computers change one project: the one that comes later is asked, and nothing is lost', async () => {
  const markersOf = (path: string) => JSON.parse(readFileSync(path, 'utf8')).markers.length as number
  // One number for each timeline in the cloud: [1] means a single project with one marker. The
  // numbers tell the two states apart, as the first computer saves none and the second adds one.
  const inCloud = () =>
    [...cloud.files].flatMap(([name, { data }]) =>
      name.endsWith('timeline.json') ? [JSON.parse(String(data)).timelineJson.markers.length as number] : [],
    )
  const save = (page: Page) => click(page, '[title^="Speichern"]')
  const sent = (page: Page) => page.waitForSelector('[role=status][title^="In der Cloud seit"]')

  const first = await onComputer('first')
  await click(first.page, '[title="Leeres Projekt anlegen"]')
  await first.page.waitForSelector('[role=dialog] input:focus')
  await first.page.keyboard.type('Reel')
  await first.page.keyboard.press('Enter')
  await save(first.page)
  await sent(first.page)
  await running.pop()!.stop()

  const second = await onComputer('second')
  await click(second.page, '[aria-label="Reel öffnen"]')
  await second.page.waitForSelector('[title="Zurück zum Dashboard"]')
  await second.page.keyboard.press('m')
  await save(second.page)
  await expect.poll(inCloud).toEqual([1])
  await sent(second.page)
  await running.pop()!.stop()

  // Continues in the folder of the first start, whose copy still has no marker while the cloud
  // holds one.
  const again = await onComputer('first')
  await again.page.waitForSelector('::-p-text(Neuer in der Cloud)')
  await click(again.page, '[aria-label="Reel öffnen"]')
  await click(again.page, button('Beide behalten'))
  await sent(again.page)
  const root = again.projectsRoot
  // Keeping both leaves this computer's state under the old name and puts the one from the cloud
  // beside it.
  expect(markersOf(join(root, 'Reel/timeline/timeline_v1.json'))).toBe(0)
  expect(markersOf(join(root, 'Reel (Cloud)/timeline/timeline_v1.json'))).toBe(1)
  // The cloud now holds the state without the marker, which makes the second computer the one that
  // is behind.
  expect(inCloud()).toEqual([0])
  await running.pop()!.stop()

  const there = await onComputer('second')
  await there.page.waitForSelector('::-p-text(Neuer in der Cloud)')
  await click(there.page, '[aria-label="Reel öffnen"]')
  await click(there.page, button('Neueren Stand übernehmen'))
  await sent(there.page)
  await expect.poll(() => markersOf(join(there.projectsRoot, 'Reel/timeline/timeline_v1.json'))).toBe(0)
  // Taking the newer state replaces the timeline with the marker, so the history has to hold that
  // one still.
  const history = join(there.projectsRoot, 'Reel/timeline/history')
  expect(readdirSync(history).map((name) => markersOf(join(history, name)))).toContain(1)
})

test('a new account gets in by the link in the mail, also after the mail was lost', async () => {
  // Started directly and not through onComputer, which would sign in a user who exists already. It
  // therefore has to be listed by hand.
  const app = await startApp({ ...foldersIn(join(folder, 'new')), env: cloud.env })
  running.push(app)
  const { page } = app
  const email = 'mara@example.com'
  await click(page, button('Create account'))
  await page.type('#register-email', email)
  await page.type('#register-name', 'Mara')
  await page.type('#register-password', USER.password)
  await page.type('#register-confirm', USER.password)
  await page.keyboard.press('Enter')
  await click(page, button('Back'))

  const signIn = async () => {
    await page.waitForSelector('#login-email')
    // Selects what the field already holds, so that typing replaces it instead of adding to it.
    await page.$eval('#login-email', (field) => (field as HTMLInputElement).select())
    await page.type('#login-email', email)
    await page.type('#login-password', USER.password)
    await page.keyboard.press('Enter')
  }
  await signIn()
  await click(page, button('Confirm this address'))
  await page.waitForSelector(button('Send email again'))
  // The service sends one mail a minute; moving its clock allows the second one without a real
  // wait.
  cloud.waitAMinute()
  await click(page, button('Send email again'))
  await page.waitForSelector('text/on its way again')
  // Asked before the link was opened, so the application has to say that the address isn't
  // confirmed yet.
  await click(page, button('I have confirmed it'))
  await page.waitForSelector('text/not confirmed yet')
  await cloud.openMail(email)
  await click(page, button('I have confirmed it'))
  await page.waitForSelector('text/Your email address is confirmed')
  // The address isn't typed again: after the confirmation the password is all that the form still
  // needs.
  await page.type('#login-password', USER.password)
  await page.keyboard.press('Enter')
  await page.waitForSelector('[title="Leeres Projekt anlegen"]')
})
